import { cloudNow } from '#common/cloud/time.ts'
import { hasEnded } from '#common/creation/jobs.ts'
import type { RemixCandidate, RemixJob, RemixShot, RemixVideo } from '#common/creation/remix.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { isExpired, type RemixAsset, type RemixDraft } from './draft.ts'

/** The provider may have accepted the job or not: it is only looked up again, never ordered anew. */
export const UNKNOWN_OUTCOME = 'PROVIDER_SUBMISSION_UNKNOWN'

const remixErrors: Record<string, string> = {
  [UNKNOWN_OUTCOME]: '生成结果尚未确认，请查询原任务',
  ENGINE_UNAVAILABLE: '生成服务暂时不可用，请稍后重试',
  INVALID_MEDIA: '素材无法处理，请检查文件',
  INPUT_EXPIRED: '输入素材已过期，请重新添加',
  WORKER_INTERRUPTED: '任务处理已中断，请检查原任务',
  GENERATION_FAILED: '混剪未完成，请检查素材后重试',
}

/** The text for a job's error code. Some errors are sentences already. */
export const remixErrorMessages = (error: string | null | undefined): string =>
  error ? (remixErrors[error] ?? error) : ''

export const remixFailureText = (error: unknown): string => cleanBridgeError(error, '操作未完成，请查询原任务')

/** Whether a video is still being made. As with jobs, that includes states that this version doesn't know. */
export const isInTheMaking = ({ status }: RemixCandidate) => status !== 'ready' && status !== 'failed'

/** A finished remix runs again while another version of one of its videos is made. */
export const isJobRunning = (job: RemixJob | null): boolean =>
  job !== null && (!hasEnded(job) || job.candidates.some(isInTheMaking))

/** The video that is shown: the one that was picked, or the first that can be played. */
export const shownCandidate = (job: RemixJob | null, { selected }: Pick<RemixDraft, 'selected'>) =>
  job?.candidates.find(({ id }) => id === selected) ??
  job?.candidates.find(({ status }) => status === 'ready') ??
  job?.candidates[0]

/** The video file of a candidate, as long as it can be used. */
export const usableVideo = (candidate: RemixCandidate | undefined, now = cloudNow()): RemixVideo | undefined =>
  candidate?.status === 'ready' && candidate.asset && !isExpired(candidate.asset, now) ? candidate.asset : undefined

/** How much shorter than its shot a video may be (s). */
const TOLERANCE = 0.02

/** The assets that shots can show. The speaker's video, `talkingId`, has to be in sync with the sound. */
export type ShotScene = {
  assets: readonly RemixAsset[]
  talkingId?: string
  mapping: readonly { start: number; end: number; source_start: number }[]
}

export function shotSceneOf(
  { submitted, submittedAssets, mode, oral, materials }: RemixDraft,
  job: RemixJob,
): ShotScene {
  const isOral = (job.mode ?? submitted?.mode) === 'oral'
  return {
    assets: submittedAssets ?? [...(mode === 'oral' && oral ? [oral] : []), ...materials],
    talkingId: isOral ? (submitted?.source_id ?? undefined) : undefined,
    mapping: job.sound_mapping ?? [],
  }
}

const round = (seconds: number) => Math.round(seconds * 1000) / 1000
export const lengthOf = ({ start, end }: Pick<RemixShot, 'start' | 'end'>) => round(end - start)

/** Pictures have no duration, and are never too short. */
export const isTooShort = ({ duration }: RemixAsset, shot: RemixShot) =>
  Boolean(duration) && Number(duration) < lengthOf(shot) - TOLERANCE

/** Where an asset starts within a shot. The speaker's video has to be in sync with the sound. */
function mappedStart(shot: RemixShot, assetId: string, { talkingId, mapping }: ShotScene): number {
  if (assetId !== talkingId) return 0
  const span = mapping.find(({ start, end }) => start <= shot.start + 0.001 && end >= shot.end - 0.001)
  return round((span?.source_start ?? 0) + shot.start - (span?.start ?? 0))
}

export const startingAt = (shot: RemixShot, source_start: number): RemixShot => ({
  ...shot,
  source_start,
  source_end: round(source_start + lengthOf(shot)),
})

export const showing = (shot: RemixShot, asset_id: string, scene: ShotScene): RemixShot =>
  startingAt({ ...shot, asset_id }, mappedStart(shot, asset_id, scene))

/** How late a shot can start in its asset; undefined where it can't be moved. */
export function latestStart(shot: RemixShot, { assets, talkingId }: ShotScene): number | undefined {
  const asset = assets.find(({ id }) => id === shot.asset_id)
  if (!asset?.duration || asset.id === talkingId) return undefined
  return Math.max(0, round(asset.duration - lengthOf(shot)))
}

export function isOutOfRange(shot: RemixShot, { assets }: ShotScene, now = cloudNow()): boolean {
  const asset = assets.find(({ id }) => id === shot.asset_id)
  if (!asset || isExpired(asset, now)) return true
  const { source_start, source_end } = shot
  if (!Number.isFinite(source_start) || source_start < 0) return true
  return Boolean(asset.duration) && source_end > Number(asset.duration) + TOLERANCE
}
