import type { SessionScope } from '#common/account.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { worksKindLabel } from '../../model/works/files.ts'
import { createDownloadQueue, type DownloadTask } from './queue.ts'

/** Told to the window when a file was saved on this machine. */
export const GENERATED_SAVED = 'morvia-generated-saved'

const nameOf = ({ title, kind }: DownloadTask) => `${title} · ${worksKindLabel(kind)}`

/** The page's one queue. It lives outside the components, which are mounted anew with every change of project. */
export const downloads = createDownloadQueue({
  save: input => getDesktopBridge().saveGeneratedArtifact(input),
  onSaved(task) {
    window.dispatchEvent(new Event(GENERATED_SAVED))
    toast.success(`${nameOf(task)}已保存`, { duration: 3500 })
  },
  onFailed: task => void toast.error(`${nameOf(task)}下载失败，可在下载列表中重试`),
})

let following = false

/** Signing out takes every component away, so the queue hears from the main process whose it is. */
export function followAccount(): void {
  if (following) return
  following = true
  getDesktopBridge().onSessionChanged(({ user, generation }) => downloads.setAccount(user?.id ?? null, generation))
}

/** Whether this account is still signed in, for work that outlives its screen. */
export function isSignedIn({ ownerId, generation }: SessionScope): boolean {
  const now = downloads.getSnapshot()
  return now.ownerId === ownerId && now.generation === generation
}
