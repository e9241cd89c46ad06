import { hasOnly, isRecord, matches } from '../checks.ts'

const isKey = matches(/^[0-9a-f-]{36}$/)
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
  if (!isRecord(input) || !isKey(input.key)) return false
  if (input.operation === 'request' || input.operation === 'cancel') return hasOnly(input, ['operation', 'key'])
  return (
    input.operation === 'ask' &&
    hasOnly(input, askFields) &&
    isKey(input.sessionId) &&
    isText(input.instruction, 30_000) &&
    isText(input.context, 2_200_000) &&
    typeof input.allowSearch === 'boolean' &&
    typeof input.referenceUrl === 'string'
  )
}
