/*
 * Renders a button with a status text beside it, and a popover that lists the download tasks. The
 * tasks come in as a prop, whereas clearing and retrying call the module-level queue directly, so
 * their effect shows once the parent passes new tasks. The icon spins as long as a task is queued
 * or downloading. Opening the folder is exported for use elsewhere.
 */
import { Check, CircleAlert, Clock, Download, FolderOpen } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Popover, PopoverContent, PopoverTrigger, Spinner } from '#ui/kit/parts/index.ts'
import { worksKindLabel } from '../../model/works/files.ts'
import { downloads } from './downloads.ts'
import { type DownloadTask, downloadsLabel, isUnfinished } from './queue.ts'
import './download-list.css'

/**
 * Keyed by every task status, so a status added to the type doesn't compile until it has a text
 * and an icon here. `look` is an extra class for the two final states.
 */
const states: Record<DownloadTask['status'], { text: string; icon: ReactNode; look?: string }> = {
  queued: { text: '排队中', icon: <Clock className="icon" /> },
  downloading: { text: '下载中', icon: <Spinner /> },
  completed: { text: '已下载', icon: <Check className="icon" />, look: 'done' },
  failed: { text: '下载失败', icon: <CircleAlert className="icon" />, look: 'danger' },
}

/**
 * Handles its own failure with a toast, so callers can ignore the promise, as the click handler
 * below does.
 */
export async function openDownloadFolder(): Promise<void> {
  try {
    await getDesktopBridge().openDownloadDirectory()
  } catch (error) {
    toast.error(cleanBridgeError(error, '文件夹打开失败'))
  }
}

/** The downloads of this window, over every screen. */
export function DownloadList({ tasks }: { tasks: readonly DownloadTask[] }) {
  // Ties the status text to the icon-only button as its description. The text stands outside the
  // popover, so its changes are announced even while the list is closed.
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

/**
 * The error and the retry button appear for a failed task only. Retrying needs just the file's id,
 * since the queue finds the rest in the failed task.
 */
function Task({ artifactId, kind, title, status, error }: DownloadTask) {
  // The default keeps the word "undefined" out of the class name for states without a look.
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
