import type { CloudError } from '#common/cloud/exchange.ts'
import { statusOf } from '#common/failure.ts'
import { CustomerRequestError } from './request.ts'

/** Which failures leave a write's outcome open. Each writer names its rule. */
export type OutcomeRule = 'standard' | 'with time-out' | 'cloud-only' | 'upload' | 'with conflict'

const uploadRefusals = [400, 403, 404, 409, 413, 422]

const isOpen = (status: number) => status === 0 || status >= 500

const unclear: Record<OutcomeRule, (status: number, answered: boolean) => boolean> = {
  standard: (status, answered) => !answered || isOpen(status),
  'with time-out': (status, answered) => !answered || isOpen(status) || status === 408,
  'cloud-only': (status, answered) => answered && isOpen(status),
  upload: (status, answered) => !answered || !uploadRefusals.includes(status),
  'with conflict': (status, answered) => !answered || isOpen(status) || status === 409,
}

/** `error` as it was thrown: only the cloud's own refusals are `CustomerRequestError`s. */
export function isUnclear(rule: OutcomeRule, error: unknown): boolean {
  const answered = error instanceof CustomerRequestError
  return unclear[rule](answered ? error.status : 0, answered)
}

/** The cloud has a newer version, or none any more: whoever is told so wants to see that. */
export const isOutdated = (failure: unknown): boolean => [404, 409].includes(statusOf(failure))

/**
 * For `retry` of a read whose failure takes much from the screen, or that nothing else repeats: what found no answer is
 * asked for once more. After a pause the first requests often meet connections that have ended meanwhile.
 */
export const onceMore = (failures: number, error: Error): boolean => failures === 0 && isUnclear('standard', error)

/** Nobody was let in, or nobody was heard: that says nothing about what the same request did the first time. */
const notHeard = [401, 429]

export const settlesBy =
  (rule: OutcomeRule) =>
  ({ status }: Pick<CloudError, 'status'>, resent: boolean, cause: unknown) =>
    isUnclear(rule, cause) || (resent && notHeard.includes(status)) ? 'unclear' : 'refused'
