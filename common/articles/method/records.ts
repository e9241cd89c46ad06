import type { ArticleDraft, GrowthTitle, GrowthTopic } from '../tasks.ts'
import type { ExpressionPolicy } from './expression-policy.ts'

/** What the stages of an article task ask of the writing model, and what it answers. */

/** Each stage is a session of the agent. */
export type StageName = 'plan' | 'compose' | 'review' | 'layout' | 'detect_input' | 'audit_expression'

/** What a stage's answer holds beyond the text. */
export type Presentation = {
  /** How many pictures the user asked for, or null. */
  imageCount: number | null
  /** The article takes its look from a design of its own. */
  smartTheme: boolean
  /** Pictures are planned with the text, and made behind it. */
  mediaPlan: boolean
}

/** The writing method as it was when the task was admitted: all its stages, retries and repairs follow this copy. */
export type GrowthMethodSnapshot = {
  name: 'wechat-content-workflow'
  version: 4
  presentation: Presentation
  /** Stands first in the instruction of every stage. */
  core: string
  sections: Partial<Record<StageName, { name: string; text: string }>>
  /** Only of tasks that check the expression: what they score with. */
  expression?: ExpressionPolicy
  /** SHA-256 of the rest. */
  hash: string
}

export type TopicResult = { topics: GrowthTopic[] }
export type TitleResult = { titles: GrowthTitle[] }
/** The description of a picture, and what it shows in a few words. */
export type PictureResult = { prompt: string; alt: string }
export type ModelResult = ArticleDraft | TopicResult | TitleResult | PictureResult

/** The outline that a thorough task makes before it writes. */
export type PlanResult = { outline: unknown[]; facts?: unknown; sources?: unknown }
