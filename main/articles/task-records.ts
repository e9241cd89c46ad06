import type { ArticleBlock } from '#common/articles/blocks.ts'
import type { GrowthMethodSnapshot, PictureResult, PlanResult, StageName } from '#common/articles/method/index.ts'
import { activeTasks } from '#common/articles/records.ts'
import type {
  ArticleDraft,
  ExpressionReport,
  GrowthContextSnapshot,
  GrowthImage,
  GrowthResult,
  GrowthTaskInput,
  GrowthTaskStatus,
  MediaPlanEntry,
  Quality,
  StageRow,
  TaskPreview,
} from '#common/articles/tasks.ts'
import { sentenceOf } from '#common/failure.ts'
import type { MediaState } from './media/index.ts'

/** One planned picture of an article. */
export type MediaItem = {
  spec: MediaPlanEntry
  status: 'pending' | 'succeeded' | 'failed'
  state: MediaState
  /** Counts the retries that had to begin anew. The idempotency keys of the picture's orders are derived from it. */
  attempt: number
  image?: GrowthImage
  error?: string
  retryFresh?: boolean
}

/** The cover that a cover task changes; without an id there is only its description. */
export type CoverReference = { alt: string; assetId?: string }

/** The material of a task's stages. It is large and dropped when the task ends. */
export type TaskMaterial = {
  context: GrowthContextSnapshot
  /** The pictures behind the references that the model sees. */
  imageRefs: Record<string, string>
  method: GrowthMethodSnapshot
}

export type TaskRecord = {
  key: string
  articleId: string
  input: GrowthTaskInput
  /** The SHA-256 of the original request, to detect another request under the same key. */
  fingerprint: string
  /** The SHA-256 of all that the result is made from, to find a stopped task whose picture can still be used. */
  origin?: string
  coverReference?: CoverReference
  pipeline: StageName[]
  /** The present stage, or "media". */
  phase: StageName | 'media'
  /** The key of the present stage's request to the agent host. */
  phaseKey: string
  status: GrowthTaskStatus
  message: string
  stages: StageRow[]
  createdAt: number
  preview?: TaskPreview
  plan?: PlanResult
  /** What the last text stage answered. */
  draft?: ArticleDraft
  beforeDetection?: ExpressionReport
  quality?: Quality
  /** 1 once the article went back for its one repair. */
  reviewRound?: number
  result?: GrowthResult
  mediaItems?: MediaItem[]
  /** The text without its generated pictures, from which the illustrated text is rebuilt each time. */
  mediaBaseBlocks?: ArticleBlock[]
  /** The revision that the pictures were last put into. */
  mediaBaseRevisionId?: string
  /** The one picture of the workflows `image` and `cover`. */
  mediaSpec?: PictureResult
  mediaState?: MediaState
  /** The idempotency key of that picture's orders, if an earlier task has begun them; otherwise it is the task's own. */
  mediaKey?: string
  /** The revision whose text the result has replaced; "" if there was none, and missing for a result without text. */
  replacedRevisionId?: string
  /**
   * The result isn't in the article and can be used: a text without it was brought back, or the task ended before its
   * last stage.
   */
  withdrawn?: true
  /** The revision that came of accepting the result. */
  appliedRevisionId?: string
  conversationRecorded?: boolean
}

/** A task with the material for its stages. */
export type GrowthTask = TaskRecord & TaskMaterial
export type StagedTask = GrowthTask & { phase: StageName }

/** A task as stored. After its end it has no material any more. */
export type StoredTask = TaskRecord & Partial<TaskMaterial>

/** Whether the task is still running and may change its article. */
export const isActive = ({ status }: Pick<TaskRecord, 'status'>) => activeTasks.includes(status)

/** Drops the material of the stages: it is large, and the store is read at every poll. */
export function withoutMaterial<Task extends StoredTask>(task: Task): TaskRecord {
  const { context, imageRefs, method, plan, draft, ...record } = task
  return record
}

/** The article has another text by now, and the result waits for the user. */
export const resultKept = '文章已更新，生成结果已保留'

/** The task in a final state. A failed one keeps its draft. */
export function ended(task: StoredTask, status: GrowthTaskStatus, change: Partial<TaskRecord> = {}): TaskRecord {
  const { preview, ...record } = withoutMaterial(task)
  return { ...record, ...(status === 'failed' && task.draft && { draft: task.draft }), ...change, status }
}

/** Ends the task with the failure's own sentence, and drops the result, so that it can't be accepted later. */
export function failedBy(
  task: StoredTask,
  error: unknown,
  otherwise = '生成内容格式不完整，请保留当前稿件后重试',
): TaskRecord {
  const { result, ...record } = ended(task, 'failed')
  return { ...record, message: sentenceOf(error, otherwise) }
}

const MOST_ROWS = 100

const identity = ({ id, label }: StageRow) => id ?? label

/** Merges rows by id or label: known rows are updated in place, new ones appended. */
export function mergeRows(...lists: readonly (readonly StageRow[])[]): StageRow[] {
  const rows = new Map<string, StageRow>()
  for (const row of lists.flat()) rows.set(identity(row), row)
  return [...rows.values()].slice(-MOST_ROWS)
}

/** Merges the rows of a newer state; rows that were running and are missing in it are removed. */
export function moveRows(rows: readonly StageRow[], ...news: readonly (readonly StageRow[])[]): StageRow[] {
  const told = new Set(news.flat().map(identity))
  return mergeRows(
    rows.filter(row => row.state !== 'running' || told.has(identity(row))),
    ...news,
  )
}
