import { useEffect } from 'react'
import { toast, toastStore } from '#ui/kit/notices/toasts.ts'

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
