import type { ArticleBlock } from '../articles/blocks.ts'
import type { ExpressionSpec } from '../articles/method/expression-policy.ts'
import type { Presentation } from '../articles/method/records.ts'
import type { GrowthConstraints, StageRow } from '../articles/tasks.ts'
import { hasOnly, isRecord } from '../checks.ts'
import { isRequestUuid } from './channel.ts'

/** The requests from the article engine to the agent host, and their answers. */

type ArticleText = { title: string; blocks: ArticleBlock[] }

/** The required form of a stage's answer. */
export type GrowthResultSpec = {
  phase: string
  /** "title" if only the title may change, "detect" for an expression check. */
  workflow: string
  constraints: GrowthConstraints
  method: { name: string; hash: string; section: string } | null
  /** The answer must include the five quality checks. */
  qualityRequired: boolean
  presentation: Partial<Presentation>
  /** What an expression check reads. */
  expression?: ExpressionSpec
  /** The original of a rewrite, in which only the wording may change. */
  expressionSource?: ArticleText
  /** URLs of the sources that earlier stages have named. */
  sourceUrls: string[]
  /** The article as the task found it. */
  article: ArticleText
  /** The article whose layout alone is to change. */
  previous?: ArticleText
  /** The URLs in the user's own request. */
  requestUrls: string[]
}

/** One stage of an article task. Only `instruction` becomes part of the conversation. */
export type GrowthHostAsk = {
  operation: 'ask'
  key: string
  sessionId: string
  instruction: string
  context: string
  allowSearch: boolean
  /** The URL of the page that this stage works from, or empty. */
  referenceUrl: string
  resultSpec?: GrowthResultSpec
}
export type GrowthHostRequest = GrowthHostAsk | { operation: 'request' | 'cancel'; key: string }

/** The state of a request. Repeating a request returns it, too. */
export type GrowthHostReceipt = {
  status: 'pending' | 'succeeded' | 'failed' | 'unknown' | 'cancelled' | 'not_found'
  message?: string
  answer?: string
  /** The URLs that the searches of a finished stage have found, and those of the pages that it has read. */
  pages?: string[]
  stages?: (StageRow & { id: string })[]
  /** The partial article while a stage is writing one. */
  preview?: ArticleText | null
}

/** Error code for a request that certainly wasn't sent: the host wasn't running. */
export const hostNotStarted = 'HOST_NOT_STARTED'

const isText = (value: unknown, most: number) => typeof value === 'string' && value.length <= most

const askFields = [
  'operation',
  'key',
  'sessionId',
  'instruction',
  'context',
  'allowSearch',
  'referenceUrl',
  'resultSpec',
]

/** Validates a request to the agent host. Both sides of the channel run this check. */
export function validHostInput(input: unknown): input is GrowthHostRequest {
  if (!isRecord(input) || !isRequestUuid(input.key)) return false
  if (input.operation === 'request' || input.operation === 'cancel') return hasOnly(input, ['operation', 'key'])
  return (
    input.operation === 'ask' &&
    hasOnly(input, askFields) &&
    isRequestUuid(input.sessionId) &&
    isText(input.instruction, 30_000) &&
    isText(input.context, 2_200_000) &&
    typeof input.allowSearch === 'boolean' &&
    typeof input.referenceUrl === 'string'
  )
}
