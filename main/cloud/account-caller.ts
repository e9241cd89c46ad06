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

/** Takes a request as its row has it. */
export type Taking<Result> = <Method extends CloudMethod, Path extends string>(
  method: Method,
  path: PathAt<CloudRequests, Method, Path>,
  ...sent: SentWith<RequestAt<CloudRequests, Method, Path>>
) => Result

/** A request that the compiler holds against its row, for what sends or examines it in its own way. */
export const requestOf: Taking<CloudRequest> = (method, path, ...[body, idempotencyKey]) => ({
  method,
  path,
  ...(body !== undefined && { body }),
  ...(idempotencyKey !== undefined && { idempotencyKey }),
})

/** A piece of work and its account. `check` fails, with the work's own sentence, once it must not go on. */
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

/** Makes a refusal of the cloud a failure; `otherwise` is the sentence for one that brings none. */
export const refusal =
  (otherwise = '') =>
  ({ message, code, status }: CloudError) =>
    new Failure(message || otherwise, { code, status })

/** Leaves an answer as it came, for work that looks at each member by itself and makes do with what there is. */
export const asItCame: typeof readAnswer = (_, __, answer) => answer

/**
 * Calls the cloud for one piece of work, which is checked before and after each call. `refused` makes the work's own
 * failure of a refusal; `read` gives the answer its form.
 */
export function accountCaller(
  request: CloudClient['request'],
  { ownerId, generation, check }: AccountWork,
  refused: (error: CloudError) => Failure = refusal(),
  read: typeof readAnswer = readAnswer,
): CallerOf<CloudRequests> {
  const during = checkedBy(check)
  const call: Taking<Promise<unknown>> = async (method, path, ...sent) => {
    const answer = await during(() => request(requestOf(method, path, ...sent), { ownerId, generation }))
    if (isCloudError(answer)) throw refused(answer.cloudError)
    return read(method, path, answer)
  }
  return call as CallerOf<CloudRequests>
}
