import { Failure, statusOf } from '#common/failure.ts'
import type { SendOutcome } from '#common/send-once.ts'

/** Whether a failed read says nothing about what was to be read: the next one may succeed. */
export function isPassing(error: unknown): boolean {
  const status = statusOf(error)
  return status >= 500 || status === 408 || status === 429
}

/** What an order has answered. Fails with the sentence for the user, `otherwise` where the cloud has none. */
export function answerOf<Answer>(outcome: SendOutcome<Answer>, otherwise: string): Answer {
  if (outcome.state === 'done') return outcome.value
  if (outcome.state === 'changed') throw new Failure(otherwise, { code: 'AUTH_SESSION_CHANGED' })
  throw new Error(outcome.error.message || otherwise)
}
