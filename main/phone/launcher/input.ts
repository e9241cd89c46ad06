import { codePointLength, hasExactly, isAmong, isKey, matches } from '#common/checks.ts'
import { type Persona, personas } from '#common/phone/calls.ts'
import { sha256 } from '../../sha256.ts'
import { Refusal } from '../contract.ts'

const LONGEST_TEXT = 16_000

export type Launch = { key: string; persona: Persona; text: string; sessionId?: string }

export const isPersona = isAmong(personas)
export const isSessionId = matches(/^[A-Za-z0-9_-]{1,128}$/)

// The length is checked first, because counting code points is slow for millions of them.
const isText = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= 2 * LONGEST_TEXT && codePointLength(value) <= LONGEST_TEXT

export function validateLaunch(input: unknown): Launch {
  const isWhole =
    (hasExactly(input, ['key', 'persona', 'text']) ||
      (hasExactly(input, ['key', 'persona', 'text', 'sessionId']) && isSessionId(input.sessionId))) &&
    isKey(input.key) &&
    isPersona(input.persona) &&
    isText(input.text)
  if (!isWhole) throw new Refusal(422, '帮手请求无效')
  return input as Launch
}

/**
 * Detects a different request under the same idempotency key. Stored and compared across updates, so its form never
 * changes.
 */
export const fingerprintOf = ({ persona, text, sessionId }: Omit<Launch, 'key'>): string =>
  sha256(JSON.stringify({ persona, text, sessionId }))
