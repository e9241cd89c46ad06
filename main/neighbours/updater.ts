import type { UpdateState } from '#common/bridge/index.ts'
import type { DesktopShell } from '#platform/shell/index.ts'
import type { UpdateCredentials } from '../account/types.ts'

/** What the program does for the updater while an update is installed. */
export type UpdateHooks = {
  notify(state: UpdateState): void
  /** Asks the page to save its work. */
  prepareRenderer(): Promise<void>
  /** Waits until the services have come to rest. */
  quiesce(): Promise<void>
  credentials(): Promise<UpdateCredentials | null>
  quit(): void
}

export type Updater = {
  snapshot(): UpdateState
  /** True while the page's work is being saved or the new version installed. */
  locked(): boolean
  check(manual: boolean): Promise<UpdateState>
  install(): Promise<void>
  start(): void
}

export type UpdaterOptions = { shell: DesktopShell; version: string; runtimeRoot: string; hooks: UpdateHooks }

/** A program that has no release feed yet: there is nothing to check and nothing to install. */
export function createUpdater({ version }: UpdaterOptions): Updater {
  const idle: UpdateState = { status: 'idle', currentVersion: version }
  return {
    snapshot: () => idle,
    locked: () => false,
    check: async () => idle,
    async install() {
      throw new Error('请先检查是否有新版本')
    },
    start: () => {},
  }
}
