import { accountScope, type SessionScope, type SnapshotSource } from '#common/account.ts'
import { validateRequest } from '#common/cloud/allow-list/index.ts'
import type { CallerOf, CloudBody, CloudRequests } from '#common/cloud/contract.ts'
import { Failure, messageOf } from '#common/failure.ts'
import { accountCaller, asItCame, checkedBy, refusal } from '../cloud/account-caller.ts'
import type { CloudClient } from '../cloud/index.ts'

/** For whom an action runs. The poster page gives nothing: it is the signed-in user's own. */
export type PosterContext = {
  /** The user that the caller works for. */
  owner?: string
  /** The conversation, or the article's task, that asks. */
  sessionId?: string
  /** Ends the action when its caller has gone. */
  signal?: AbortSignal
}

/** One action under way: it belongs to the account that was signed in when it started. */
export type Scope = {
  account: SessionScope
  context: PosterContext
  /** Fails once another account is signed in or the caller has gone. */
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
    // Without a status: whoever waits for an order must not take this for a refusal.
    if (!holds() || context.signal?.aborted)
      throw new Failure('登录账号或当前对话已变化，请查询原任务', { code: 'AUTH_SESSION_CHANGED' })
  }

  return {
    account,
    context,
    check,
    during: checkedBy(check),
    call: accountCaller(request, { ...account, check }, refusal(), asItCame),
  }
}

/** Fails, as a refusal, for an order that the cloud client would never send: nothing is left in doubt by it. */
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
