import { accountScope, type SessionScope, type SnapshotSource } from '#common/account.ts'
import { validateRequest } from '#common/cloud/allow-list/index.ts'
import type { CallerOf, CloudBody, CloudRequests } from '#common/cloud/contract.ts'
import { Failure, messageOf } from '#common/failure.ts'
import { accountCaller, checkedBy, refusal, unvalidated } from '../cloud/account-caller.ts'
import type { CloudClient } from '../cloud/index.ts'

/** The caller of an action. The poster page passes nothing and acts for the signed-in user. */
export type PosterContext = {
  /** The user that the caller works for. */
  owner?: string
  /** The conversation, or the article's task, that asks. */
  sessionId?: string
  /** Aborts the action when its caller has ended. */
  signal?: AbortSignal
}

/** One action, bound to the account that was signed in when it was requested. */
export type Scope = {
  account: SessionScope
  context: PosterContext
  holds(): boolean
  /** Fails once the account has changed or the caller has aborted. */
  check(): void
  /** Waits for `work`, with a check before and after it. */
  during<T>(work: () => Promise<T> | T): Promise<T>
  /** The cloud's answer as it came; its refusals are failures with their code and status. */
  call: CallerOf<CloudRequests>
}

export function openScope(
  { snapshot, request }: { snapshot: SnapshotSource; request: CloudClient['request'] },
  context: PosterContext,
): Scope {
  const { holds, ownerId, generation } = accountScope(snapshot, '登录账号已变化', { ownerId: context.owner })
  const account = { ownerId, generation }

  function check() {
    // No status: with one, callers would take this for a refusal of the order.
    if (!holds() || context.signal?.aborted)
      throw new Failure('登录账号或当前对话已变化，请查询原任务', { code: 'AUTH_SESSION_CHANGED' })
  }

  return {
    account,
    context,
    holds,
    check,
    during: checkedBy(check),
    call: accountCaller(request, { ...account, check }, refusal(), unvalidated),
  }
}

/**
 * Validates a request against the allow-list before its receipt is stored, so that an invalid one counts as refused and
 * not as unclear.
 */
export function checkSendable(
  path: '/v1/posters/plans' | '/v1/posters/jobs',
  body: unknown,
  key: string,
): asserts body is CloudBody<'POST', typeof path> {
  try {
    validateRequest({ method: 'POST', path, body, idempotencyKey: key })
  } catch (error) {
    throw new Failure(messageOf(error), { status: 422, cause: error })
  }
}
