import type { PlainRecord } from '#common/checks.ts'
import type { MediaAsset } from '#common/creation/media.ts'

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

export type TextResult = { id: string; kind: string; provider?: string; text: string }

/** A text request as its key finds it. */
export type TextRequest = {
  id?: string
  key?: string
  kind?: string
  status: string
  result?: TextResult
  error?: { message?: string }
}

export type CustomStyle = { id: string; display_name: string; description?: string; cover_asset_id?: string | null }

export type TemplateDownload = { template_id: string; content_sha256: string; filename: string; url?: string }

export type SavedCopy = { id: string; title: string; content: string; created_at: number }

export type CopyVariant = 1 | 2 | 3

export type Listed<Item> = { items: readonly Item[] }

/** What a search or a list is narrowed by. */
export type Filters = Readonly<Record<string, string | number | boolean | null | undefined>>

/** An answer that belongs to a screen of its own, which knows its members. */
export type Answer = PlainRecord
