import type { SessionScope } from '#common/account.ts'
import {
  type CallerOf,
  type CloudRequests,
  type PathAt,
  type RequestAt,
  readAnswer,
  type SentWith,
} from '#common/cloud/contract.ts'
import { type CloudError, type CloudRequest, isCloudError } from '#common/cloud/exchange.ts'
import type { CloudMethod } from '#common/cloud/request-rows.ts'
import { Failure } from '#common/failure.ts'
import type { CloudClient } from './index.ts'

/** The signature of a request, typed by its row in the allow-list. */
export type CloudCall<Result> = <Method extends CloudMethod, Path extends string>(
  method: Method,
  path: PathAt<CloudRequests, Method, Path>,
  ...sent: SentWith<RequestAt<CloudRequests, Method, Path>>
) => Result

/** A request, type-checked against its row, for callers that send or examine it themselves. */
export const requestOf: CloudCall<CloudRequest> = (method, path, ...[body, idempotencyKey]) => ({
  method,
  path,
  ...(body !== undefined && { body }),
  ...(idempotencyKey !== undefined && { idempotencyKey }),
})

/** The account of an operation. `check` throws the operation's own sentence once it must stop. */
export type AccountWork = SessionScope & { check(): void }

/** Waits for `work`, with a check before and after it. */
export const checkedBy =
  (check: () => void) =>
  async <T>(work: () => Promise<T> | T): Promise<T> => {
    check()
    const value = await work()
    check()
    return value
  }

/** Converts a refusal of the cloud into a failure; `otherwise` is the sentence for one without its own. */
export const refusal =
  (otherwise = '') =>
  ({ message, code, status }: CloudError) =>
    new Failure(message || otherwise, { code, status })

/** Skips the validation of an answer, for callers that check each member themselves. */
export const unvalidated: typeof readAnswer = (_, __, answer) => answer

/**
 * A cloud caller bound to one operation, whose account is checked before and after each call. `refused` converts a
 * refusal into the operation's failure; `read` validates the answer.
 */
export function accountCaller(
  request: CloudClient['request'],
  { ownerId, generation, check }: AccountWork,
  refused: (error: CloudError) => Failure = refusal(),
  read: typeof readAnswer = readAnswer,
): CallerOf<CloudRequests> {
  const during = checkedBy(check)
  const call: CloudCall<Promise<unknown>> = async (method, path, ...sent) => {
    const answer = await during(() => request(requestOf(method, path, ...sent), { ownerId, generation }))
    if (isCloudError(answer)) throw refused(answer.cloudError)
    return read(method, path, answer)
  }
  return call as CallerOf<CloudRequests>
}
