/** Where the sound of a remix comes from: a text read out, a recording, or the person in the film. */
export type SoundMode = 'text' | 'audio' | 'oral'

/** What a remix is ordered with. */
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

/** One picture of a remix; times in seconds. */
export type RemixShot = {
  start: number
  end: number
  asset_id: string
  /** Where it lies in its material. */
  source_start: number
  source_end: number
  /** What is said meanwhile. */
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
  /** The job that makes it, where it isn't the remix itself. */
  job_id?: string
  error?: string
  asset?: RemixVideo
  plan?: { summary: string; shots: readonly RemixShot[] }
}

/** Which stretch of a remix comes from which place of the video that talks. */
export type SoundSpan = { start: number; end: number; source_start: number }

/** A remix, and also a look at materials or at what a video says. */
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
