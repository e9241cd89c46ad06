import type { BrandImageCategory } from '../bridge/records.ts'
import { cloudNow } from '../cloud/time.ts'

/** A media file, in the cloud or only on this machine. Times are in Unix seconds. */
export type MediaAsset = {
  id: string
  kind: string
  name: string
  created_at: number
  /** Seconds; 0 for pictures. */
  duration?: number
  /** Null or absent: it never expires. */
  expires_at?: number | null
  /** False after the cloud has deleted the file. */
  available?: boolean
}

/** A media file with its properties. Files on this machine have fewer of them. */
export type LibraryAsset = MediaAsset & {
  /** Only for files on this machine: the URL that shows them. */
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
  /** The first frame of a video on this machine. */
  poster?: string
  /** `dual`: recorded from the front and from the side. */
  camera_mode?: string
  /** Only for edited photos: how they were made. */
  photo_edit?: { reference_id: string; edit_target: string }
}

/** A brand image. `asset_id` changes when its picture is replaced. */
export type BrandAsset = {
  id: string
  asset_id: string
  name: string
  category: BrandImageCategory
  revision: number
  asset: { id: string; kind: string; available?: boolean }
}

/** The state of an upload of two recordings of one person. */
export type PairAnswer = { status?: string; asset?: LibraryAsset }

/** A short-lived URL of an asset. */
export type MediaLink = {
  asset: MediaAsset
  url: string
  /** When the URL expires. */
  ticket_expires_at?: number
  /** When the asset itself expires. */
  expires_at?: number | null
}

/** The id of a file that stays on this machine until a request needs it in the cloud. */
export const isLocalMediaId = (value: unknown): value is string =>
  typeof value === 'string' && /^local-[0-9a-f]{32}$/.test(value)

/** Whether this time, in Unix seconds, has passed. Null and undefined mean that it never expires. */
export const hasExpired = (expiresAt: number | null | undefined, now = cloudNow()) =>
  expiresAt !== null && expiresAt !== undefined && expiresAt * 1000 <= now

/** Whether the cloud still has the file. Otherwise there may be a copy on this computer. */
export const isInCloud = ({ available, expires_at }: Pick<MediaAsset, 'available' | 'expires_at'>) =>
  available !== false && !hasExpired(expires_at)

const sounds = ['audio', 'music', 'voice', 'voice_source']
/** Whether assets of this kind are audio only. */
export const isSound = (kind: string) => sounds.includes(kind)
