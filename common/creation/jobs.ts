import type { PlainRecord } from '../checks.ts'

/** The steps of a digital-human video, each ordered separately. */
export const generationKinds = ['voice', 'avatar', 'effects', 'cover', 'outfit'] as const
export type GenerationKind = (typeof generationKinds)[number]

/** The order of one step. `reference_id` is the input of the step. */
export type GenerationRequest = { kind: GenerationKind; reference_id: string; [field: string]: unknown }

export type JobProgress = { stage: string; percent: number | null; label: string }

/** A generation job in the cloud. */
export type GenerationJob = {
  id: string
  /**
   * One of `generationKinds`, `standard_packaging` for effects made with a template's package, or a kind of another
   * family.
   */
  kind: string
  status: 'queued' | 'running' | 'succeeded' | 'failed' | 'cancelled'
  /** The id of the result, once it exists. */
  artifact_id?: string
  /** The id of the result in the user's photo library. */
  library_asset_id?: string
  /** The error code of a failed job. */
  error?: string
  progress?: JobProgress
  /** The order, with additions by the cloud. */
  snapshot: PlainRecord
}

const ends: readonly string[] = ['succeeded', 'failed', 'cancelled']

/**
 * Whether a job has ended. One in a state that this version doesn't know counts as running: ordering it again could cost
 * the user twice.
 */
export const hasEnded = ({ status }: { status: string }): boolean => ends.includes(status)

/** A job looked up by its idempotency key. `unknown`: the request never arrived. */
export type JobLookup = GenerationJob | { status: 'unknown' }
