import type { RemixCandidate, RemixJob, RemixVideo } from '#common/creation/remix.ts'
import { isExpired, type RemixDraft } from './draft.ts'

/** Nobody knows whether it is being made after all: it is only asked about again, never ordered anew. */
export const UNKNOWN_OUTCOME = 'PROVIDER_SUBMISSION_UNKNOWN'

const remixErrors: Record<string, string> = {
  [UNKNOWN_OUTCOME]: '生成结果尚未确认，请查询原任务',
  ENGINE_UNAVAILABLE: '生成服务暂时不可用，请稍后重试',
  INVALID_MEDIA: '素材无法处理，请检查文件',
  INPUT_EXPIRED: '输入素材已过期，请重新添加',
  WORKER_INTERRUPTED: '任务处理已中断，请检查原任务',
  GENERATION_FAILED: '混剪未完成，请检查素材后重试',
}

/** The sentence for a job's error. Some come as a sentence already. */
export const remixErrorMessages = (error: string | null | undefined): string =>
  error ? (remixErrors[error] ?? error) : ''

export const remixFailureText = (error: unknown): string =>
  error instanceof Error && error.message ? error.message : '操作未完成，请查询原任务'

export const isUnderWay = ({ status }: Pick<RemixJob, 'status'>) => status === 'queued' || status === 'running'

/** A finished remix runs again while another version of one of its videos is made. */
export const isJobRunning = (job: RemixJob | null): boolean =>
  job !== null && (isUnderWay(job) || job.candidates.some(({ status }) => status === 'pending'))

/** The video that is shown: the one that was picked, or the first that can be played. */
export const shownCandidate = (job: RemixJob | null, { selected }: Pick<RemixDraft, 'selected'>) =>
  job?.candidates.find(({ id }) => id === selected) ??
  job?.candidates.find(({ status }) => status === 'ready') ??
  job?.candidates[0]

/** The film of a candidate, as long as it can be used. */
export const usableVideo = (candidate: RemixCandidate | undefined, now = Date.now()): RemixVideo | undefined =>
  candidate?.status === 'ready' && candidate.asset && !isExpired(candidate.asset, now) ? candidate.asset : undefined
