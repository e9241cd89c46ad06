import type { CreationMode } from './modes.ts'

/** The files that a work can have, in the order in which they are listed, queued and offered. */
export const WORKS_FILE_KINDS = ['avatar', 'video', 'cover', 'image'] as const
export type WorksFileKind = (typeof WORKS_FILE_KINDS)[number]

/** Times are in Unix seconds. */
export type WorksFile = {
  id: string
  kind: WorksFileKind
  available: boolean
  created_at: number
  /** Null: it stays. */
  expires_at: number | null
  duration: number
}

/** What the user has made or is having made: one creation project with its files. */
export type WorksItem = {
  id: string
  title: string
  created_at: number
  updated_at: number
  /** Absent: completed. */
  status?: 'queued' | 'running' | 'completed' | 'failed'
  job_id?: string | null
  /** The cover that the user has chosen. */
  cover_asset_id?: string
  files: readonly WorksFile[]
  /** Why the work failed, as a code. */
  error?: string
  retryable?: boolean
  /** `video_generate` marks a video of the creation modes, `poster` a poster: that one belongs to no project. */
  job_kind?: string
  mode?: CreationMode
}

export type WorksPage = {
  items: readonly WorksItem[]
  /** All works that match, on every page. */
  total: number
  /** The cloud's clock. */
  server_time: number
}

/** A picture that can stand for a work. */
export type ThumbnailCandidate = {
  asset_id: string
  /** `video`: a frame of it. */
  source: 'image' | 'video'
  url: string
  ticket_expires_at: number
}
