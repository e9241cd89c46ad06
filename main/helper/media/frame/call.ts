import { accountScope, type SessionScope, type SnapshotSource } from '#common/account.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { CloudPath } from '#common/cloud/contract.ts'
import { type CloudError, isCloudError } from '#common/cloud/exchange.ts'
import { statusOf } from '#common/failure.ts'
import { type SettleTable, settlementBy } from '#common/send-once.ts'
import { accountCaller, type CloudCall, checkedBy, unvalidated } from '../../../cloud/account-caller.ts'
import type { CloudClient } from '../../../cloud/index.ts'
import { type PublicError, ToolFailure } from './failure.ts'

/** The account and the conversation that a call comes from. */
export type MediaContext = {
  /** The user that the agent host belongs to. */
  owner: string
  /** The account's home folder of the agent host, where plans and flows are stored. */
  home: string
  workspace: string
  /** The conversation. */
  sessionId: string
  /** Aborted when the tool call is cancelled or the agent host has gone. */
  signal: AbortSignal
}

export type CallSentences = {
  /** The failure of a cancelled call. */
  cancelled: string
  /** Rewords the cloud's refusals for the model. */
  refused(error: CloudError): PublicError
}

export type CallOptions = { snapshot: SnapshotSource; request: CloudClient['request'] }

/** The outcome of a submission: the cloud's answer, its refusal, or unknown. A broken connection has no `error`. */
export type Admission =
  { state: 'answered'; answer: unknown } | { state: 'rejected' | 'unknown'; error: PublicError | null }

/** One tool call, bound to the account that was signed in when it began. */
export type MediaCall = {
  context: MediaContext
  expected: SessionScope
  /** Fails once the account has changed or the call is cancelled. */
  check(): void
  /** Awaits `work`, with a check before and after it. */
  during<T>(work: () => Promise<T> | T): Promise<T>
  /**
   * The cloud's unvalidated answer: the tools check each member themselves, and tolerate missing ones. Refusals throw
   * the service's sentence with their status.
   */
  request: CloudCall<Promise<unknown>>
  /**
   * Sends a paid request once, under its idempotency key. Neither checks nor throws, so that the outcome can be saved
   * before a cancel or a change of account ends the call.
   */
  submit(path: CloudPath<'POST'>, body: unknown, idempotencyKey: string): Promise<Admission>
}

/** Here a 408 counts as a refusal, unlike elsewhere. */
const settling: SettleTable = { '4xx': 'refused', '5xx': 'unclear' }

export function openCall(
  { snapshot, request }: CallOptions,
  context: MediaContext,
  { cancelled, refused }: CallSentences,
): MediaCall {
  const changed = () => new ToolFailure('登录账号已变化', 'AUTH_SESSION_CHANGED', 401)
  const account = (() => {
    try {
      return accountScope(snapshot, '登录账号已变化', { ownerId: context.owner })
    } catch {
      throw changed()
    }
  })()
  const expected = { ownerId: account.ownerId, generation: account.generation }

  function check() {
    if (!account.holds()) throw changed()
    if (context.signal.aborted) throw new ToolFailure(cancelled, 'CANCELLED')
  }

  return {
    context,
    expected,
    check,
    during: checkedBy(check),

    request: accountCaller(
      request,
      { ...expected, check },
      error => {
        const { message, code } = refused(error)
        return new ToolFailure(message, code, error.status)
      },
      unvalidated,
    ),

    async submit(path, body, idempotencyKey) {
      try {
        const answer = await request({ method: 'POST', path, body, idempotencyKey }, expected)
        if (!isCloudError(answer)) return { state: 'answered', answer }
        const { cloudError } = answer
        const state = settlementBy(settling, cloudError) === 'refused' ? 'rejected' : 'unknown'
        return { state, error: refused(cloudError) }
      } catch {
        return { state: 'unknown', error: null }
      }
    },
  }
}

/**
 * Looks a request up by its idempotency key. Null where the cloud doesn't know it, which leaves open whether it has
 * arrived.
 */
export async function readByKey(call: MediaCall, path: CloudPath<'GET'>): Promise<PlainRecord | null> {
  try {
    const answer = await call.request('GET', path)
    return isRecord(answer) ? answer : {}
  } catch (error) {
    if (statusOf(error) === 404) return null
    throw error
  }
}
