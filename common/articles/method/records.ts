import type { ArticleDraft, GrowthTitle, GrowthTopic } from '../tasks.ts'
import type { ExpressionPolicy } from './expression-policy.ts'

/** The inputs and the answers of an article task's stages. */

/** Each stage runs in an agent session of its own. */
export type StageName = 'plan' | 'compose' | 'review' | 'layout' | 'detect_input' | 'audit_expression'

/** What a stage's answer must contain besides the text. */
export type Presentation = {
  /** The number of pictures that the user asked for, or null. */
  imageCount: number | null
  /** The model also designs the article's colours and layout. */
  smartTheme: boolean
  /** The model also plans pictures, which are made after the text. */
  mediaPlan: boolean
}

/** A snapshot of the writing method, taken when the task starts. All its stages, retries and repairs use this copy. */
export type GrowthMethodSnapshot = {
  name: 'wechat-content-workflow'
  version: 4
  presentation: Presentation
  /** The beginning of every stage's instruction. */
  core: string
  sections: Partial<Record<StageName, { name: string; text: string }>>
  /** Only for tasks with an expression check: the policy that it scores by. */
  expression?: ExpressionPolicy
  /** SHA-256 of the other members. */
  hash: string
}

export type TopicResult = { topics: GrowthTopic[] }
export type TitleResult = { titles: GrowthTitle[] }
/** The prompt for an image model, and the alternative text. */
export type PictureResult = { prompt: string; alt: string }
export type ModelResult = ArticleDraft | TopicResult | TitleResult | PictureResult

/** The outline that a thorough task writes first. */
export type PlanResult = { outline: unknown[]; facts?: unknown; sources?: unknown }
