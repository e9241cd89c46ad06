import { readFile, realpath } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { UpdateState } from '#common/bridge/index.ts'
import { codeOf, Failure, messageOf, sentenceOf } from '#common/failure.ts'
import type { DesktopShell } from '#platform/shell/index.ts'
import type { UpdateCredentials } from '../account/credentials.ts'
import { runtimeExecutable } from '../helper/runtime.ts'
import { boundedFetch } from '../releases.ts'
import { download } from './download.ts'
import type { HelperPlan } from './helper/contract.ts'
import {
  newer,
  RELEASE_CONFIG,
  type ReleaseArtifact,
  type ReleaseConfig,
  type ReleaseManifest,
  release,
  verifyManifest,
} from './manifest.ts'
import { startHelper } from './start-helper.ts'
import type { UpdateSystem } from './system.ts'

const FIRST_CHECK_MS = 10_000
const CHECK_EVERY_MS = 3_600_000
const FEED_BYTES = 65_536
const FEED_MS = 20_000
const READY_MS = 600_000
const ARMED_MS = 10_000

/** The program's part in an update. */
export type UpdateHooks = {
  notify(state: UpdateState): void
  /** Asks the page to save its work. */
  prepareRenderer(): Promise<void>
  /** Waits until all services are idle. */
  quiesce(): Promise<void>
  credentials(): Promise<UpdateCredentials | null>
  quit(): void
}

export type Updater = {
  snapshot(): UpdateState
  /** True while the page's work is being saved or the new version installed. */
  locked(): boolean
  check(manual?: boolean): Promise<UpdateState>
  /** Installs the found version, which ends the program. */
  install(): Promise<void>
  /** Checks soon, and then every hour. */
  start(): void
  stop(): void
}

export type UpdaterOptions = {
  shell: Pick<DesktopShell, 'program' | 'folders' | 'fetch'>
  system: UpdateSystem
  version: string
  /** The agent runtime, whose engine runs the update helper. */
  runtimeRoot: string
  /** The folder with the release configuration and the helper's modules. */
  files: string
  hooks: UpdateHooks
}

type Selection = { manifest: ReleaseManifest; version: string; artifact: ReleaseArtifact }

const UNTRUSTED = '更新信息校验失败，请稍后重试'
const LATE = '检查更新超时，请稍后重试'
const checkFailures = new Map([
  ['INVALID_RELEASE', UNTRUSTED],
  ['RESPONSE_TOO_LARGE', UNTRUSTED],
  ['UPDATE_HTTP_ERROR', '更新服务暂不可用，请稍后重试'],
  ['UPDATE_TIMEOUT', LATE],
  ['UPDATE_IDLE_TIMEOUT', LATE],
])

function checkFailure(error: unknown): string {
  if (error instanceof SyntaxError) return UNTRUSTED
  return checkFailures.get(codeOf(error) ?? messageOf(error)) ?? '暂时无法连接更新服务，请稍后重试'
}

/** Own failures have a sentence for the user; system errors only have a code. */
function installFailure(error: unknown): string {
  if (codeOf(error) !== undefined && !(error instanceof Failure)) return '无法准备更新，请检查安装位置和磁盘空间后重试'
  return sentenceOf(error, '更新失败，请重试')
}

/**
 * Updates the program: finds a new version in the feed, downloads and verifies its installer, has the helper stage it,
 * has the page and the services save their data, and hands over to the helper, which replaces the installation after
 * the exit.
 */
export function createUpdater({ shell, system, version, runtimeRoot, files, hooks }: UpdaterOptions): Updater {
  let state: UpdateState = { status: 'idle', currentVersion: version }
  let selection: Selection | null = null
  let checking: Promise<UpdateState> | null = null
  let installing: Promise<void> | null = null
  let settings: ReleaseConfig | null = null
  let timers: NodeJS.Timeout[] = []

  const snapshot = () => ({ ...state })

  /** Merges a change into the state; fields set to undefined are removed. */
  function publish(change: Partial<UpdateState>) {
    const changed = Object.entries({ ...state, ...change }).filter(([, value]) => value !== undefined)
    state = Object.fromEntries(changed) as UpdateState
    hooks.notify(snapshot())
  }

  async function look(): Promise<UpdateState> {
    try {
      settings ??= JSON.parse(await readFile(join(files, RELEASE_CONFIG), 'utf8')) as ReleaseConfig
      const limits = { timeoutMs: FEED_MS, idleMs: FEED_MS }
      const feed = await boundedFetch(`${settings.downloadBaseUrl}release.json`, FEED_BYTES, shell.fetch, limits)
      const manifest = verifyManifest(JSON.parse(feed.toString('utf8')), settings)
      if (newer(manifest.version, version)) {
        selection = { manifest, ...release(manifest, system.platform, system.arch, settings) }
        publish({ status: 'available', version: selection.version, error: undefined })
      } else publish({ status: 'current', version: undefined, error: undefined })
    } catch (error) {
      if (codeOf(error) === 'NO_COMPATIBLE_RELEASE') publish({ status: 'unavailable' })
      else publish({ status: 'error', error: checkFailure(error), errorPhase: 'check' })
    }
    return snapshot()
  }

  async function check(manual = false): Promise<UpdateState> {
    if (installing) return snapshot()
    if (checking) {
      if (manual) publish({ manual })
      return checking
    }
    selection = null
    const cleared = { version: undefined, progress: undefined, error: undefined, errorPhase: undefined }
    publish({ status: 'checking', ...cleared, manual })
    if (!shell.program.packaged) {
      publish({ status: 'idle' })
      return snapshot()
    }
    checking = look().finally(() => {
      checking = null
    })
    return checking
  }

  async function plan({ manifest }: Selection, file: string, userData: string): Promise<HelperPlan> {
    const { platform, arch } = system
    const executable = await realpath(shell.program.executable)
    const folder = dirname(executable)
    return {
      release: manifest,
      file,
      cache: dirname(file),
      currentVersion: version,
      parentPid: process.pid,
      platform,
      arch,
      // On macOS the executable lies in Contents/MacOS of its bundle.
      installRoot: platform === 'darwin' ? dirname(dirname(folder)) : folder,
      executable,
      userData,
    }
  }

  async function replaceWith(selected: Selection): Promise<void> {
    let helper: Awaited<ReturnType<typeof startHelper>> | null = null
    let committed = false
    try {
      publish({ status: 'downloading', progress: 0, error: undefined })
      const userData = await realpath(shell.folders.userData)
      const cache = join(userData, 'updates')
      const report = (done: number, total: number) => {
        const progress = Math.floor((done / total) * 100)
        if (progress !== state.progress) publish({ status: 'downloading', progress })
      }
      const file = await download(selected.artifact, cache, report, shell.fetch)

      publish({ status: 'preparing', progress: 100 })
      const prepared = await plan(selected, file, userData)
      helper = await startHelper({ cache, files, engine: runtimeExecutable(runtimeRoot) })
      await helper.ask({ type: 'prepare', plan: prepared }, 'ready', READY_MS)

      publish({ status: 'saving' })
      await hooks.prepareRenderer()
      await hooks.quiesce()
      const credentials = await hooks.credentials()

      publish({ status: 'installing' })
      committed = true
      await helper.ask({ type: 'commit', credentials }, 'armed', ARMED_MS)
      helper.leave()
      hooks.quit()
    } catch (failure) {
      helper?.leave()
      // Killed while it waits for this program's exit: it has replaced nothing yet, and must not meet the helper of a
      // second try.
      if (committed) helper?.kill()
      const error = installFailure(failure)
      publish({ status: 'error', error, errorPhase: 'install', manual: true })
      throw new Failure(error)
    }
  }

  return {
    snapshot,
    locked: () => state.status === 'saving' || state.status === 'installing',
    check,
    async install() {
      if (installing) return installing
      if (!selection) throw new Failure('请先检查是否有新版本')
      installing = replaceWith(selection)
      try {
        // After a success `installing` stays set: the program is ending, and no second helper may start.
        await installing
      } catch (error) {
        installing = null
        throw error
      }
    },
    start() {
      const look = () => void check()
      timers = [setTimeout(look, FIRST_CHECK_MS).unref(), setInterval(look, CHECK_EVERY_MS).unref()]
    },
    stop() {
      for (const timer of timers) clearTimeout(timer)
    },
  }
}
