import { QueryClientProvider } from '@tanstack/react-query'
import { Outlet, useRouter } from '@tanstack/react-router'
import { CloudGenerationProvider } from '#ui/creation/workspace/cloud-generation.tsx'
import { CreationWorkspaceProvider } from '#ui/creation/workspace/creation-workspace.tsx'
import { DownloadQueueProvider } from '#ui/creation/workspace/download-queue.tsx'
import { SpeechCapabilitiesProvider } from '#ui/creation/workspace/speech-capabilities.tsx'
import { Toaster } from '#ui/kit/parts/index.ts'
import { SessionProvider } from '../session/session-provider.tsx'
import { AppShell } from '../shell/app-shell.tsx'
import { UpdateDialog } from '../update/update-dialog.tsx'

/**
 * What surrounds every screen. Another account or session mounts everything inside the session provider anew, another
 * active project everything inside the workspace; an update goes on over both.
 */
export function RootLayout() {
  const { queryClient } = useRouter().options.context
  return (
    <QueryClientProvider client={queryClient}>
      <UpdateDialog />
      <SessionProvider>
        <CreationWorkspaceProvider>
          <Toaster position="top-center" />
          <DownloadQueueProvider>
            <SpeechCapabilitiesProvider>
              <CloudGenerationProvider>
                <AppShell>
                  <Outlet />
                </AppShell>
              </CloudGenerationProvider>
            </SpeechCapabilitiesProvider>
          </DownloadQueueProvider>
        </CreationWorkspaceProvider>
      </SessionProvider>
    </QueryClientProvider>
  )
}
