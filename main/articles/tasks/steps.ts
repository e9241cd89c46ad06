import { isDeepStrictEqual } from 'node:util'
import { type GrowthHostReceipt, type GrowthHostRequest, hostNotStarted } from '#common/agent/article-request.ts'
import type { PublicTask, TaskPreview } from '#common/articles/tasks.ts'
import { isRecord } from '#common/checks.ts'
import { codeOf, Failure, messageOf, statusOf } from '#common/failure.ts'
import type { GrowthMedia, MediaState, MediaStep } from '../media/index.ts'
import type { Capture } from '../outside/capture.ts'
import type { GrowthStoreData, StoredArticle } from '../store/records.ts'
import { ended, failedBy, isActive, type StagedTask, type StoredTask, type TaskRecord } from '../task-records.ts'
import { recordConversation } from './article.ts'
import {
  afterItem,
  afterPicture,
  finishPictures,
  hasFailedForGood,
  type IllustratedTask,
  isIllustrated,
  isShownRunning,
  itemKey,
  type MediaOutcome,
  pictureFailed,
} from './pictures.ts'
import { publicTask } from './public-task.ts'
import type { Work } from './schedule.ts'
import { writtenText } from './stages/answers.ts'
import { finish } from './stages/finish.ts'
import { afterReceipt, afterSending, unanswered } from './stages/receipts.ts'
import { stageRequest } from './stages/request.ts'
import { withKnownSources } from './stages/sources.ts'

export type StepOptions = {
  /** The account's agent host. */
  agent?(request: GrowthHostRequest): Promise<GrowthHostReceipt>
  media?: GrowthMedia
  capture?: Capture
}

export function taskOf({ tasks }: GrowthStoreData, key: string): StoredTask {
  const task = Object.hasOwn(tasks, key) ? tasks[key] : undefined
  if (!task) throw new Failure('生成任务不存在')
  return task
}

const isStaged = (task: StoredTask): task is StagedTask =>
  task.phase !== 'media' && task.context !== undefined && task.method !== undefined && task.imageRefs !== undefined

/** Keeps what was written before a task was stopped or has failed, for "使用生成结果". */
function withWritten(task: TaskRecord, before: StoredTask, article: StoredArticle | undefined): TaskRecord {
  const isUnfinished = task.status === 'cancelled' || task.status === 'failed'
  const result = isUnfinished && isStaged(before) && writtenText(before)
  return result ? recordConversation(article, { ...task, result, withdrawn: true }) : task
}

type Change = (task: StoredTask, article: StoredArticle | undefined) => TaskRecord

/** Changes a task that is still active, together with its article. */
const change = ({ store, key }: Work, next: Change): Promise<PublicTask> =>
  store.update(data => {
    const current = taskOf(data, key)
    if (!isActive(current)) return publicTask(current)
    const article = data.articles.find(({ articleId, deletedAt }) => articleId === current.articleId && !deletedAt)
    const changed = withWritten(next(current, article), current, article)
    data.tasks[key] = changed
    return publicTask(changed)
  })

/** The agent host could not be started, so nothing was sent. */
const isHostMissing = (error: unknown) => codeOf(error) === hostNotStarted

/**
 * Temporary failures end only this step: a paid picture is still being made in the cloud, and the next poll finds it.
 */
const isTemporary = (error: unknown) =>
  statusOf(error) === 408 || statusOf(error) >= 500 || (isRecord(error) && error.mediaTransferRetryable === true)

/** How long temporary failures of one picture hold up the text and the other pictures. */
const PATIENCE_MS = 120_000

/** Nothing has changed since the last poll, so nothing is written. */
const isWaiting = (answer: MediaStep, state: MediaState) =>
  answer.status === 'pending' && isDeepStrictEqual(answer.state, state)

type StepsOptions = StepOptions & {
  /** Whether a stop of this task is under way: steps that are still before it only fetch what was ordered. */
  isStopping(work: Work): boolean
}

/** Advances tasks step by step. Each request is stored before it is sent, and sent once. */
export function createSteps({ agent, media, capture, isStopping }: StepsOptions) {
  const ask = async (request: GrowthHostRequest): Promise<GrowthHostReceipt> => {
    if (!agent) throw new Failure('文章服务尚未连接，请重试', { code: hostNotStarted })
    return agent(request)
  }

  /** Sends the request of a stored stage and stores its receipt. */
  async function send(work: Work, task: StagedTask): Promise<PublicTask> {
    const receipt = await ask(stageRequest(task)).catch(
      (error): GrowthHostReceipt =>
        isHostMissing(error) ? { status: 'failed', message: messageOf(error) } : unanswered,
    )
    return change(work, current => afterSending(current, receipt))
  }

  /** The latest previews by task. Each poll brings a new one, so they stay in memory and out of the store. */
  const previews = new Map<string, TaskPreview>()

  async function stage(work: Work, stored: StagedTask): Promise<PublicTask> {
    const { scope, key } = work
    const task = { ...stored, preview: previews.get(key) ?? stored.preview }
    const receipt = withKnownSources(task, await ask({ operation: 'request', key: task.phaseKey }))
    scope.check()
    const turn = afterReceipt(task, receipt)
    if (turn.next === 'send' && isStopping(work)) return publicTask(task)
    const { preview } = turn.task
    if (turn.next === 'store' && isDeepStrictEqual({ ...turn.task, preview: null }, { ...task, preview: null })) {
      if (preview) previews.set(key, preview)
      return publicTask(turn.task)
    }
    previews.delete(key)
    if (turn.next === 'finish') {
      const settle = await finish(turn.task, receipt.answer ?? '', { capture, check: scope.check })
      return change(work, (_, article) => settle(article))
    }
    const changed = await change(work, () => turn.task)
    if (turn.next === 'store') return changed
    try {
      scope.check()
    } catch (error) {
      return change(work, current => failedBy(current, error))
    }
    return isActive(changed) ? send(work, turn.task) : changed
  }

  /** The one picture of a cover or an image task. */
  async function picture(work: Work, media: GrowthMedia, task: TaskRecord): Promise<PublicTask> {
    const { scope } = work
    const { mediaSpec: spec = { prompt: '', alt: '' }, mediaState: state = {}, coverReference, input } = task
    if (isStopping(work) && !state.jobId) return publicTask(task)
    const key = task.mediaKey ?? task.key
    const coverFeedback = input.coverFeedback ?? ''
    const request = { key, spec, state, cover: input.workflow === 'cover', coverFeedback, reference: coverReference }
    let answer: MediaStep
    try {
      answer = await media(request, scope)
      scope.check()
    } catch (error) {
      // The end of the session is no failure of the picture: the task goes on once its user is back.
      scope.check()
      if (isTemporary(error)) throw error
      // The picture that was taken over from a stopped task will never come: this task orders its own.
      if (task.mediaKey && hasFailedForGood(error)) return change(work, ({ mediaKey, mediaState, ...own }) => own)
      return change(work, current => failedBy(current, error, pictureFailed))
    }
    if (isWaiting(answer, state)) return publicTask(task)
    return change(work, (current, article) => afterPicture(current, answer, article))
  }

  /** When the current series of temporary failures began, by the picture's key. */
  const failingSince = new Map<string, number>()

  /** The next picture of an article. */
  async function illustration(work: Work, media: GrowthMedia, task: IllustratedTask): Promise<PublicTask> {
    const { scope } = work
    const place = task.mediaItems.findIndex(({ status }) => status === 'pending')
    const item = task.mediaItems[place]
    if (!item) return change(work, (_, article) => finishPictures(task, article))
    const { spec, state } = item
    if (isStopping(work) && !state.jobId) return publicTask(task)
    const key = itemKey(task, place, item)
    const outcome = await media({ key, spec, state }, scope).then(
      (answer): MediaOutcome => ({ answer }),
      (error: unknown): MediaOutcome => ({ error }),
    )
    scope.check()
    if ('error' in outcome && isTemporary(outcome.error)) {
      const since = failingSince.get(key) ?? Date.now()
      failingSince.set(key, since)
      if (Date.now() - since < PATIENCE_MS) throw outcome.error
    }
    failingSince.delete(key)
    if ('answer' in outcome && isWaiting(outcome.answer, state) && isShownRunning(task, place)) return publicTask(task)
    return change(work, (_, article) => afterItem(task, place, outcome, article))
  }

  return {
    send,

    async advance(work: Work): Promise<PublicTask> {
      const task = taskOf(await work.store.read(), work.key)
      work.scope.check()
      if (!isActive(task)) return publicTask(task)
      if (isStaged(task)) return stage(work, task)
      if (!media) throw new Failure('图片生成服务连接失败，请重试')
      return isIllustrated(task) ? illustration(work, media, task) : picture(work, media, task)
    },

    /** Cancels a task. Finished text and pictures are kept. */
    async cancel(work: Work): Promise<PublicTask> {
      const task = taskOf(await work.store.read(), work.key)
      work.scope.check()
      if (!isActive(task)) return publicTask(task)
      if (isStaged(task))
        await ask({ operation: 'cancel', key: task.phaseKey }).catch(error => {
          if (!isHostMissing(error)) throw error
        })
      previews.delete(work.key)
      work.scope.check()
      return change(work, (current, article) =>
        isIllustrated(current)
          ? finishPictures(current, article, { stopped: true })
          : ended(current, 'cancelled', { message: '已停止生成' }),
      )
    },
  }
}
