/*
 * Starts, checks and ends the child process of the agent host. `ensure` shuts down another
 * account's host, checks the runtime and starts a child whose `ready` promise is settled through a
 * `Settle`, by `onMessage` on success or by a failure here. The shared `active` and `revision` are
 * what `verify` compares with a state that a caller kept across an `await`. A host ends in two
 * ways: `reset` clears `active` first and then disposes, while `closed` reacts to a child that
 * ended while still active and reports it through `onFailure`.
 */
import { spawn } from 'node:child_process'
import { createWriteStream } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { Failure, messageOf } from '#common/failure.ts'
import { pendingTable, serialQueue } from '#common/queues.ts'
import { within } from '#common/waiting.ts'
import { accountHome, checkRuntime, launchEnvironment, ownerKey, partitionName, runtimeExecutable } from './runtime.ts'
import { type AgentHostOptions, type HostState, sendTo } from './state.ts'
import { createStartupWatchdog } from './watchdog.ts'

/** The time limit of a graceful shutdown. */
const LAST_WORK_MS = 6000
const DRAFTS_MS = 1000

export type Supervisor = {
  readonly active: HostState | null
  /** The ready host of the signed-in account, started when needed. */
  ensure(): Promise<HostState>
  /** Whether this is still the active host; checked after every `await`. */
  verify(state: HostState): boolean
  /** Ends a failed start; a child that exits by itself isn't signalled. */
  failStart(state: HostState, settle: Settle, sentence: string, ends?: 'told' | 'itself'): void
  reset(): Promise<void>
  /** Has the page save the last typed words before its window closes, of which it isn't told. Never rejects. */
  saveDrafts(): Promise<void>
}

/** Keeps at most one agent host running: that of the signed-in account. */
export function createSupervisor(
  options: AgentHostOptions,
  parts: {
    onMessage(state: HostState, message: unknown, settle: Settle): void
    removeView(state: HostState): void
    /** A pending `show` ends hidden. */
    overtake(): void
  },
): Supervisor {
  const { shell, identity, snapshot, runtimeRoot, hostRoot, onFailure } = options
  const executable = options.executable ?? runtimeExecutable(runtimeRoot)
  const disposals = serialQueue()
  let active: HostState | null = null
  let revision = 0

  const owner = () => identity()?.id
  // The live identity counts too, so a state fails as soon as another account is signed in, even
  // before `reset` has run.
  const verify = (state: HostState) =>
    state === active &&
    state.revision === revision &&
    owner() === state.owner &&
    snapshot()?.generation === state.generation

  async function ensure(): Promise<HostState> {
    const id = owner()
    const key = ownerKey(id)
    // Callers that arrive during a start share its promise, so no second child is spawned.
    if (active && active.owner === id) return active.ready
    // A failed shutdown of the last account's host must not block this one.
    await reset().catch(() => {})
    const check = () => {
      if (owner() !== id) throw new Failure('账号已变化，请重新进入生意帮手')
    }
    const found = () => (active && active.owner === id ? active.ready : null)
    check()
    await checkRuntime(runtimeRoot)
    const other = found()
    if (other) return other
    const home = accountHome(shell.folders.userData, key)
    await mkdir(join(home, 'workspace'), { recursive: true, mode: 0o700 }).catch(cause => {
      throw new Failure('生意帮手启动失败，请重试', { cause })
    })
    check()
    // Looked up again because a parallel call may have started this account's host during `mkdir`.
    // Nothing waits between this look and `active = state` in `start`, so just one call starts it.
    return found() ?? start(home, id ?? '', key)
  }

  function start(home: string, id: string, key: string): Promise<HostState> {
    const state: HostState = {
      owner: id,
      key,
      home,
      revision,
      generation: snapshot()?.generation,
      ready: new Promise(() => {}),
      child: null,
      watchdog: null,
      startupFailure: null,
      requests: pendingTable(),
      mentorResources: new Set(),
      media: new Map(),
      models: new Map(),
      origin: '',
      entrance: '',
      partition: shell.partition(partitionName(key)),
      view: null,
      viewReady: null,
      tourToken: null,
      hasTourStyle: false,
      launcher: null,
      sockets: new Set(),
    }
    // Set before `launch`, because a failed launch runs `closed`, which clears `active` and
    // reports the failure only for the active state.
    active = state
    state.ready = new Promise((resolve, reject) => {
      const settle = { resolve: () => resolve(state), reject }
      try {
        launch(state, settle)
      } catch {
        // `spawn` throws without memory for another process; there is no child to end then.
        neverStarted(state, settle)
      }
    })
    // Avoids an unhandled rejection when no caller is waiting any more.
    state.ready.catch(() => {})
    return state.ready
  }

  function launch(state: HostState, settle: Settle) {
    const log = createWriteStream(join(state.home, 'host.log'), { flags: 'a', mode: 0o600 })
    // A stream error without a listener would be thrown in the main process; a log that can't be
    // written must not do that.
    log.on('error', () => {})
    const child = spawn(
      executable,
      ['--expose-internals', join(hostRoot, 'host-entry.mjs'), runtimeRoot, join(hostRoot, 'privacy.patch.yml')],
      {
        cwd: join(state.home, 'workspace'),
        env: launchEnvironment(state.home, {
          root: runtimeRoot,
          desktop: shell.program.executable,
          entry: shell.program.packaged ? null : shell.program.entry,
          executable,
        }),
        stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
        windowsHide: true,
      },
    )
    state.child = child
    state.watchdog = createStartupWatchdog({
      onTimeout: () => failStart(state, settle, '生意帮手启动超时，请重试'),
    })
    for (const stream of [child.stdout, child.stderr]) stream?.on('data', part => log.write(part))
    child.on('error', () => {
      // Without a pid no child exists. With one, the host stays active until `close`, and the
      // rejection has an effect only while it is starting.
      if (child.pid === undefined) return neverStarted(state, settle)
      state.watchdog?.stop()
      settle.reject(new Failure('生意帮手运行时启动失败'))
    })
    child.once('close', () => {
      log.end()
      closed(state, settle)
    })
    child.on('message', message => parts.onMessage(state, message, settle))
  }

  /** A child that never started emits no `close` event. */
  function neverStarted(state: HostState, settle: Settle) {
    state.startupFailure ??= '生意帮手运行时启动失败'
    settle.reject(new Failure('生意帮手运行时启动失败'))
    closed(state, settle)
  }

  function closed(state: HostState, settle: Settle) {
    state.watchdog?.stop()
    // After a `reset` the state is no longer active, so a planned end neither disposes twice nor
    // reports a failure.
    if (state === active) {
      parts.removeView(state)
      active = null
      disposals(() => dispose(state)).catch(() => {})
      onFailure(state.startupFailure ?? '生意帮手运行时已停止，请重新打开')
    }
    state.requests.failAll(new Failure('生意帮手运行时已停止'))
    settle.reject(new Failure('生意帮手启动失败，请重试'))
  }

  function failStart(state: HostState, settle: Settle, sentence: string, ends: 'told' | 'itself' = 'told') {
    settle.reject(new Failure(sentence))
    state.watchdog?.stop()
    // `closed` reports this sentence once the child has gone. The first one stays, so a later
    // timeout doesn't replace the original cause.
    state.startupFailure ??= sentence
    const { child } = state
    if (ends === 'told') child?.kill()
    // A child that ignores the signal would block every later start.
    setTimeout(() => child?.kill('SIGKILL'), LAST_WORK_MS).unref()
  }

  function reset(): Promise<void> {
    if (active) parts.overtake()
    revision++
    const state = active
    // Cleared before anything waits, so `verify` refuses the old state during the whole shutdown.
    active = null
    if (!state) return disposals.idle()
    parts.removeView(state)
    return disposals(() => dispose(state))
  }

  async function dispose(state: HostState): Promise<void> {
    await saveDrafts(state)
    state.watchdog?.stop()
    parts.removeView(state)
    state.requests.failAll(new Failure('账号已切换，请重新进入生意帮手'))
    for (const abort of state.media.values()) abort.abort()
    state.launcher?.close()
    // Iterates over a copy, since closing may run the `onClose` that takes the socket out of this
    // set.
    for (const socket of [...state.sockets]) socket.close(1008)
    state.sockets.clear()
    for (const abort of state.models.values()) abort.abort()
    // Both run to their end even if one fails, so a partition that can't be cleared doesn't leave
    // the child unattended.
    await Promise.allSettled([endChild(state), signOut(state)])
  }

  return {
    get active() {
      return active
    },
    ensure,
    verify,
    failStart,
    reset,
    async saveDrafts() {
      if (active) await saveDrafts(active)
    },
  }
}

/**
 * Settles the `ready` promise of one start. The first call decides, and later ones do nothing.
 */
export type Settle = { resolve(): void; reject(error: Error): void }

/** Has the page save the last typed words, which only a running child can take. */
async function saveDrafts({ view }: HostState): Promise<void> {
  if (!view || view.page.closed) return
  const saved = view.page.run('globalThis.morviaSaveDrafts?.()')
  // Waits 1000 ms at most for the page, because `dispose` can't go on before; a late or failed
  // save is only logged.
  await within(DRAFTS_MS, saved, () => new Error('the page has not answered')).catch(error =>
    console.warn('生意帮手的草稿未能保存', messageOf(error)),
  )
}

async function signOut({ partition, view }: HostState): Promise<void> {
  view?.page.close()
  await partition.clearCookies()
}

async function endChild(state: HostState): Promise<void> {
  const { child } = state
  // For a child that never ran or has already ended, waiting for `close` could take the full 6
  // seconds for nothing.
  if (!child || child.pid === undefined || child.exitCode !== null || child.signalCode !== null) return
  await new Promise<void>(resolve => {
    const timer = setTimeout(() => {
      child.kill('SIGKILL')
      resolve()
    }, LAST_WORK_MS)
    child.once('close', () => {
      clearTimeout(timer)
      resolve()
    })
    // Over the open channel the child can be asked to shut down; without a channel only a signal
    // reaches it.
    if (child.connected) sendTo(state, { kind: 'shutdown' })
    else child.kill()
  })
}
