import type { ArticleBlock } from './blocks.ts'
import type { ArticleDesign } from './design.ts'

/** The records of an article task, from the request to the result. */

export const workflows = [
  'topic',
  'write',
  'remix',
  'continue',
  'rewrite',
  'layout',
  'title',
  'deai',
  'image',
  'cover',
  'diagnose',
  'detect',
] as const
export type GrowthWorkflow = (typeof workflows)[number]

export const inputModes = ['ai_topic', 'custom', 'remix_url', 'remix_text'] as const
type GrowthInputMode = (typeof inputModes)[number]

export const editScopes = ['full', 'title_only', 'block_ids'] as const
export const imagePolicies = ['off', 'existing_only', 'search_or_generate'] as const

export type GrowthConstraints = {
  /** Whether the model may search and read the web. */
  allowSearch: boolean
  factsPolicy: 'provided_and_cited_only'
  editScope: (typeof editScopes)[number]
  imagePolicy: (typeof imagePolicies)[number]
  /** The most visible characters that the body may have. */
  maxVisibleChars?: number
  /** With the scope `block_ids`: the top-level blocks that may change, as "block-" and their index. */
  blockIds?: string[]
  preserveAssetIds?: string[]
  style?: string
  category?: string
  engine?: string
  mode?: string
  stance?: boolean
  aiLayout?: boolean
  screenshot?: boolean
}

/** The request as the page sends it. */
export type GrowthTaskRequest = {
  workflow: GrowthWorkflow
  inputMode: GrowthInputMode
  instruction: string
  coverFeedback?: string
  referenceText?: string
  referenceUrl?: string
  constraints?: Partial<GrowthConstraints>
}

/** The validated request. Constraints that the instruction states in words are set, too. */
export type GrowthTaskInput = {
  workflow: GrowthWorkflow
  inputMode: GrowthInputMode
  accountId: string | null
  sessionId: string | null
  articleId: string | null
  /** The revision that the task is based on. */
  baseRevisionId: string | null
  instruction: string
  coverFeedback?: string
  referenceText: string
  referenceUrl: string
  constraints: GrowthConstraints
}

/** The article when the task started. Its pictures are placeholders without data. */
export type SnapshotArticle = {
  revisionId: string
  title: string
  theme: number
  design?: ArticleDesign | null
  blocks: ArticleBlock[]
  sourceRefs?: ArticleSource[]
  updatedAt?: number
}

type SnapshotAccount = {
  name?: string
  positioning?: string
  category?: string
  audience?: string
  style?: string
  verifiedDiagnosis?: unknown
  updatedAt?: number
}

/**
 * Everything that a task knows about its surroundings. It is read once, so that all stages work with the same facts.
 */
export type GrowthContextSnapshot = {
  schemaVersion: 1
  scope: {
    ownerId: string
    generation: number
    accountId: string | null
    sessionId: string | null
    articleId: string | null
  }
  task: GrowthTaskInput
  merchant: { updatedAt: number | null; text: string; empty: boolean }
  account: SnapshotAccount | null
  conversation: { summary?: string; messages?: unknown[]; updatedAt?: number } | null
  article: SnapshotArticle | null
  /** SHA-256 of the members above. */
  id: string
  capturedAt: number
}

export type ArticleSource = { title: string; url: string }

/** A planned picture. */
export type MediaPlanEntry = {
  /** Index of the top-level block that the picture follows. */
  afterBlock: number
  prompt: string
  alt: string
  ratio: string
}

export type GrowthTopic = {
  title: string
  angle: string
  emotion: string
  genre: string
  /** 0 to 10. */
  relevance: number | null
  /** 0 to 30. */
  score: number | null
  /** Up to three alternative titles. */
  titles: string[]
}

export type GrowthTitle = { type: string; title: string }

export type ExpressionIssue = {
  ruleId: string
  /** The dimension's name. */
  dimension: string
  severity: 'mild' | 'moderate' | 'strong'
  reason: string
  suggestion: string
  locations: { blockId: string; quote: string; start: number; end: number }[]
  /** The number of characters covered by this issue and by none before it. */
  covered: number
}

/** How formulaic a text reads: four dimensions from 0 to 25, and their sum. */
export type ExpressionReport = {
  score: number
  dimensions: { name: string; score: number; evidence: string }[]
  summary: string
  issues: ExpressionIssue[]
  ruleVersion: string
}

export type Fidelity = { status: 'pass' | 'revise'; note: string }

/** The expression reports before and after a rewrite. */
export type ExpressionAudit = {
  beforeDetection: ExpressionReport
  afterDetection: ExpressionReport
  fidelity: Fidelity
}

/** The article in a stage's answer. */
export type ArticleDraft = {
  title: string
  blocks: ArticleBlock[]
  design?: ArticleDesign
  mediaPlan?: MediaPlanEntry[]
  sources: ArticleSource[]
}

/** A generated picture. Only covers have all members; see `ArticleCover`. */
export type GrowthImage = {
  /** A JPEG data URL. */
  src: string
  assetId: string
  model: string
  alt: string
  width: number
  height: number
  textPolicy?: string
  rendition?: string
}

/** The final result. The workflow determines which members are present. */
export type GrowthResult = Partial<
  ArticleDraft &
    ExpressionReport &
    ExpressionAudit & {
      topics: GrowthTopic[]
      titles: GrowthTitle[]
      /** The prompt of a picture. `image` is added once it is made. */
      prompt: string
      alt: string
      image: GrowthImage
      /** The text that was checked. */
      evaluatedText: string
      evaluatedInput: string
      /** The check found nothing to improve. */
      unchanged: boolean
    }
>

/** "unknown": the agent host may or may not have received the request. "review": the user has to accept the result. */
export type GrowthTaskStatus = 'prepared' | 'pending' | 'unknown' | 'succeeded' | 'failed' | 'cancelled' | 'review'

/** The label of the stage that reads web pages. */
export const readingLabel = '阅读资料'

/** One line of the progress list. Lines with the same id, or else with the same label, are merged. */
export type StageRow = {
  id?: string
  label: string
  state: 'running' | 'succeeded' | 'failed' | 'pending'
  detail?: string
  url?: string
}

export type QualityCheck = {
  id: 'brand' | 'request' | 'facts' | 'expression' | 'publication'
  status: 'pass' | 'revise'
  note: string
}
export type Quality = { checks: QualityCheck[]; passed: boolean }

/** The partial article while it is being written. */
export type TaskPreview = { title: string; blocks: ArticleBlock[]; design?: ArticleDesign | null; phase: string }

/** A task as the page sees it. */
export type PublicTask = {
  key: string
  articleId: string
  workflow: GrowthWorkflow
  status: GrowthTaskStatus
  /** The sentence about the last outcome; may be empty. */
  message: string
  /** Only for the workflows `deai` and `detect`: the text under check. */
  sourceText?: string
  /** Without the data of pictures, which are read with the article. */
  result: (Omit<GrowthResult, 'image'> & { image?: Omit<GrowthImage, 'src'> }) | null
  /** The number of pictures that couldn't be made yet. */
  mediaFailures: number
  stages: StageRow[]
  /** The labels of all text stages, in order. */
  plannedStages: string[]
  /** Only while the task is active. */
  preview: TaskPreview | null
  /** The revision that the preview and the result are based on. */
  baseRevisionId: string | null
  /** The revision whose text the result has replaced, unless that was empty. */
  replacedRevisionId?: string
  /**
   * The result can be used though it isn't in the article: an earlier text was brought back, or the task was stopped or
   * has failed after it was written.
   */
  withdrawn?: true
  createdAt: number
}
