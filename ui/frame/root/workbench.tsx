import { Outlet } from '@tanstack/react-router'
import { CloudGenerationProvider } from '#ui/creation/cloud-generation-provider.tsx'
import { DownloadQueueProvider } from '#ui/creation/works/downloads/download-queue.tsx'
import { CreationWorkspaceProvider } from '#ui/creation/workspace/creation-workspace.tsx'
import { SpeechCapabilitiesProvider } from '#ui/creation/workspace/speech-capabilities.tsx'
import { HeartfeltJobProvider } from '#ui/heartfelt/job-provider.tsx'
import { Toaster } from '#ui/kit/parts/index.ts'
import { PosterShelf } from '#ui/posters/poster-shelf.tsx'
import { AppShell } from '../shell/app-shell.tsx'
import { ProgramNotices } from './program-notices.tsx'

/** What surrounds every screen of a signed-in user. Another active project mounts everything inside the workspace anew. */
export const Workbench = () => (
  <PosterShelf>
    <CreationWorkspaceProvider>
      <Toaster position="top-center" />
      <ProgramNotices />
      <DownloadQueueProvider>
        <SpeechCapabilitiesProvider>
          <CloudGenerationProvider>
            <HeartfeltJobProvider>
              <AppShell>
                <Outlet />
              </AppShell>
            </HeartfeltJobProvider>
          </CloudGenerationProvider>
        </SpeechCapabilitiesProvider>
      </DownloadQueueProvider>
    </CreationWorkspaceProvider>
  </PosterShelf>
)
