import { isRecord } from '#common/checks.ts'
import type { GenerationJob, GenerationKind } from '#common/creation/jobs.ts'
import { Failure, statusOf } from '#common/failure.ts'
import { type SendOutcome, type SettleTable, settlementBy } from '#common/send-once.ts'

const refusedBy = (...statuses: number[]): SettleTable =>
  Object.fromEntries(statuses.map(status => [status, 'refused']))

const anyRefusal: SettleTable = { '4xx': 'refused' }

/** Which errors end a request for certain, by kind of request. After any other the request stays open. */
export const settling = {
  /** Voice, digital human, effects, cover and photo edit, as single steps or in a one-click video. */
  generation: anyRefusal,
  voicePreview: anyRefusal,
  /** Settled by no error: looked up by its key after any failure. */
  title: {},
  /** The script of a product or store video: the same. */
  director: {},
  creationVideo: refusedBy(400, 402, 403, 404, 409, 410, 422),
  creationPrompt: refusedBy(400, 402, 403, 404, 410, 422),
  /** 402 as well: an open request would lock the remix editor for a user who can't pay now. */
  remix: refusedBy(400, 402, 403, 404, 409, 410, 422),
  remixText: refusedBy(400, 402, 403, 410, 422),
  voiceCreation: refusedBy(400, 402, 404, 410, 422),
  /** Binding accounts and publishing to them. */
  social: refusedBy(400, 401, 402, 403, 404, 409, 410, 413, 415, 422, 429),
  /** Copies and their revisions. Their ledger reads this row itself, and counts a 401 as a refusal, too. */
  text: refusedBy(400, 401, 402, 403, 404, 410, 413, 422, 429),
  /** Without 429: an order that is sent again may have arrived the first time. */
  copyVariant: refusedBy(400, 402, 403, 404, 410, 422),
  /** Searches of the video platform. Their client reads this row itself, and counts a lost connection as a refusal. */
  discovery: refusedBy(400, 401, 402, 403, 409, 410, 413, 422, 429, 503),
  /** The figures of an account for a diagnosis. */
  capture: refusedBy(402, 422),
} as const satisfies Record<string, SettleTable>

export type RequestFamily = keyof typeof settling

/** Whether a failed call was refused for certain, or its outcome is unclear. */
export const settlementOf = (family: RequestFamily, error: unknown) => settlementBy(settling[family], error)

const accountCodes: readonly unknown[] = ['AUTH_SESSION_EXPIRED', 'AUTH_SESSION_CHANGED', 'AUTH_STATE_CHANGING']

/** Whether a call failed because of the account and not because of what was asked. */
export const isAccountChangeError = (error: unknown): boolean =>
  isRecord(error) && (error.status === 401 || accountCodes.includes(error.code))

/** Whether a failed job may have a result after all: its order stays open, and a retry finds the same job. */
export const isUnclearJobOutcome = (kind: GenerationKind, { error }: Pick<GenerationJob, 'error'>) =>
  error === 'PROVIDER_SUBMISSION_UNKNOWN' ||
  (error === 'IMAGE_DOWNLOAD_FAILED' && (kind === 'outfit' || kind === 'cover'))

const jobFailures = new Map([
  ['NO_TIMED_SPEECH', '未识别到可用于字幕的有效口播，请换用清晰口播视频，或关闭特效字幕后重新生成'],
  ['PROVIDER_SUBMISSION_UNKNOWN', '生成回执待核验，请勿重复提交'],
  ['CAPTION_TIMING_INVALID', '口播字幕的时间对齐未完成，请重新生成'],
  ['CAPTION_PLAN_INVALID', '字幕规划未通过校验，原成片已保留；可调整包装后重新生成'],
  ['IMAGE_DOWNLOAD_FAILED', '图片已生成，下载失败；再次点击将取回原结果'],
])

/** Why a step of a digital-human video has no result. */
export function jobFailureMessage({ kind, status, error = '', progress }: GenerationJob): string {
  if (status === 'cancelled') return '任务已取消'
  const unheard = kind === 'effects' && progress?.stage === 'recognizing'
  return jobFailures.get(error) ?? (unheard ? '口播识别处理失败，请重新生成' : '生成失败，请重试')
}

const PORTRAIT_AUTHORIZATION_REQUIRED = 'PORTRAIT_AUTHORIZATION_REQUIRED'

const videoFailures = new Map([
  [
    PORTRAIT_AUTHORIZATION_REQUIRED,
    '上传的数字人形象或参考素材可能涉及真人，请完成本人形象授权，或更换其他形象后再试。',
  ],
  ['INPUT_EXPIRED', '素材已过期，请重新上传后创作'],
  ['PROVIDER_REQUEST_REJECTED', '服务拒绝了生成请求，请检查模型权限、参数和余额，调整后重试'],
  ['PROVIDER_SUBMISSION_UNKNOWN', '原任务回执待确认，请查询原任务，避免重复生成'],
  ['IMAGE_DOWNLOAD_FAILED', '图片已生成，下载失败；再试一次即可取回，不会重复扣费'],
])

/** Why a video of the creation modes, or another work, has failed. */
export const generationFailureMessage = (code: string | null | undefined): string =>
  videoFailures.get(code ?? '') ?? '生成失败，可调整后重新生成'

export const isPortraitAuthorizationRequired = (code: unknown) => code === PORTRAIT_AUTHORIZATION_REQUIRED

/** Whether the cloud refuses to tell about a job: for a moment, or until the user does something, such as paying. */
export const isRefusal = (error: unknown): boolean =>
  [402, 403].includes(statusOf(error)) && !isAccountChangeError(error)

/**
 * Returns a function that is called with the outcome of every look at a job: its error, or undefined. It tells whether
 * the cloud has refused for a minute, so that waiting on is in vain.
 */
export function refusalWatch(): (error: unknown) => boolean {
  let since: number | undefined
  return error => {
    since = isRefusal(error) ? (since ?? Date.now()) : undefined
    return since !== undefined && Date.now() - since >= 60_000
  }
}

/** Whether an error is transient, so that a retry may succeed. */
export function isPassing(error: unknown): boolean {
  const status = statusOf(error)
  return status >= 500 || status === 408 || status === 429
}

/** The answer of a successful order. Otherwise fails with the cloud's message, or with `otherwise`. */
export function answerOf<Answer>(outcome: SendOutcome<Answer>, otherwise: string): Answer {
  if (outcome.state === 'done') return outcome.value
  if (outcome.state === 'changed') throw new Failure(otherwise, { code: 'AUTH_SESSION_CHANGED' })
  throw new Error(outcome.error.message || otherwise)
}
