import { hasExactly, isFilledText, isId, isRecord, matches } from '../checks.ts'
import { isCompanionAction, isCompanionInput } from '../companion/state.ts'

const isRequestKey = matches(/^[A-Za-z0-9._:-]{8,80}$/)

const isQuestion = (text: unknown) => isFilledText(text, 32_768) && !text.includes('\0')

/** The fields of each operation. */
const operations: Record<string, Record<string, (value: unknown) => boolean>> = {
  list: {},
  workspace: {},
  create: {},
  read: { id: isId },
  request: { key: isRequestKey },
  ask: { id: isId, text: isQuestion, key: isRequestKey },
  companion: { action: isCompanionAction, input: isCompanionInput },
}

/** Validates a request to the mentor: the main process before sending it, the agent host before running it. */
export function valid(input: unknown): boolean {
  if (!isRecord(input) || typeof input.operation !== 'string' || !Object.hasOwn(operations, input.operation))
    return false
  const fields = operations[input.operation] ?? {}
  return (
    hasExactly(input, ['operation', ...Object.keys(fields)]) &&
    Object.entries(fields).every(([name, check]) => check(input[name]))
  )
}

/** The session ids of the mentor's screens and of the agent runtime. */
export const resourceSessionId = (value: unknown): value is string =>
  isId(value) || (typeof value === 'string' && /^session-[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/.test(value))
