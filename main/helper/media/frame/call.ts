import { accountScope, type SessionScope, type SnapshotSource } from '#common/account.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { CloudPath } from '#common/cloud/contract.ts'
import { type CloudError, isCloudError } from '#common/cloud/exchange.ts'
import { statusOf } from '#common/failure.ts'
import { type SettleTable, settlementBy } from '#common/send-once.ts'
import { accountCaller, asItCame, checkedBy, type Taking } from '../../../cloud/account-caller.ts'
import type { CloudClient } from '../../../cloud/index.ts'
import { type PublicError, ToolFailure } from './failure.ts'

/** Whose agent asks. */
export type MediaContext = {
  /** The user that the agent host belongs to. */
  owner: string
  /** The account's home of the agent host: plans and flows are kept in it. */
  home: string
  workspace: string
  /** The conversation. */
  sessionId: string
  /** Aborted when the tool call is cancelled or the agent host has gone. */
  signal: AbortSignal
}

export type CallSentences = {
  /** For a call whose caller has gone. */
  cancelled: string
  /** What the model reads in place of the cloud's own refusal. */
  refused(error: CloudError): PublicError
}

export type CallOptions = { snapshot: SnapshotSource; request: CloudClient['request'] }

/** What became of a submission: the cloud's answer, its refusal, or nobody knows. A request that broke off has no `error`. */
export type Admission =
  { state: 'answered'; answer: unknown } | { state: 'rejected' | 'unknown'; error: PublicError | null }

/** One call of a tool, bound to the account that was signed in when it began. */
export type MediaCall = {
  context: MediaContext
  expected: SessionScope
  /** Fails once somebody else is signed in or the caller has gone. */
  check(): void
  /** Waits for `work`, with a check before and after it. */
  during<T>(work: () => Promise<T> | T): Promise<T>
  /**
   * The cloud's answer as it came: the tools look at each member by themselves, and make do with what there is. Refusals
   * are failures with the service's sentence and their status.
   */
  request: Taking<Promise<unknown>>
  /**
   * Sends what is paid for, once, under its key. Nothing is checked on the way and nothing thrown,
   * so that the outcome can be saved before a cancel or a change of account ends the call.
   */
  submit(path: CloudPath<'POST'>, body: unknown, idempotencyKey: string): Promise<Admission>
}

/** Unlike elsewhere, the agent's orders take a 408 as a refusal. */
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
      asItCame,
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

/** A read by key; nothing where the cloud has never seen it: whether the request ever arrived stays open. */
export async function readByKey(call: MediaCall, path: CloudPath<'GET'>): Promise<PlainRecord | null> {
  try {
    const answer = await call.request('GET', path)
    return isRecord(answer) ? answer : {}
  } catch (error) {
    if (statusOf(error) === 404) return null
    throw error
  }
}
