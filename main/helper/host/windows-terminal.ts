import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { builtIn } from '#common/agent/names.ts'
import { isWhole } from '#common/checks.ts'
import { readTextIfExists } from '#platform/node/index.ts'
import { sha256 } from '../../sha256.ts'

const POLL_MS = 25

type Identity = { pid: number; started: string }
type Snapshot = { tree(pid: number): readonly { pid: number; started?: string }[] }

export type TerminalHandle = {
  terminal: {
    /** Missing or 0 until the process has started. */
    pid?: number
    onData(listener: () => void): { dispose(): void }
    kill(): void
    /** False until the first output; calls, `kill` included, are deferred until then. */
    ready?: boolean
    deferred?: unknown[]
    close?(): void
    agent?: { exitCode?: number | null; kill?(): void }
  }
  inspector: { snapshot(): Snapshot; isAlive(identity: Identity): boolean }
  pid?: number
  rootIdentity?: Identity
  exited: boolean
  /** The time limit of a stop. */
  graceMs: number
  done: Promise<unknown>
  descendants(snapshot: Snapshot): unknown
  stopShellWindows(): Promise<unknown>
  forceStopShell(): unknown
}

const adapted = new WeakSet<object>()

/**
 * Stops a terminal's shell by process id and start time, because Windows reuses process ids. Also releases the
 * terminal's pipe and worker when it hasn't noticed that its shell has ended.
 */
export function adaptWindowsTerminalHandle(handle: TerminalHandle, platform: NodeJS.Platform): TerminalHandle {
  if (platform !== 'win32' || adapted.has(handle)) return handle
  const { terminal, inspector } = handle
  const wrapped = [handle.descendants, handle.stopShellWindows, handle.forceStopShell]
  if (!terminal || !inspector || !wrapped.every(operation => typeof operation === 'function'))
    throw new Error('Windows terminal lifecycle contract changed')
  const descendants = handle.descendants.bind(handle)
  const stopShellWindows = handle.stopShellWindows.bind(handle)
  const forceStopShell = handle.forceStopShell.bind(handle)
  let sawProcess = false
  let released = false

  function capture() {
    const { pid } = terminal
    if (sawProcess || !isWhole(pid, 1) || handle.exited || typeof terminal.agent?.exitCode === 'number') return
    sawProcess = true
    const root = inspector
      .snapshot()
      .tree(pid)
      .find(process => process.pid === pid)
    if (!root?.started) return
    handle.pid = pid
    handle.rootIdentity = { pid, started: root.started }
  }
  function observe() {
    try {
      capture()
    } catch {
      // Without an identity the runtime's own cleanup applies.
    }
  }

  function release() {
    if (released) return
    released = true
    const { ready, agent } = terminal
    if (ready === false && agent?.kill && terminal.close) {
      terminal.deferred?.splice(0)
      terminal.close()
      agent.kill()
    } else terminal.kill()
  }

  const subscription = terminal.onData(observe)
  const unsubscribe = () => subscription.dispose()
  handle.done.then(unsubscribe, unsubscribe)

  handle.descendants = snapshot => {
    observe()
    return descendants(snapshot)
  }
  handle.stopShellWindows = async () => {
    const deadline = Date.now() + handle.graceMs
    observe()
    while (!handle.exited && !handle.rootIdentity && !sawProcess && Date.now() < deadline) {
      await pause(Math.min(POLL_MS, Math.max(1, deadline - Date.now())))
      observe()
    }
    const outcome = await stopShellWindows()
    if (!released && handle.rootIdentity && !inspector.isAlive(handle.rootIdentity)) release()
    return outcome
  }
  handle.forceStopShell = () => {
    observe()
    if (handle.rootIdentity) return forceStopShell()
    try {
      if (!handle.exited) release()
    } catch {
      // Without waiting: the host is shutting down.
    }
    return undefined
  }
  adapted.add(handle)
  observe()
  return handle
}

/** Packages in the runtime's folder `vav` whose internals the adaptation relies on, with the reviewed versions. */
const subprocess = { folder: builtIn('vav-subprocess-local'), versions: ['0.2.1-rc.2', '0.2.1-rc.5'] }
const pseudoTerminal = { folder: 'pseudo-terminal', versions: ['1.2.0-beta.15'] }
const entry = `${subprocess.folder}/index.mjs`
const reviewed = [entry, `${pseudoTerminal.folder}/windows-terminal.js`, `${pseudoTerminal.folder}/windows-agent.js`]

type Spawning = { spawnTerminal(...args: unknown[]): Promise<TerminalHandle> }
const wrapped = new WeakSet<object>()

async function versionOf(packages: string, { folder }: { folder: string }): Promise<unknown> {
  const manifest = await readTextIfExists(join(packages, folder, 'plugin.json'))
  return manifest === null ? null : JSON.parse(manifest).version
}

/**
 * Patches how the runtime stops the shells of its Windows terminals, after checking that the runtime's files are the
 * reviewed ones. Returns whether there was anything to patch. `digests` contains the SHA-256 of each reviewed file.
 */
export async function installWindowsTerminalLifecycle(
  runtimeRoot: string,
  platform: NodeJS.Platform,
  digests: Readonly<Record<string, string>> = {},
): Promise<boolean> {
  if (platform !== 'win32') return false
  const packages = join(runtimeRoot, 'vav')
  const versions = await Promise.all([subprocess, pseudoTerminal].map(one => versionOf(packages, one)))
  // The runtime may ship without terminals.
  if (versions.every(version => version === null)) return false
  if (![subprocess, pseudoTerminal].every((one, at) => one.versions.includes(String(versions[at]))))
    throw new Error('Windows terminal lifecycle requires upstream version review')
  for (const file of reviewed) {
    const digest = sha256(await readFile(join(packages, file)))
    if (digest !== digests[file]) throw new Error(`Windows terminal lifecycle asset changed: ${file}`)
  }

  const { LocalSubprocessRuntime } = await import(pathToFileURL(join(packages, entry)).href)
  const prototype: Spawning = LocalSubprocessRuntime.prototype
  if (wrapped.has(prototype)) return true
  const { spawnTerminal } = prototype
  prototype.spawnTerminal = async function (...args) {
    return adaptWindowsTerminalHandle(await spawnTerminal.apply(this, args), platform)
  }
  wrapped.add(prototype)
  return true
}
