import type { ArticleBlock } from '../articles/blocks.ts'
import type { ExpressionSpec } from '../articles/method/expression-policy.ts'
import type { Presentation } from '../articles/method/records.ts'
import type { GrowthConstraints, StageRow } from '../articles/tasks.ts'
import { hasOnly, isRecord } from '../checks.ts'
import { isRequestUuid } from './channel.ts'

/** What the article engine and the agent host say to each other. */

type ArticleText = { title: string; blocks: ArticleBlock[] }

/** What the answer of a stage must be. */
export type GrowthResultSpec = {
  phase: string
  /** "title" where only the title may change, "detect" for a check. */
  workflow: string
  constraints: GrowthConstraints
  method: { name: string; hash: string; section: string } | null
  /** The answer holds the five quality checks, too. */
  qualityRequired: boolean
  presentation: Partial<Presentation>
  /** What a check works on. */
  expression?: ExpressionSpec
  /** What a rewrite may change nothing of but the words. */
  expressionSource?: ArticleText
  /** Pages that earlier stages have read. */
  sourceUrls: string[]
  /** The text that is only laid out anew. */
  previous?: ArticleText
}

/** One stage of an article task. Only `instruction` becomes part of the conversation. */
export type GrowthHostAsk = {
  operation: 'ask'
  key: string
  sessionId: string
  instruction: string
  context: string
  allowSearch: boolean
  /** The page that this stage works from, or empty. */
  referenceUrl: string
  resultSpec?: GrowthResultSpec
}
export type GrowthHostRequest = GrowthHostAsk | { operation: 'request' | 'cancel'; key: string }

/** How a request stands. A repeated one is answered with it, too. */
export type GrowthHostReceipt = {
  status: 'pending' | 'succeeded' | 'failed' | 'unknown' | 'cancelled' | 'not_found'
  message?: string
  answer?: string
  stages?: (StageRow & { id: string })[]
  /** The article as far as it is written, of a stage that writes one. */
  preview?: ArticleText | null
}

/** The code of a failure that leaves nothing in doubt: there was no host that could have taken the request. */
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

/** What the article engine may ask of the agent host: held on both sides of the channel. */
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
