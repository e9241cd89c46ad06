import { isId, isRecord } from '#common/checks.ts'

/** A mentor session with a prepared question, passed from another screen to the mentor's through session storage. */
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

/** Called by a screen right before it opens the mentor. */
export const leaveHandOff = (owner: string, handOff: MentorHandOff): void =>
  sessionStorage.setItem(keyOf(owner), JSON.stringify(handOff))

export function forgetHandOff(owner: string): void {
  try {
    sessionStorage.removeItem(keyOf(owner))
  } catch {
    // Harmless: the same question would be prepared once more.
  }
}
