import type { SessionScope } from '#common/account.ts'
import type { WorksFile, WorksFileKind, WorksItem } from '#common/creation/works.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { askAtEnd } from '#ui/kit/session/question-at-end.ts'
import { createStore } from '#ui/kit/store.ts'
import { worksKindLabel } from '../../model/works/works.ts'

/** The download of one file. */
export type DownloadTask = {
  /** The file's id, unique in the queue. */
  artifactId: string
  kind: WorksFileKind
  projectId: string
  title: string
  status: 'queued' | 'downloading' | 'completed' | 'failed'
  path?: string
  error?: string
}

/** Immutable: every change creates a new one. */
type DownloadSnapshot = { ownerId: string | null; generation: number; tasks: readonly DownloadTask[] }

export type DownloadQueue = ReturnType<typeof createDownloadQueue>

export const isUnfinished = ({ status }: DownloadTask) => status === 'queued' || status === 'downloading'

/** A sequential download queue for one account at a time. */
export function createDownloadQueue({
  save,
  onSaved = () => {},
  onFailed = () => {},
}: {
  save(input: {
    ownerId: string
    artifactId: string
    kind: WorksFileKind
    automatic: false
  }): Promise<{ path?: string } | null | undefined>
  onSaved?(task: DownloadTask): void
  onFailed?(task: DownloadTask): void
}) {
  const store = createStore<DownloadSnapshot>({ ownerId: null, generation: 0, tasks: [] })
  const tasksNow = () => store.read().tasks
  /** Cancel counter: raised by a change of account, which drops the results of running downloads. */
  let epoch = 0
  let workingFor: number | null = null
  let run = Promise.resolve()

  function replace(task: DownloadTask): DownloadTask {
    store.set({ tasks: tasksNow().map(each => (each.artifactId === task.artifactId ? task : each)) })
    return task
  }

  async function saveTask(ownerId: string, task: DownloadTask): Promise<DownloadTask> {
    try {
      const outcome = await save({ ownerId, artifactId: task.artifactId, kind: task.kind, automatic: false })
      return outcome?.path
        ? { ...task, status: 'completed', path: outcome.path }
        : { ...task, status: 'failed', error: '未收到文件保存结果，请重试' }
    } catch (error) {
      return { ...task, status: 'failed', error: cleanBridgeError(error, '下载失败，请重试') }
    }
  }

  async function work(ownerId: string, mine: number) {
    try {
      while (mine === epoch) {
        const next = tasksNow().find(({ status }) => status === 'queued')
        if (!next) return
        const ended = await saveTask(ownerId, replace({ ...next, status: 'downloading' }))
        if (mine !== epoch) return
        replace(ended)
        if (ended.status === 'completed') onSaved(ended)
        else onFailed(ended)
      }
    } finally {
      if (workingFor === mine) workingFor = null
    }
  }
  function startWork() {
    const { ownerId } = store.read()
    const mine = epoch
    if (ownerId === null || workingFor === mine) return
    workingFor = mine
    run = Promise.resolve().then(() => work(ownerId, mine))
  }

  /** Returns how many files were added; those that are already queued are skipped. */
  function enqueue({ id, title }: Pick<WorksItem, 'id' | 'title'>, files: readonly Pick<WorksFile, 'id' | 'kind'>[]) {
    if (store.read().ownerId === null) throw new Error('请先登录后下载')
    const waiting = new Set(
      tasksNow()
        .filter(isUnfinished)
        .map(({ artifactId }) => artifactId),
    )
    const added = new Map<string, DownloadTask>()
    for (const file of files)
      if (!waiting.has(file.id))
        added.set(file.id, { artifactId: file.id, kind: file.kind, projectId: id, title, status: 'queued' })
    if (added.size > 0) {
      store.set({ tasks: [...tasksNow().filter(({ artifactId }) => !added.has(artifactId)), ...added.values()] })
      startWork()
    }
    return added.size
  }

  return {
    getSnapshot: store.read,
    subscribe: store.subscribe,
    /** A change of account clears the queue. */
    setAccount(ownerId: string | null, generation: number) {
      const before = store.read()
      if (ownerId === before.ownerId && generation === before.generation) return
      epoch++
      workingFor = null
      store.set({ ownerId, generation, tasks: [] })
    },
    enqueue,
    retry(artifactId: string) {
      const task = tasksNow().find(each => each.artifactId === artifactId && each.status === 'failed')
      if (task) enqueue({ id: task.projectId, title: task.title }, [{ id: artifactId, kind: task.kind }])
    },
    clearCompleted: () => store.set({ tasks: tasksNow().filter(({ status }) => status !== 'completed') }),
    whenIdle: () => run,
  }
}

/** The label of the download list's button. */
export function downloadsLabel(tasks: readonly DownloadTask[]): string {
  const count = (wanted: DownloadTask['status']) => tasks.filter(({ status }) => status === wanted).length
  if (tasks.some(isUnfinished)) return `下载中 ${count('completed')}/${tasks.length}`
  return count('failed') > 0 ? `${count('failed')} 个下载未完成` : '下载完成'
}

/** The window event after a file was saved. */
export const GENERATED_SAVED = 'morvia-generated-saved'

const nameOf = ({ title, kind }: DownloadTask) => `${title} · ${worksKindLabel(kind)}`

/** The page's one queue, module-level because a change of project remounts the components. */
export const downloads = createDownloadQueue({
  save: input => getDesktopBridge().saveGeneratedArtifact(input),
  onSaved(task) {
    window.dispatchEvent(new Event(GENERATED_SAVED))
    toast.success(`${nameOf(task)}已保存`, { duration: 3500 })
  },
  onFailed: task => void toast.error(`${nameOf(task)}下载失败，可在下载列表中重试`),
})

/** The number of downloads that run outside the queue. */
let others = 0

/** For a download outside the queue: closing the window would drop it, too, so the user is asked until it has ended. */
export async function untilSaved<Outcome>(download: Promise<Outcome>): Promise<Outcome> {
  others++
  try {
    return await download
  } finally {
    others--
  }
}

let following = false

/**
 * Subscribes the queue to account changes from the main process: after signing out, no component is mounted. Closing the
 * window would drop running downloads, so the user is asked.
 */
export function followAccount(): void {
  if (following) return
  following = true
  getDesktopBridge().onSessionChanged(({ user, generation }) => downloads.setAccount(user?.id ?? null, generation))
  askAtEnd(() => others > 0 || downloads.getSnapshot().tasks.some(isUnfinished), '作品还在下载，请稍候')
}

/** Whether this account is still signed in, for asynchronous code outside the components. */
export function isSignedIn({ ownerId, generation }: SessionScope): boolean {
  const now = downloads.getSnapshot()
  return now.ownerId === ownerId && now.generation === generation
}
