import type { RemixJob, RemixShot } from '#common/creation/remix.ts'
import { isExpired, type RemixAsset, type RemixDraft } from './draft.ts'

/** How far a film may be shorter than what is shown of it. */
const TOLERANCE = 0.02

/** What the shots of a remix are chosen among, and which of it moves its lips. */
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

/** Pictures have no length: they last as long as they are wanted. */
export const isTooShort = ({ duration }: RemixAsset, shot: RemixShot) =>
  Boolean(duration) && Number(duration) < lengthOf(shot) - TOLERANCE

/** Where a material begins in a shot. Whoever talks must be seen at the words that are heard. */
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

/** How late a shot can begin in its material; nothing where there is nothing to move. */
export function latestStart(shot: RemixShot, { assets, talkingId }: ShotScene): number | undefined {
  const asset = assets.find(({ id }) => id === shot.asset_id)
  if (!asset?.duration || asset.id === talkingId) return undefined
  return Math.max(0, round(asset.duration - lengthOf(shot)))
}

export function isOutOfRange(shot: RemixShot, { assets }: ShotScene, now = Date.now()): boolean {
  const asset = assets.find(({ id }) => id === shot.asset_id)
  if (!asset || isExpired(asset, now)) return true
  const { source_start, source_end } = shot
  if (!Number.isFinite(source_start) || source_start < 0) return true
  return Boolean(asset.duration) && source_end > Number(asset.duration) + TOLERANCE
}
