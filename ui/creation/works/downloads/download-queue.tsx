import { createContext, type ReactNode, useContext, useEffect, useMemo, useSyncExternalStore } from 'react'
import { useSession } from '#ui/kit/session/session-context.ts'
import { DownloadList } from './download-list.tsx'
import { downloads, followAccount } from './downloads.ts'
import type { DownloadQueue, DownloadTask } from './queue.ts'

type Downloads = { tasks: readonly DownloadTask[]; enqueue: DownloadQueue['enqueue'] }

const none: readonly DownloadTask[] = []

export const DownloadQueueContext = createContext<Downloads>({
  tasks: none,
  enqueue() {
    throw new Error('下载队列尚未就绪，请重试')
  },
})

/** The downloads of whoever is signed in. `enqueue` answers how many of the files weren't waiting already. */
export const useDownloadQueue = () => useContext(DownloadQueueContext)

/** Shows the downloads that go on in the background, and lets every screen add to them. */
export function DownloadQueueProvider({ children }: { children: ReactNode }) {
  const { user, generation } = useSession()
  const ownerId = user?.id ?? null
  const snapshot = useSyncExternalStore(downloads.subscribe, downloads.getSnapshot)
  useEffect(() => {
    followAccount()
    downloads.setAccount(ownerId, generation)
  }, [ownerId, generation])

  const tasks = snapshot.ownerId === ownerId && snapshot.generation === generation ? snapshot.tasks : none
  const queue = useMemo<Downloads>(
    () => ({
      tasks,
      enqueue(work, files) {
        downloads.setAccount(ownerId, generation)
        return downloads.enqueue(work, files)
      },
    }),
    [tasks, ownerId, generation],
  )
  return (
    <DownloadQueueContext value={queue}>
      {children}
      {tasks.length > 0 && <DownloadList tasks={tasks} />}
    </DownloadQueueContext>
  )
}
