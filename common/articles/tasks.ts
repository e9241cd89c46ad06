import type { ArticleBlock } from './blocks.ts'
import type { ArticleDesign } from './design.ts'

/** The records of everything that a model makes for an article, from the request to the result. */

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
  /** The longest body, in visible characters. */
  maxVisibleChars?: number
  /** The top-level blocks that may change, each "block-" and its place, with the scope `block_ids`. */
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

/** What is wanted, as the page sends it. */
export type GrowthTaskRequest = {
  workflow: GrowthWorkflow
  inputMode: GrowthInputMode
  instruction: string
  coverFeedback?: string
  referenceText?: string
  referenceUrl?: string
  constraints?: Partial<GrowthConstraints>
}

/** What is wanted, checked, with everything that the instruction's own words say of the constraints. */
export type GrowthTaskInput = {
  workflow: GrowthWorkflow
  inputMode: GrowthInputMode
  accountId: string | null
  sessionId: string | null
  articleId: string | null
  /** The revision that the task starts from. */
  baseRevisionId: string | null
  instruction: string
  coverFeedback?: string
  referenceText: string
  referenceUrl: string
  constraints: GrowthConstraints
}

/** The article as a task found it. Its pictures are references that lead nowhere. */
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

/** Everything that a task knows of its surroundings, read once: all its stages see the same facts. */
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
  /** The SHA-256 of what stands above. */
  id: string
  capturedAt: number
}

export type ArticleSource = { title: string; url: string }

/** Where a picture goes, and what it shows. */
export type MediaPlanEntry = {
  /** The place of the top-level block that it follows. */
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
  /** Up to three other titles. */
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
  /** Characters of the text that no stronger or earlier issue accounts for. */
  covered: number
}

/** How mechanical a text reads: four dimensions of 0 to 25 each, and their sum. */
export type ExpressionReport = {
  score: number
  dimensions: { name: string; score: number; evidence: string }[]
  summary: string
  issues: ExpressionIssue[]
  ruleVersion: string
}

export type Fidelity = { status: 'pass' | 'revise'; note: string }

/** What the expression checks before and after a rewrite say. */
export type ExpressionAudit = {
  beforeDetection: ExpressionReport
  afterDetection: ExpressionReport
  fidelity: Fidelity
}

/** An article as a stage answers it. */
export type ArticleDraft = {
  title: string
  blocks: ArticleBlock[]
  design?: ArticleDesign
  mediaPlan?: MediaPlanEntry[]
  sources: ArticleSource[]
}

/** A picture that was made. Only covers have all members: `ArticleCover`. */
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

/** What came out in the end. Which members are there follows from the workflow. */
export type GrowthResult = Partial<
  ArticleDraft &
    ExpressionReport &
    ExpressionAudit & {
      topics: GrowthTopic[]
      titles: GrowthTitle[]
      /** The description of a picture; `image` joins it once it is made. */
      prompt: string
      alt: string
      image: GrowthImage
      /** The text that a check was about. */
      evaluatedText: string
      evaluatedInput: string
      /** The check found nothing to change. */
      unchanged: boolean
    }
>

/** "unknown": whether the agent host has the request isn't known; "review": the result waits to be accepted. */
export type GrowthTaskStatus = 'prepared' | 'pending' | 'unknown' | 'succeeded' | 'failed' | 'cancelled' | 'review'

/** The step in which a page is read. */
export const readingLabel = '阅读资料'

/** One row of the progress. Rows of the same id, or else of the same label, are one. */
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

/** The article as far as it is written. */
export type TaskPreview = { title: string; blocks: ArticleBlock[]; design?: ArticleDesign | null; phase: string }

/** A task as every task operation answers it, and as `state` lists it. */
export type PublicTask = {
  key: string
  articleId: string
  workflow: GrowthWorkflow
  status: GrowthTaskStatus
  /** What the user is told of the last outcome; may be empty. */
  message: string
  /** The text under check, of the workflows `deai` and `detect`. */
  sourceText?: string
  /** Without the pictures' data: whoever wants that reads the article. */
  result: (Omit<GrowthResult, 'image'> & { image?: Omit<GrowthImage, 'src'> }) | null
  /** Pictures that are still missing. */
  mediaFailures: number
  stages: StageRow[]
  /** The labels of all text stages, in their order. */
  plannedStages: string[]
  /** Only while the task is active. */
  preview: TaskPreview | null
  /** The preview and the result belong to this revision. */
  baseRevisionId: string | null
  createdAt: number
}
