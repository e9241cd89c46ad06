/** What the resource store hands out. The loader asks for it through the worker, so every value is plain data. */
import type { WebRelease } from './contract.ts'

/** A revision of the interface, ready to be run. */
export type ResourceSource = {
  /** The release's id, or "builtin". */
  id: string
  revision: string
  /** The absolute folder of its files. */
  root: string
  payload: WebRelease
  /** True only for a release that is handed out to be tried. */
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
  /** Chooses the revision that a window runs and keeps its files until `release`. Without options: the next trial. */
  begin(options?: { stableOnly?: boolean; builtinOnly?: boolean }): Promise<ResourceSource>
  status(): Promise<ResourceStatus>
  /** Fetches what the feed offers and prepares it for its trial. */
  check(feedURL: string): Promise<PreparedRelease>
  confirm(id: string): Promise<ResourceStatus>
  reject(id: string): Promise<ResourceStatus>
  /** The trial ended without a verdict and may be repeated. */
  defer(id: string): Promise<ResourceStatus>
  restoreBuiltin(): Promise<void>
  prune(): Promise<void>
  release(revision: string): void
}
