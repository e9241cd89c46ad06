import { Outlet } from '@tanstack/react-router'
import { useEffect } from 'react'
import { CloudGenerationProvider } from '#ui/creation/cloud-generation-provider.tsx'
import { DownloadQueueProvider } from '#ui/creation/works/downloads/download-queue.tsx'
import { CreationWorkspaceProvider } from '#ui/creation/workspace/creation-workspace.tsx'
import { SpeechCapabilitiesProvider } from '#ui/creation/workspace/speech-capabilities.tsx'
import { HeartfeltJobProvider } from '#ui/heartfelt/job-provider.tsx'
import { toast, toastStore } from '#ui/kit/notices/toasts.ts'
import { Toaster } from '#ui/kit/parts/index.ts'
import { useTextsOfLastSession } from '#ui/kit/session/left-texts.ts'
import { AppShell } from '../shell/app-shell.tsx'

const id = 'program-notices'
/** The notice's sentences. They outlive a remount, as the toast does. */
let open: string[] = []

/**
 * Shows notices of the main process as one toast that stays until the user closes it: each notice is sent only once.
 */
export function ProgramNotices() {
  useEffect(() => {
    const desktop = window.dovrelDesktop
    // An older program doesn't have this method.
    if (!desktop?.onProgramNotice) return
    async function show() {
      const news = (await desktop?.takeProgramNotices().catch(() => [])) ?? []
      if (!news.length) return
      if (!toastStore.read().some(shown => shown.id === id)) open = []
      // Several damaged files of one kind give the same sentence.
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

/**
 * Everything around the screens of a signed-in user. Changing the active project remounts everything inside the
 * workspace provider.
 */
export function Workbench() {
  useTextsOfLastSession()
  return (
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
  )
}
