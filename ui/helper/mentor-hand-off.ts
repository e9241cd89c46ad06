import { isId, isRecord } from '#common/checks.ts'

/** A mentor session and a prepared question that another screen chose just before it opened the mentor. */
type MentorHandOff = { sessionId: string; prompt: string }

const keyOf = (owner: string) => `morvia-mentor-open:${owner}`

export function readHandOff(owner: string): MentorHandOff | null {
  try {
    const stored: unknown = JSON.parse(sessionStorage.getItem(keyOf(owner)) ?? 'null')
    if (!isRecord(stored)) return null
    const { sessionId, prompt } = stored
    const isValid = isId(sessionId) && typeof prompt === 'string' && prompt.length <= 16_000
    return isValid ? { sessionId, prompt } : null
  } catch {
    return null
  }
}

/** For a screen that opens the mentor next. */
export const leaveHandOff = (owner: string, handOff: MentorHandOff): void =>
  sessionStorage.setItem(keyOf(owner), JSON.stringify(handOff))

export function forgetHandOff(owner: string): void {
  try {
    sessionStorage.removeItem(keyOf(owner))
  } catch {
    // The same question would open once more, which loses nothing.
  }
}
