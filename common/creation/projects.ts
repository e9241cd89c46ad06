import type { PlainRecord } from '../checks.ts'
import type { MediaAsset } from './media.ts'
import type { CreationMode } from './modes.ts'

export type ProjectOutput = {
  /** `source`, `video` or `cover`. */
  role: string
  source_revision: number
  job_id?: string | null
  asset: MediaAsset
}

/** A creation project as the cloud stores it. */
export type CreationProject = {
  /** The client creates this id. */
  id: string
  mode: CreationMode
  name: string
  /** Optimistic locking: changes must name the current version. */
  version: number
  /** The video that effects, cover and publishing work on. */
  source: MediaAsset | null
  /** Increases with every change of the source, even back to an earlier one. */
  source_revision: number
  outputs: readonly ProjectOutput[]
  /** The screens' own state, each under its own keys. The cloud doesn't interpret it. */
  draft: PlainRecord
}
