import { hasExactly, isFilledText, isId, isRecord, matches } from '../checks.ts'
import { isCompanionAction, isCompanionInput } from '../companion/state.ts'

const isRequestKey = matches(/^[A-Za-z0-9._:-]{8,80}$/)

const isQuestion = (text: unknown) => isFilledText(text, 32_768) && !text.includes('\0')

/** Each operation's own fields. */
const operations: Record<string, Record<string, (value: unknown) => boolean>> = {
  list: {},
  workspace: {},
  create: {},
  read: { id: isId },
  request: { key: isRequestKey },
  ask: { id: isId, text: isQuestion, key: isRequestKey },
  companion: { action: isCompanionAction, input: isCompanionInput },
}

/** What may be asked of the mentor: held in the main process before sending, and in the host before running. */
export function valid(input: unknown): boolean {
  if (!isRecord(input) || typeof input.operation !== 'string' || !Object.hasOwn(operations, input.operation))
    return false
  const fields = operations[input.operation] ?? {}
  return (
    hasExactly(input, ['operation', ...Object.keys(fields)]) &&
    Object.entries(fields).every(([name, check]) => check(input[name]))
  )
}

/** Sessions made by the mentor's screens, and those that the runtime makes itself. */
export const resourceSessionId = (value: unknown): value is string =>
  isId(value) || (typeof value === 'string' && /^session-[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/.test(value))
