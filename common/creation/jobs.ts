import type { PlainRecord } from '../checks.ts'

/** The steps of a digital-human video that are ordered one by one. */
export const generationKinds = ['voice', 'avatar', 'effects', 'cover', 'outfit'] as const
export type GenerationKind = (typeof generationKinds)[number]

/** What is sent to order one step; `reference_id` is what the step works on. */
export type GenerationRequest = { kind: GenerationKind; reference_id: string; [field: string]: unknown }

export type JobProgress = { stage: string; percent: number | null; label: string }

/** Work that the cloud does for a while. */
export type GenerationJob = {
  id: string
  /** One of `generationKinds`, `standard_packaging` for effects made by a template's own package, or another family's. */
  kind: string
  status: 'queued' | 'running' | 'succeeded' | 'failed' | 'cancelled'
  /** The result, once there is one. */
  artifact_id?: string
  /** The result as a new photo of the user's library. */
  library_asset_id?: string
  /** Why it failed, as a code. */
  error?: string
  progress?: JobProgress
  /** What was ordered, and what the cloud adds to it. */
  snapshot: PlainRecord
}

/** The answer to "what became of this key": `unknown` means that the request never arrived. */
export type JobLookup = GenerationJob | { status: 'unknown' }
