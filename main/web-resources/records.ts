/** The values of the resource store. They cross to the loader from a worker thread, so all are plain data. */
import type { WebRelease } from './contract.ts'

/** A revision of the interface, ready to be run. */
export type ResourceSource = {
  /** The release's id, or "builtin". */
  id: string
  revision: string
  /** The absolute folder of its files. */
  root: string
  payload: WebRelease
  /** True for a release that is to be tested. */
  trial?: boolean
}

export type ResourceStatus = { active: string; pending: string | null; highest: number; quarantined: string[] }

export type PreparedRelease = {
  status: 'ready'
  revision: string
  id: string
  transfer: {
    mode: 'objects' | 'archive'
    downloadedBytes: number
    downloadedFiles: number
    reusedFiles: number
    reusedBytes: number
  }
}

/** The operations that the worker offers. */
export type ResourceStore = {
  /**
   * Chooses the revision for a window and keeps its files until `release`. Without options: the pending release, for
   * its trial.
   */
  begin(options?: { stableOnly?: boolean; builtinOnly?: boolean }): Promise<ResourceSource>
  status(): Promise<ResourceStatus>
  /** Downloads the feed's release and prepares it for its trial. */
  check(feedURL: string): Promise<PreparedRelease>
  confirm(id: string): Promise<ResourceStatus>
  reject(id: string): Promise<ResourceStatus>
  /** The trial ended without a verdict and may be repeated. */
  defer(id: string): Promise<ResourceStatus>
  restoreBuiltin(): Promise<void>
  prune(): Promise<void>
  release(revision: string): void
}
