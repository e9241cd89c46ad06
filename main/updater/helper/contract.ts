import type { UpdateCredentials } from '../../account/credentials.ts'
import type { ReleaseManifest } from '../manifest.ts'

/** The order for the update helper. The helper trusts none of it and checks everything against the signed release. */
export type HelperPlan = {
  release: ReleaseManifest
  /** The verified installer, directly inside `cache`. */
  file: string
  cache: string
  currentVersion: string
  parentPid: number
  platform: string
  arch: string
  /** The installation to replace: a macOS bundle, elsewhere the folder of the executable. */
  installRoot: string
  executable: string
  userData: string
}

/**
 * "prepare" stages the new version while the program still runs. "commit" announces the program's exit: the helper
 * keeps the session in memory and installs once the program has ended.
 */
export type ToHelper = { type: 'prepare'; plan: HelperPlan } | { type: 'commit'; credentials: UpdateCredentials | null }

/** "ready" answers "prepare", "armed" answers "commit"; after "failed" the helper has cleaned up and exits. */
export type FromHelper = { type: 'ready' | 'armed' | 'failed' }
