import { Outlet } from '@tanstack/react-router'
import { useEffect } from 'react'
import { CloudGenerationProvider } from '#ui/creation/cloud-generation-provider.tsx'
import { DownloadQueueProvider } from '#ui/creation/works/downloads/download-queue.tsx'
import { CreationWorkspaceProvider } from '#ui/creation/workspace/creation-workspace.tsx'
import { SpeechCapabilitiesProvider } from '#ui/creation/workspace/speech-capabilities.tsx'
import { HeartfeltJobProvider } from '#ui/heartfelt/job-provider.tsx'
import { toast, toastStore } from '#ui/kit/notices/toasts.ts'
import { Toaster } from '#ui/kit/parts/index.ts'
import { PosterShelf } from '#ui/posters/poster-shelf.tsx'
import { AppShell } from '../shell/app-shell.tsx'

const id = 'program-notices'
/** What the notice says. It outlives a remount, as the notice does. */
let open: string[] = []

/** Shows what the main process has to say by itself, as one notice that stays until the user closes it: it is said once. */
export function ProgramNotices() {
  useEffect(() => {
    const desktop = window.dovrelDesktop
    // A program older than this page has nothing to say.
    if (!desktop?.onProgramNotice) return
    async function show() {
      const news = (await desktop?.takeProgramNotices().catch(() => [])) ?? []
      if (!news.length) return
      if (!toastStore.read().some(shown => shown.id === id)) open = []
      // Of many files of one kind each has the same to say.
      open = [...new Set([...open, ...news])]
      const [first = '', ...others] = open
      const description = others.length ? others.join('；') : undefined
      toast.warning(first, { id, description, duration: Number.POSITIVE_INFINITY })
    }
    void show()
    return desktop.onProgramNotice(show)
  }, [])
  return null
}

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
