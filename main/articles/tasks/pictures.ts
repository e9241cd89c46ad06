import { isDeepStrictEqual } from 'node:util'
import { placeMedia } from '#common/articles/method/index.ts'
import type { StageRow } from '#common/articles/tasks.ts'
import { isRecord } from '#common/checks.ts'
import { sentenceOf } from '#common/failure.ts'
import type { MediaStep } from '../media/index.ts'
import { stageKey, stageLabels } from '../method/index.ts'
import type { StoredArticle } from '../store/records.ts'
import { ended, type MediaItem, mergeRows, type StoredTask, type TaskRecord } from '../task-records.ts'
import { applyResult, isUnchanged, pictureBlock, recordConversation, replacing } from './article.ts'

export const pictureFailed = '图片生成未完成，请重试'

export type MediaOutcome = { answer: MediaStep } | { error: unknown }

export type IllustratedTask = TaskRecord & { mediaItems: MediaItem[] }
/** True for tasks that illustrate a text; image and cover tasks have a single picture in `mediaSpec`. */
export const isIllustrated = (task: TaskRecord): task is IllustratedTask => task.mediaItems !== undefined

/** The idempotency key of a picture's orders: a repeated step finds the same plan and job. */
export const itemKey = ({ key }: TaskRecord, place: number, { attempt }: MediaItem) =>
  stageKey(key, `image-${place}-${attempt}`)

const itemRow = (items: MediaItem[], place: number, state: StageRow['state'], detail: string): StageRow => ({
  id: `media-${place}`,
  label: `配图 ${place + 1}/${items.length}`,
  state,
  detail,
})

/** Whether the progress rows already show this picture as running. */
export const isShownRunning = ({ stages }: TaskRecord, place: number) =>
  stages.some(({ id, state }) => id === `media-${place}` && state === 'running')

const unfinished = ({ status }: MediaItem) => status !== 'succeeded'

/** Rebuilds the illustrated text from the one without pictures, so that no picture appears twice. */
function withPictures(task: IllustratedTask): IllustratedTask {
  const blocks = placeMedia(task.mediaBaseBlocks ?? [], task.mediaItems)
  const { title = '', design } = task.result ?? {}
  return { ...task, result: { ...task.result, blocks }, preview: { title, blocks, design, phase: 'media' } }
}

/** Whether the picture will never come: another attempt needs new idempotency keys. */
export const hasFailedForGood = (error: unknown) => isRecord(error) && error.retryFresh === true

function afterOutcome(item: MediaItem, outcome: MediaOutcome): MediaItem {
  if ('answer' in outcome) {
    const { state, status, image } = outcome.answer
    return { ...item, state, ...(status === 'succeeded' && image && { status, image }) }
  }
  const { error } = outcome
  const retryFresh = hasFailedForGood(error)
  const sentence = sentenceOf(error, pictureFailed)
  return { ...item, status: 'failed', error: sentence, ...(retryFresh && { retryFresh }) }
}

/** The task after a step of one picture. A failed picture doesn't hold up the others. */
export function afterItem(
  task: IllustratedTask,
  place: number,
  outcome: MediaOutcome,
  article: StoredArticle | undefined,
): TaskRecord {
  const items = task.mediaItems.map((item, at) => (at === place ? afterOutcome(item, outcome) : item))
  const item = items[place]
  const detail = item?.error ?? `第 ${(item?.spec.afterBlock ?? 0) + 1} 段后 · ${item?.spec.alt}`
  const state = item?.status === 'pending' ? 'running' : (item?.status ?? 'failed')
  const stages = mergeRows(task.stages, [itemRow(items, place, state, detail)])
  const moved = withPictures({ ...task, mediaItems: items, stages })
  return items.some(({ status }) => status === 'pending') ? moved : finishPictures(moved, article)
}

/** Applies the text to the article with all pictures that are finished. */
export function finishPictures(
  task: IllustratedTask,
  article: StoredArticle | undefined,
  { stopped = false } = {},
): TaskRecord {
  const whole = withPictures(task)
  const { mediaItems, result = {}, input, mediaBaseRevisionId = input.baseRevisionId } = whole
  const missing = mediaItems.filter(unfinished).length
  const rest = '正文已保存，已完成的图片也已保留。'
  const message = missing === 0 ? '' : `${stopped ? '已停止配图' : '部分配图未完成'}，${rest}`
  const row: StageRow = {
    label: stageLabels.media,
    state: missing > 0 ? 'failed' : 'succeeded',
    detail: `已完成 ${mediaItems.length - missing}/${mediaItems.length} 张`,
  }
  const done = { stages: mergeRows(whole.stages, [row]) }
  if (!article || !isUnchanged(article, mediaBaseRevisionId)) {
    const kept = { ...done, message: '文章已更新，正文和配图已保留，请确认后使用。' }
    return recordConversation(article, ended(whole, 'review', kept))
  }
  // A retry of the missing pictures only replaces this task's own text.
  const replaced = whole.mediaBaseRevisionId ? {} : replacing(whole, article)
  applyResult(article, task.key, { ...result, sources: result.sources ?? [] })
  const applied = { ...done, ...replaced, message, mediaBaseRevisionId: article.revisionId }
  return recordConversation(article, ended(whole, 'succeeded', applied))
}

/**
 * Whether the article has the text that the task has left in it: a retry rebuilds that text, and would undo the user's
 * corrections.
 */
export const hasTextOf = ({ result }: TaskRecord, { blocks }: StoredArticle) =>
  isDeepStrictEqual(result?.blocks, blocks)

/**
 * Retries the missing pictures. Those with a final failure start over under new idempotency keys. Title and
 * colours are the article's present ones.
 */
export function retryItems(task: IllustratedTask, { revisionId, title, design }: StoredArticle): TaskRecord {
  const mediaItems = task.mediaItems.map((item): MediaItem => {
    if (!unfinished(item)) return item
    const { error, retryFresh, ...rest } = item
    return { ...rest, status: 'pending', ...(retryFresh && { attempt: item.attempt + 1, state: {} }) }
  })
  const waiting = mediaItems.flatMap((item, place) =>
    unfinished(item) ? [itemRow(mediaItems, place, 'pending', '等待生成')] : [],
  )
  const row: StageRow = { label: stageLabels.media, state: 'running', detail: '继续生成未完成的配图' }
  return {
    ...task,
    mediaItems,
    mediaBaseRevisionId: revisionId,
    result: { ...task.result, title, design: design ?? undefined },
    status: 'pending',
    message: '',
    stages: mergeRows(task.stages, waiting, [row]),
  }
}

/** A picture that was still missing this long after its order isn't coming any more. */
const LONGEST_PICTURE_MS = 900_000

/**
 * The last task of the same origin, if it was stopped while its only picture was made. The cloud goes on making that
 * picture, and charges for it.
 */
export function lastStopped(tasks: readonly StoredTask[], { origin }: StoredTask): StoredTask | null {
  const last = tasks.findLast(task => task.origin === origin)
  if (last?.status !== 'cancelled' || last.phase !== 'media') return null
  const first = tasks.find(({ key }) => key === last.mediaKey) ?? last
  return last.createdAt - first.createdAt < LONGEST_PICTURE_MS ? last : null
}

/** A new task that fetches the picture of a stopped one. */
export const continued = (stopped: StoredTask, key: string): StoredTask => ({
  ...stopped,
  key,
  mediaKey: stopped.mediaKey ?? stopped.key,
  status: 'pending',
  message: '',
  createdAt: Date.now(),
})

/** The task after a step of its only picture. */
export function afterPicture(
  task: TaskRecord,
  { state, status, image }: MediaStep,
  article: StoredArticle | undefined,
): TaskRecord {
  const done = status === 'succeeded' && image !== undefined
  const row: StageRow = { label: stageLabels.media, state: done ? 'succeeded' : 'running' }
  const moved = { ...task, mediaState: state, stages: mergeRows(task.stages, [row]) }
  if (!done) return moved
  const result = { ...task.result, image }
  // A cover replaces no text, so what was written meanwhile doesn't matter.
  if (article && task.input.workflow === 'cover') {
    applyResult(article, task.key, { cover: image }, { keepHistory: false })
    return recordConversation(article, ended(moved, 'succeeded', { result }))
  }
  if (!article || !isUnchanged(article, task.input.baseRevisionId))
    return recordConversation(article, ended(moved, 'review', { result, message: '文章已更新，图片已保留' }))
  applyResult(article, task.key, { blocks: [...article.blocks, pictureBlock(image)] })
  const { title, blocks } = article
  return recordConversation(article, ended(moved, 'succeeded', { result: { ...result, title, blocks } }))
}
