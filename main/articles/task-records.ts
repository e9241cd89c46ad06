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
  /** Grows when a retry has to begin anew: the keys of its orders follow from it. */
  attempt: number
  image?: GrowthImage
  error?: string
  retryFresh?: boolean
}

/** The cover that a cover task changes; without an id there is only its description. */
export type CoverReference = { alt: string; assetId?: string }

/** What the stages of a task work with. It goes when the task ends: nobody reads it again, and it is large. */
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
  /** The SHA-256 of the request as it came. */
  fingerprint: string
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
  /** The text without the pictures that are made for it: it is always built anew from here. */
  mediaBaseBlocks?: ArticleBlock[]
  /** The revision that the pictures were last put into. */
  mediaBaseRevisionId?: string
  /** The one picture of the workflows `image` and `cover`. */
  mediaSpec?: PictureResult
  mediaState?: MediaState
  /** The revision that came of accepting the result. */
  appliedRevisionId?: string
  conversationRecorded?: boolean
}

/** A task whose text is worked on. */
export type GrowthTask = TaskRecord & TaskMaterial
export type StagedTask = GrowthTask & { phase: StageName }

/** A task as the store has it: one that has ended is lighter. */
export type StoredTask = TaskRecord & Partial<TaskMaterial>

/** While this holds, the task may still change its article. */
export const isActive = ({ status }: Pick<TaskRecord, 'status'>) => activeTasks.includes(status)

/** The task without what only its stages needed: it is large, and the store is read at every poll. */
export function withoutMaterial<Task extends StoredTask>(task: Task): TaskRecord {
  const { context, imageRefs, method, plan, draft, ...record } = task
  return record
}

/** The task in a state that ends it. A draft that didn't pass stays with it. */
export function ended(task: StoredTask, status: GrowthTaskStatus, change: Partial<TaskRecord> = {}): TaskRecord {
  const { preview, ...record } = withoutMaterial(task)
  return { ...record, ...(status === 'failed' && task.draft && { draft: task.draft }), ...change, status }
}

/** Ends the task with the failure's own sentence. A result that failed a check can never be accepted later. */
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

/** Rows that were there before keep their place and get the new content. */
export function mergeRows(...lists: readonly (readonly StageRow[])[]): StageRow[] {
  const rows = new Map<string, StageRow>()
  for (const row of lists.flat()) rows.set(identity(row), row)
  return [...rows.values()].slice(-MOST_ROWS)
}

/** The same, where a stage has moved on: what was still running and isn't told of any more has gone. */
export function moveRows(rows: readonly StageRow[], ...news: readonly (readonly StageRow[])[]): StageRow[] {
  const told = new Set(news.flat().map(identity))
  return mergeRows(
    rows.filter(row => row.state !== 'running' || told.has(identity(row))),
    ...news,
  )
}
