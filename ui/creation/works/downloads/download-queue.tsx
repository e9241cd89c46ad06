/*
 * Connects the module-level download queue to React. The provider subscribes to the queue, offers
 * its tasks and `enqueue` through a context, and shows the list while there are tasks. The session
 * decides whose queue it is: the account is set in an effect and once more right before files are
 * added. Buttons in the list act on the queue directly, and the result returns through the
 * subscription.
 */
import { Check, CircleAlert, Clock, Download, FolderOpen } from 'lucide-react'
import { createContext, type ReactNode, useContext, useEffect, useId, useMemo, useSyncExternalStore } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Popover, PopoverContent, PopoverTrigger, Spinner } from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { worksKindLabel } from '../../model/works/works.ts'
import {
  type DownloadQueue,
  type DownloadTask,
  downloads,
  downloadsLabel,
  followAccount,
  isUnfinished,
} from './downloads.ts'
import './download-list.css'

type Downloads = { tasks: readonly DownloadTask[]; enqueue: DownloadQueue['enqueue'] }

/**
 * One shared array, so an empty list keeps its identity between renders and doesn't renew the
 * context value.
 */
const none: readonly DownloadTask[] = []

/**
 * Applies where no provider is above: reading gives an empty list, but adding files throws, so
 * that a download can't vanish silently.
 */
export const DownloadQueueContext = createContext<Downloads>({
  tasks: none,
  enqueue() {
    throw new Error('下载队列尚未就绪，请重试')
  },
})

/** The signed-in account's downloads. `enqueue` returns how many files were added. */
export const useDownloadQueue = () => useContext(DownloadQueueContext)

/** Provides the download queue, and shows its list. */
export function DownloadQueueProvider({ children }: { children: ReactNode }) {
  const { user, generation } = useSession()
  // Null is the queue's own value for "nobody signed in", with which it refuses new files.
  const ownerId = user?.id ?? null
  // React compares snapshots by identity, which works because the queue replaces its snapshot
  // instead of changing it.
  const snapshot = useSyncExternalStore(downloads.subscribe, downloads.getSnapshot)
  useEffect(() => {
    // Subscribes on the first call only, so running this effect again adds no second listener.
    followAccount()
    // Does nothing if both values are unchanged. Otherwise it empties the queue and drops the
    // result of a running download.
    downloads.setAccount(ownerId, generation)
  }, [ownerId, generation])

  // Effects run after rendering, so right after a change of account the snapshot can still hold
  // the former one's tasks; they are hidden here. The generation counts as well: user u1 with
  // generation 2 doesn't see the tasks of u1 with generation 1.
  const tasks = snapshot.ownerId === ownerId && snapshot.generation === generation ? snapshot.tasks : none
  const queue = useMemo<Downloads>(
    () => ({
      tasks,
      enqueue(work, files) {
        // A child can call this before the effect above has run, for example from its own effect,
        // which React runs first. Without this line the files would go to the former account or be
        // refused.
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

/**
 * The record type demands an entry for each status, so the lookup in `Task` can't miss.
 */
const states: Record<DownloadTask['status'], { text: string; icon: ReactNode; look?: string }> = {
  queued: { text: '排队中', icon: <Clock className="icon" /> },
  downloading: { text: '下载中', icon: <Spinner /> },
  completed: { text: '已下载', icon: <Check className="icon" />, look: 'done' },
  failed: { text: '下载失败', icon: <CircleAlert className="icon" />, look: 'danger' },
}

/**
 * Never leaves a failed bridge call unhandled: it becomes a toast, and the promise still resolves.
 */
export async function openDownloadFolder(): Promise<void> {
  try {
    await getDesktopBridge().openDownloadDirectory()
  } catch (error) {
    toast.error(cleanBridgeError(error, '文件夹打开失败'))
  }
}

/** The list of background downloads, over every screen. */
function DownloadList({ tasks }: { tasks: readonly DownloadTask[] }) {
  // Links the button to the live text next to it, which stays mounted while the popover is closed.
  const status = useId()
  return (
    <section className="downloads" aria-label="后台下载">
      <Popover>
        <PopoverTrigger asChild>
          <button type="button" aria-label="查看下载列表" aria-describedby={status}>
            {tasks.some(isUnfinished) ? <Spinner /> : <Download className="icon" />}
          </button>
        </PopoverTrigger>
        <span id={status} aria-live="polite">
          {downloadsLabel(tasks)}
        </span>
        <PopoverContent side="top" aria-label="下载列表">
          <header className="beside">
            <h2>下载列表</h2>
            {tasks.some(task => task.status === 'completed') && (
              <Button variant="link" className="push" onClick={downloads.clearCompleted}>
                清除已完成
              </Button>
            )}
          </header>
          <p className="small quiet">下载会在后台继续，可切换页面或最小化窗口。</p>
          <ul aria-label="下载任务">
            {tasks.map(task => (
              <Task key={task.artifactId} {...task} />
            ))}
          </ul>
          <Button variant="outline" size="sm" onClick={openDownloadFolder}>
            <FolderOpen className="icon" />
            打开下载文件夹
          </Button>
        </PopoverContent>
      </Popover>
    </section>
  )
}

function Task({ artifactId, kind, title, status, error }: DownloadTask) {
  // `look` is missing for queued and downloading tasks; an empty string then leaves the plain
  // badge.
  const { text, icon, look = '' } = states[status]
  const label = worksKindLabel(kind)
  return (
    <li>
      <h3 className="cut" title={title}>
        {title}
      </h3>
      <span className="small quiet">{label}</span>
      <span className={`badge ${look}`}>
        {icon}
        {text}
      </span>
      {status === 'failed' && (
        <>
          <p className="small trouble">{error}</p>
          <Button variant="link" aria-label={`重试下载${title}${label}`} onClick={() => downloads.retry(artifactId)}>
            重试
          </Button>
        </>
      )}
    </li>
  )
}
