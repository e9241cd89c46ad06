/** The source of a remix's sound: a text to be read out, a recording, or the speaker of a video. */
export type SoundMode = 'text' | 'audio' | 'oral'

/** The order of a remix. */
export type RemixJobBody = {
  project_id: string
  source_revision: number
  mode: SoundMode
  source_id: string | null
  voice_id: string | null
  text: string
  material_ids: readonly string[]
  count: number
  aspect: string
  trim_pauses: boolean
}

/** One shot of a remix. Times are in seconds. */
export type RemixShot = {
  start: number
  end: number
  asset_id: string
  /** The range within its material. */
  source_start: number
  source_end: number
  /** The words that are spoken during the shot. */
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
  /** The job of this candidate, if it isn't the remix job itself. */
  job_id?: string
  error?: string
  asset?: RemixVideo
  plan?: { summary: string; shots: readonly RemixShot[] }
}

/** Maps a range of the remix to a position in the speaker's video. */
export type SoundSpan = { start: number; end: number; source_start: number }

/** A remix, or an analysis of materials or speech. */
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
