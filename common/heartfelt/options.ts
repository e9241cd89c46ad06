import type { MediaAsset } from '../creation/media.ts'
import { heartfeltLayoutForText } from './lines.ts'
import { HEARTFELT_CATEGORIES, type HeartfeltPosition } from './styles.ts'

/** The lengths that a heartfelt video may have, in seconds. */
export const HEARTFELT_DURATIONS = [10, 11, 12, 13, 14, 15] as const

/** What the cloud needs to draw the subtitles. `x`, `y` and `scale` place the block's middle as parts of the frame. */
export type HeartfeltJobOptions = {
  text: string
  style: string
  pages: 1 | 2
  duration: number
  clip_start: number
  position: HeartfeltPosition
  x: number
  y: number
  scale: number
  music_start: number
}

/** An order of effects with heartfelt subtitles. Two orders are the same when their JSON texts are. */
export type HeartfeltJobBody = {
  kind: 'effects'
  project_id: string
  source_revision: number
  reference_id: string
  heartfelt_options: HeartfeltJobOptions
  mute_source: boolean
  bgm_id?: string
  bgm_volume?: number
}

/** The order that was or is being sent; it is terminal once its job has ended, either way. */
export type HeartfeltJobIntent = {
  key: string
  body: HeartfeltJobBody
  fingerprint?: string
  jobId?: string
  terminal?: boolean
}

/** The last finished video, and what it was made of. */
export type HeartfeltOutput = {
  jobId: string
  assetId: string
  fingerprint: string
  snapshot: Record<string, unknown>
}

/** The draft of a heartfelt project: its `heartfelt` record. */
export type HeartfeltOptions = HeartfeltJobOptions & {
  /** The copy as last confirmed; the same as `text` only while that hasn't been changed since. */
  confirmedText: string
  category: string
  /** The place that "custom" returns to. */
  custom?: { x: number; y: number; scale: number }
  /** Empty for none. */
  musicId: string
  /** The user chose the music, or none: recommendations don't replace it any more. */
  musicManual: boolean
  volume: number
  keepSound: boolean
  /** The video that the subtitles are laid over; its address is never stored. */
  asset?: MediaAsset & { url?: string }
  intent?: HeartfeltJobIntent
  output?: HeartfeltOutput
  /** Those before it, for settings that are set again; the newest comes first. */
  earlierOutputs?: readonly HeartfeltOutput[]
  /** Where the copy came from, and what is known about it. */
  sourceItemId?: string
  sourceVersion?: string
  sourceAuthor?: string
  sourceUrl?: string
  musicSourceNote?: string
  verification?: string
}

export const defaultHeartfeltOptions = (): HeartfeltOptions => ({
  text: '',
  confirmedText: '',
  category: HEARTFELT_CATEGORIES[1] ?? '',
  style: 'poster',
  pages: 1,
  duration: 10,
  clip_start: 0,
  position: 'top',
  x: 0.5,
  y: 0.29,
  scale: 1,
  music_start: 0,
  musicId: '',
  musicManual: false,
  volume: 0.35,
  keepSound: false,
})

export const normalizeHeartfeltOptions = (options: HeartfeltOptions): HeartfeltOptions => ({
  ...options,
  duration: Math.max(10, options.duration),
  clip_start: 0,
})

/** The draft once its text has been confirmed. Another text begins with the layout that suits it. */
export function confirmHeartfeltText(options: HeartfeltOptions, text: string): HeartfeltOptions {
  const confirmed = text.trim()
  const layout = options.confirmedText === confirmed ? {} : heartfeltLayoutForText(confirmed)
  return { ...options, text: confirmed, confirmedText: confirmed, ...layout }
}

export const heartfeltJobOptions = (options: HeartfeltJobOptions): HeartfeltJobOptions => {
  const { text, style, pages, duration, clip_start, position, x, y, scale, music_start } = options
  return { text, style, pages, duration, clip_start, position, x, y, scale, music_start }
}

/** Drafts with the same fingerprint make the same video. */
export function heartfeltFingerprint(options: HeartfeltOptions): string {
  const { asset, musicId, volume, keepSound } = options
  return JSON.stringify([heartfeltJobOptions(options), asset?.id ?? null, musicId, volume, keepSound])
}

/** The same for an order, or for the snapshot of its job. */
export function heartfeltBodyFingerprint(body: {
  heartfelt_options?: unknown
  reference_id?: unknown
  bgm_id?: unknown
  bgm_volume?: unknown
  mute_source?: unknown
}): string {
  const { heartfelt_options, reference_id = null, bgm_id, bgm_volume = 0.35, mute_source } = body
  const options = { ...defaultHeartfeltOptions(), ...(heartfelt_options as Partial<HeartfeltJobOptions> | undefined) }
  const volume = typeof bgm_id === 'string' && bgm_id !== '' ? bgm_volume : null
  return JSON.stringify([heartfeltJobOptions(options), reference_id, bgm_id || '', volume, mute_source === false])
}

export type HeartfeltTrack = {
  /** An asset that everybody may play. */
  id: string
  name: string
  description: string
  categories: readonly string[]
  /** Seconds. */
  duration: number
  /** Where its melody begins. */
  cue_start: number
}
export type HeartfeltRecommendation = { id: string; music_start: number }
export type HeartfeltCatalog = {
  music: readonly HeartfeltTrack[]
  /** By category, the best first. */
  recommendations: Readonly<Record<string, readonly HeartfeltRecommendation[]>>
}

/** The drawn subtitles, one entry a screen, in pixels of a frame that is 1080 wide. */
export type HeartfeltPreview = { pages: readonly { image: string; width: number; height: number }[] }

/** What the cloud knows about a copy of the library. */
export type HeartfeltEvidence = {
  category: string
  music?: readonly HeartfeltRecommendation[]
  sources?: readonly {
    source_kind?: string
    subtitle_verified?: boolean
    verification?: string
    music_references?: readonly { title: string }[]
  }[]
}
