import type { CreationMode } from './modes.ts'

/** The files of a work, in the order in which they are listed and downloaded. */
export const WORKS_FILE_KINDS = ['avatar', 'video', 'cover', 'image'] as const
export type WorksFileKind = (typeof WORKS_FILE_KINDS)[number]

/** Times are in Unix seconds. */
export type WorksFile = {
  id: string
  kind: WorksFileKind
  available: boolean
  created_at: number
  /** Null: it never expires. */
  expires_at: number | null
  duration: number
}

/** A finished or running work: one creation project with its files. */
export type WorksItem = {
  id: string
  title: string
  created_at: number
  updated_at: number
  /** Absent: completed. */
  status?: 'queued' | 'running' | 'completed' | 'failed'
  job_id?: string | null
  /** The cover that the user selected. */
  cover_asset_id?: string
  /** The original that the user has gone on with, if this computer knows it. */
  source?: string
  /** The newest original at the user's last step with that one, if this computer knows it. */
  newestOriginal?: string
  /** The films by the ids of what was made from them, as far as this computer knows them. */
  madeFrom?: Readonly<Record<string, string>>
  files: readonly WorksFile[]
  /** The error code of a failed work. */
  error?: string
  retryable?: boolean
  /** `video_generate`: a video of a creation mode. `poster`: a poster, which belongs to no project. */
  job_kind?: string
  mode?: CreationMode
}

export type WorksPage = {
  items: readonly WorksItem[]
  /** The number of matching works on all pages. */
  total: number
  /** The cloud's clock. */
  server_time: number
}

/** A picture that can be used as a work's thumbnail. */
export type ThumbnailCandidate = {
  asset_id: string
  /** `video`: a frame of the work's video. */
  source: 'image' | 'video'
  url: string
  ticket_expires_at: number
}
