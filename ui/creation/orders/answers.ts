import { isRecord } from '#common/checks.ts'
import { cloudError } from '#common/cloud/exchange.ts'
import { codeOf, messageOf } from '#common/failure.ts'

export const statusOf = (error: unknown) => (isRecord(error) && typeof error.status === 'number' ? error.status : 0)

/** Whether a failure says that the cloud doesn't have this (any more). */
export const isGone = (error: unknown) => statusOf(error) === 404 || statusOf(error) === 410

/** A failed call as `createSendOnce` judges it. */
export const failedAnswer = (error: unknown) => cloudError(statusOf(error), messageOf(error), codeOf(error))
