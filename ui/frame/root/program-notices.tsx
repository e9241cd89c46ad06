import { useEffect } from 'react'
import { toast } from '#ui/kit/notices/toasts.ts'

/** Shows what the main process has to say by itself. It stays until the user closes it: it is said only once. */
export function ProgramNotices() {
  useEffect(() => {
    const desktop = window.dovrelDesktop
    // A program older than this page has nothing to say.
    if (!desktop?.onProgramNotice) return
    const show = async () => {
      const sentences = await desktop.takeProgramNotices().catch(() => [])
      for (const sentence of sentences) toast.warning(sentence, { duration: Number.POSITIVE_INFINITY })
    }
    void show()
    return desktop.onProgramNotice(show)
  }, [])
  return null
}
