import type { BrandImageCategory } from '../bridge/records.ts'

/** Something with bytes, in the cloud or still on this machine only. Times are in Unix seconds. */
export type MediaAsset = {
  id: string
  kind: string
  name: string
  created_at: number
  /** Seconds; 0 for pictures. */
  duration?: number
  /** Null or absent: it stays. */
  expires_at?: number | null
  /** False once the cloud has cleared it away. */
  available?: boolean
}

/** Media with what is known of their contents; of those still on this machine, less. */
export type LibraryAsset = MediaAsset & {
  /** Of media on this machine: where they are shown from. */
  url?: string
  /** Bytes. */
  size?: number
  width?: number
  height?: number
  format?: string
  extension?: string
  fps?: number
  video_codec?: string
  audio_codec?: string
  has_audio?: boolean
  /** The first picture of a video on this machine. */
  poster?: string
  /** `dual`: filmed from the front and from the side. */
  camera_mode?: string
  /** Of a photo that an edit has made. */
  photo_edit?: { reference_id: string; edit_target: string }
}

/** One picture of the user's brand images. `asset_id` changes when the picture is replaced. */
export type BrandAsset = {
  id: string
  asset_id: string
  name: string
  category: BrandImageCategory
  revision: number
  asset: { id: string; kind: string; available?: boolean }
}

/** What became of two recordings of one person, sent together. */
export type PairAnswer = { status?: string; asset?: LibraryAsset }

/** Where an asset can be loaded from for a while. */
export type MediaLink = {
  asset: MediaAsset
  url: string
  /** When this address ends. */
  ticket_expires_at?: number
  /** When the asset itself ends, not this address. */
  expires_at?: number | null
}

/** The id of media that is kept on this machine until a request needs it in the cloud. */
export const isLocalMediaId = (value: unknown): value is string =>
  typeof value === 'string' && /^local-[0-9a-f]{32}$/.test(value)

/** Whether a time in Unix seconds has come; what has none never ends. */
export const hasExpired = (expiresAt: number | null | undefined, now = Date.now()) =>
  expiresAt !== null && expiresAt !== undefined && expiresAt * 1000 <= now

const sounds = ['audio', 'music', 'voice', 'voice_source']
/** Whether assets of this kind are heard and have nothing to show. */
export const isSound = (kind: string) => sounds.includes(kind)
