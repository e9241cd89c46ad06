import { flag, listOf, number, optional, recordOf, shaped, text } from '#common/cloud/answers/shapes.ts'
import { isExpired, type RemixDraft, type SoundMode } from './draft.ts'

/** One picture of a remix; times in seconds. */
export type RemixShot = {
  start: number
  end: number
  asset_id: string
  /** Where it lies in its material. */
  source_start: number
  source_end: number
  /** What is said meanwhile. */
  text: string
  locked: boolean
}

export type RemixVideo = {
  id: string
  name: string
  width: number
  height: number
  duration: number
  created_at: number
  expires_at?: number
}

export type RemixCandidate = {
  id: string
  name: string
  status: 'pending' | 'ready' | 'failed'
  /** The job that makes it, where it isn't the remix itself. */
  job_id?: string
  error?: string
  asset?: RemixVideo
  plan?: { summary: string; shots: readonly RemixShot[] }
}

/** Which stretch of a remix comes from which place of the video that talks. */
export type SoundSpan = { start: number; end: number; source_start: number }

/** A remix, and also a look at materials or at what a video says. */
export type RemixJob = {
  id: string
  mode?: SoundMode
  status: 'queued' | 'running' | 'succeeded' | 'failed' | 'cancelled'
  error?: string
  progress?: { label?: string }
  text: string
  requested_count: number
  candidates: readonly RemixCandidate[]
  sound_mapping?: readonly SoundSpan[]
  materials?: readonly { asset_id: string; description: string }[]
}

const shotShape = recordOf({ start: number, end: number, asset_id: text, source_start: number, source_end: number })
const candidateShape = recordOf({
  id: text,
  status: text,
  asset: optional(recordOf({ id: text, duration: number })),
  plan: optional(recordOf({ shots: listOf(shotShape) })),
})
const jobShape = recordOf({
  id: text,
  status: text,
  text: optional(text),
  candidates: optional(listOf(candidateShape)),
  sound_mapping: optional(listOf(recordOf({ start: number, end: number, source_start: number }))),
  materials: optional(listOf(recordOf({ asset_id: text, description: optional(text) }))),
})

export function soundRemixJob(answer: unknown): RemixJob {
  const job = shaped<RemixJob>(jobShape)(answer)
  return { ...job, text: job.text ?? '', requested_count: job.requested_count ?? 0, candidates: job.candidates ?? [] }
}
export const soundCapability = shaped<{ available: boolean; reason?: string }>(recordOf({ available: flag }))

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
