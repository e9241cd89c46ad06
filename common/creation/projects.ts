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

/** One piece of work, as the cloud keeps it. */
export type CreationProject = {
  /** Chosen by whoever creates the project. */
  id: string
  mode: CreationMode
  name: string
  /** Sent back with every change; the cloud refuses an old one. */
  version: number
  /** The video that effects, cover and publishing work on. */
  source: MediaAsset | null
  /** Grows with every change of the source, also to one that it has had before. */
  source_revision: number
  outputs: readonly ProjectOutput[]
  /** What the screens keep, each under keys of its own. The cloud doesn't look inside. */
  draft: PlainRecord
}
