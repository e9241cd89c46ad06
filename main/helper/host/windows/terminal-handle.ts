import { setTimeout as pause } from 'node:timers/promises'
import { isWhole } from '#common/checks.ts'

const GLANCE_MS = 25

type Identity = { pid: number; started: string }
type Snapshot = { tree(pid: number): readonly { pid: number; started?: string }[] }

export type TerminalHandle = {
  terminal: {
    /** Missing or 0 until the system has published it. */
    pid?: number
    onData(listener: () => void): { dispose(): void }
    kill(): void
    /** Until its first output a terminal puts off every call, its own end included. */
    ready?: boolean
    deferred?: unknown[]
    close?(): void
    agent?: { exitCode?: number | null; kill?(): void }
  }
  inspector: { snapshot(): Snapshot; isAlive(identity: Identity): boolean }
  pid?: number
  rootIdentity?: Identity
  exited: boolean
  /** How long a stop may wait. */
  graceMs: number
  done: Promise<unknown>
  descendants(snapshot: Snapshot): unknown
  stopShellWindows(): Promise<unknown>
  forceStopShell(): unknown
}

const adapted = new WeakSet<object>()

/**
 * Has a terminal's shell stopped by its process id together with its start time, never by the id alone, which another
 * process may have by then; and lets go of the terminal's own pipe and worker when it hasn't noticed that its shell ended.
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
      // Without an identity the runtime's own cleanup stands; none is made up.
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
      await pause(Math.min(GLANCE_MS, Math.max(1, deadline - Date.now())))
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
      // The host is ending and can't wait for a clean-up.
    }
    return undefined
  }
  adapted.add(handle)
  observe()
  return handle
}
