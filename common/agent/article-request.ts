import { hasOnly, isRecord } from '../checks.ts'
import { isRequestUuid } from './channel.ts'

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
export function validHostInput(input: unknown): boolean {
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
