import type { UpdateCredentials } from '../../account/credentials.ts'
import type { ReleaseManifest } from '../manifest.ts'

/** What the update helper is to do. It believes none of it: everything is checked against the signed release again. */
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
 * "prepare" has the new version staged while the program runs on. With "commit" the program is about to exit:
 * the helper keeps the session in its memory and installs once the program has gone.
 */
export type ToHelper = { type: 'prepare'; plan: HelperPlan } | { type: 'commit'; credentials: UpdateCredentials | null }

/** "ready" answers "prepare", "armed" answers "commit"; after "failed" the helper has cleaned up and exits. */
export type FromHelper = { type: 'ready' | 'armed' | 'failed' }
