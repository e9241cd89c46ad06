/*
 * Fits the shared frame to the media service by giving its factories the sentences, accepted
 * stages and asset fields used here. Requests report refusals through `callSentences`, and cloud
 * answers pass through `jobView` and `assetView` before they are shown. `rules` has to stay above
 * both views, which use it as soon as the module loads.
 */
import { isNumberWithin } from '#common/checks.ts'
import type { CloudError } from '#common/cloud/exchange.ts'
import {
  assetViews,
  type CallSentences,
  inputRules,
  jobViews,
  type PublicError,
  ToolFailure,
  textOf,
} from './frame/index.ts'

/** The media service's validation of inputs and cloud answers, and its failures. */

export const rules = inputRules({ record: '生成参数无效', id: '素材、任务或方案编号无效' })

export const filledText = (value: unknown, most: number): string => textOf(value, most, '生成文字为空或超过长度限制')

/** The failure for an invalid answer of the cloud. */
export const invalidReceipt = (message: string) => new ToolFailure(message, 'INVALID_RECEIPT')

/** The error codes that the model gets; for any other refusal it only gets the status. */
const shownCodes: readonly unknown[] = [
  'AUTH_SESSION_CHANGED',
  'AUTH_SESSION_EXPIRED',
  'AUTH_UNAVAILABLE',
  'AUTH_INVALID_RESPONSE',
  'AUTH_REQUEST_FAILED',
  'AUTH_STATE_CHANGING',
  'PORTRAIT_PREP_REQUIRED',
]
/**
 * Looked up by the code that is shown, so a key can also be one built from a status.
 */
const sentences = new Map([
  ['HTTP_409', '生成方案已变化，请重新准备'],
  ['PORTRAIT_PREP_REQUIRED', '请先完成本地人像美化'],
])

function serviceError({ code, status }: CloudError): PublicError {
  // An unlisted code with status 409 becomes `HTTP_409` and gets the sentence above. Without a
  // whole-number status it becomes `MEDIA_ERROR`, which has no entry and falls back to the general
  // sentence.
  const shown = code && shownCodes.includes(code) ? code : Number.isInteger(status) ? `HTTP_${status}` : 'MEDIA_ERROR'
  const message = shown.startsWith('AUTH_') ? '登录状态已变化，请在当前账号重新操作' : sentences.get(shown)
  return { code: shown, message: message ?? '生成服务暂不可用，请稍后查询原任务' }
}

export const callSentences: CallSentences = {
  cancelled: '请求已取消；已提交任务请按原方案查询',
  refused: serviceError,
}

const stages: readonly unknown[] = [
  ...['queued', 'processing', 'preparing', 'recognizing', 'planning', 'generating', 'loading', 'mixing', 'encoding'],
  ...['grading', 'finishing', 'validating', 'saving', 'completed'],
]

export const jobView = jobViews({
  id: rules.id,
  // An unknown stage or a percentage outside the range is left out without failing the job's view.
  // A null percentage is kept.
  progress: ({ stage, percent }) => ({
    ...(stages.includes(stage) && { stage }),
    ...((percent === null || isNumberWithin(percent, 0, 100)) && { percent }),
  }),
  // Takes nothing from the job, so the cloud's own error text doesn't get through.
  error: () => ({ error: '生成任务失败，请查看产品任务或稍后重试' }),
})

export const assetView = assetViews(rules, [
  ...['kind', 'name', 'size', 'duration', 'width', 'height', 'has_audio', 'camera_mode', 'format', 'extension'],
  ...['created_at', 'expires_at'],
])
