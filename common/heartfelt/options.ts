import type { MediaAsset } from '../creation/media.ts'
import { heartfeltLayoutForText } from './lines.ts'
import { HEARTFELT_CATEGORIES, type HeartfeltPosition } from './styles.ts'

/** The allowed lengths of a heartfelt video in seconds. */
export const HEARTFELT_DURATIONS = [10, 11, 12, 13, 14, 15] as const

/** The options for drawing the subtitles. `x` and `y` are the centre of the text block as fractions of the frame. */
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

/** An order of effects with heartfelt subtitles. Orders are compared by their JSON. */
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

/** The last order. `terminal`: its job has ended, successfully or not. */
export type HeartfeltJobIntent = {
  key: string
  body: HeartfeltJobBody
  fingerprint?: string
  jobId?: string
  terminal?: boolean
}

/** The last finished video, and the settings that it was made with. */
export type HeartfeltOutput = {
  jobId: string
  assetId: string
  fingerprint: string
  snapshot: Record<string, unknown>
}

/** The draft of a heartfelt project, stored as `heartfelt`. */
export type HeartfeltOptions = HeartfeltJobOptions & {
  /** The last confirmed text. It differs from `text` after later changes. */
  confirmedText: string
  category: string
  /** The user's own position, restored when "custom" is selected again. */
  custom?: { x: number; y: number; scale: number }
  /** Empty for none. */
  musicId: string
  /** The user selected the music, or none. Recommendations no longer replace it. */
  musicManual: boolean
  volume: number
  keepSound: boolean
  /** The background video. Its URL isn't stored. */
  asset?: MediaAsset & { url?: string }
  intent?: HeartfeltJobIntent
  /** Earlier orders that may have been paid for without a result here, newest first. The same order resumes its own. */
  openIntents?: readonly HeartfeltJobIntent[]
  output?: HeartfeltOutput
  /** Earlier videos, newest first. They are shown again when the same settings are restored. */
  earlierOutputs?: readonly HeartfeltOutput[]
  /** The source of the text, and what is known about it. */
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

/** The screens and the duration with which the draft would have a video of this text, made or being made. */
function layoutOfVideo(draft: HeartfeltOptions, text: string) {
  const { intent, output, earlierOutputs = [] } = draft
  const films = [intent?.terminal ? undefined : intent, output, ...earlierOutputs]
  const layouts = ([1, 2] as const).flatMap(pages => HEARTFELT_DURATIONS.map(duration => ({ pages, duration })))
  const layoutOf = (film: (typeof films)[number]) =>
    layouts.find(layout => isHeartfeltVideoOf({ ...draft, text, ...layout }, film?.fingerprint))
  return films.map(layoutOf).find(Boolean)
}

/** Confirms the text. A changed text also gets the screens and the duration of its video, or else suitable ones. */
export function confirmHeartfeltText(options: HeartfeltOptions, text: string): HeartfeltOptions {
  const confirmed = text.trim()
  const layout =
    options.confirmedText === confirmed ? {} : (layoutOfVideo(options, confirmed) ?? heartfeltLayoutForText(confirmed))
  return { ...options, text: confirmed, confirmedText: confirmed, ...layout }
}

export const heartfeltJobOptions = (options: HeartfeltJobOptions): HeartfeltJobOptions => {
  const { text, style, pages, duration, clip_start, position, x, y, scale, music_start } = options
  return { text, style, pages, duration, clip_start, position, x, y, scale, music_start }
}

/** The settings without what doesn't show: coordinates beside a given place, and the volume of no music. */
function inEffect(options: HeartfeltOptions): HeartfeltOptions {
  const { x, y, volume } = defaultHeartfeltOptions()
  return { ...options, ...(options.position !== 'custom' && { x, y }), ...(options.musicId === '' && { volume }) }
}

const fingerprintOf = (options: HeartfeltOptions) => {
  const { asset, musicId, volume, keepSound } = options
  return JSON.stringify([heartfeltJobOptions(options), asset?.id ?? null, musicId, volume, keepSound])
}

/** Identifies the video that a draft produces: equal fingerprints, equal videos. */
export const heartfeltFingerprint = (options: HeartfeltOptions): string => fingerprintOf(inEffect(options))

/** Whether a fingerprint is that of the draft's video. Older ones also hold what doesn't show. */
export const isHeartfeltVideoOf = (options: HeartfeltOptions, fingerprint: string | undefined): boolean =>
  fingerprint === heartfeltFingerprint(options) || fingerprint === fingerprintOf(options)

/** Identifies the video of an order or of a job's snapshot. */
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
  /** The id of an asset that all accounts can play. */
  id: string
  name: string
  description: string
  categories: readonly string[]
  /** Seconds. */
  duration: number
  /** The position in seconds at which the melody begins. */
  cue_start: number
}

/**
 * Where a chosen track begins: as it does now, or as in the last order, whose video counts again then; a new one where its
 * melody does.
 */
export function heartfeltMusicStart(
  { musicId, music_start, intent }: HeartfeltOptions,
  { id, cue_start }: Pick<HeartfeltTrack, 'id' | 'cue_start'>,
): number {
  if (id === musicId) return music_start
  return id === intent?.body.bgm_id ? intent.body.heartfelt_options.music_start : cue_start
}

export type HeartfeltRecommendation = { id: string; music_start: number }
export type HeartfeltCatalog = {
  music: readonly HeartfeltTrack[]
  /** By category, best first. */
  recommendations: Readonly<Record<string, readonly HeartfeltRecommendation[]>>
}

/** The rendered subtitles, one picture for each screen, for a frame 1080 pixels wide. */
export type HeartfeltPreview = { pages: readonly { image: string; width: number; height: number }[] }

/** What the cloud knows about a library text. */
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
