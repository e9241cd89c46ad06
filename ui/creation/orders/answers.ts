import { statusOf } from '#common/failure.ts'

export { failedAnswer } from '#common/cloud/exchange.ts'
export { statusOf }

/** Whether a failure says that the cloud doesn't have this (any more). */
export const isGone = (error: unknown) => statusOf(error) === 404 || statusOf(error) === 410
