/*
 * Tests the Windows handling of terminal handles and its installation over a runtime. The first
 * two tests adapt a stub handle whose operations write to one shared log, so that both the calls
 * and their order can be compared. The third builds a small runtime in a temporary folder and
 * installs over it in stages, from no packages at all to a patched class.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { builtIn } from '#common/agent/names.ts'
import { adaptWindowsTerminalHandle, installWindowsTerminalLifecycle, type TerminalHandle } from './windows-terminal.ts'

function made(terminal: Partial<TerminalHandle['terminal']> = {}) {
  const log: string[] = []
  // Shared by `isAlive` and the stubbed stop: the shell counts as alive until that stop has run,
  // and only then may the adapted stop let go of the terminal.
  let alive = true
  const handle: TerminalHandle = {
    terminal: { onData: () => ({ dispose() {} }), kill: () => void log.push('kill'), ...terminal },
    inspector: {
      snapshot: () => ({ tree: pid => [{ pid, started: 'noon' }] }),
      isAlive: () => alive,
    },
    exited: false,
    graceMs: 5000,
    done: new Promise(() => {}),
    descendants: () => [],
    stopShellWindows: async () => {
      // Reads the identity when the stop runs, so the log shows whether it had been captured by
      // then.
      log.push(`stop ${handle.rootIdentity?.pid}`)
      alive = false
    },
    forceStopShell: () => void log.push('force'),
  }
  return { handle, log }
}

test('a shell whose id is published late is stopped by its identity, and its terminal let go', async () => {
  const { handle, log } = made()
  // Adapting replaces the operations on the handle itself, so the original has to be kept
  // beforehand for the comparison.
  const stop = handle.stopShellWindows
  expect(adaptWindowsTerminalHandle(handle, 'linux').stopShellWindows).toBe(stop)
  adaptWindowsTerminalHandle(handle, 'win32')
  const adapted = handle.stopShellWindows
  expect(adaptWindowsTerminalHandle(handle, 'win32').stopShellWindows).toBe(adapted)
  // The stop looks again about every 25 ms, so an id published after 60 ms is found at roughly the
  // third look, far within the 5000 ms of grace.
  setTimeout(() => {
    handle.terminal.pid = 7
  }, 60)
  await handle.stopShellWindows()
  expect(log).toEqual(['stop 7', 'kill'])
  expect(handle.rootIdentity).toEqual({ pid: 7, started: 'noon' })
})

test('without an identity nothing is killed by its id: only the terminal itself is let go, once', async () => {
  const close = vi.fn()
  const kill = vi.fn()
  const deferred = [1, 2]
  // With `ready` false and both `close` and `agent.kill` present, the release empties `deferred`
  // and calls these two instead of the terminal's own `kill`.
  const { handle, log } = made({ ready: false, deferred, close, agent: { kill } })
  // No id ever appears here, so the stop waits out the whole grace period.
  handle.graceMs = 30
  adaptWindowsTerminalHandle(handle, 'win32')
  await handle.stopShellWindows()
  handle.forceStopShell()
  handle.forceStopShell()
  // Neither 'force' nor 'kill' is logged: without an identity the original forced stop isn't
  // reached, and the second forced call finds the terminal already released.
  expect(log).toEqual(['stop undefined'])
  expect([deferred.length, close.mock.calls.length, kill.mock.calls.length]).toEqual([0, 1, 1])
})

test('only reviewed files of the runtime are adapted', async () => {
  const root = mkdtempSync(join(tmpdir(), 'terminal-'))
  const write = (path: string, text: string) => {
    mkdirSync(dirname(join(root, 'vav', path)), { recursive: true })
    writeFileSync(join(root, 'vav', path), text)
  }
  try {
    expect(await installWindowsTerminalLifecycle(root, 'win32')).toBe(false)
    const subprocess = builtIn('vav-subprocess-local')
    write(`${subprocess}/plugin.json`, '{"version":"0.2.1-rc.5"}')
    // One package alone isn't enough: the absent one has the version null, which is in no list of
    // accepted versions.
    await expect(installWindowsTerminalLifecycle(root, 'win32')).rejects.toThrow('requires upstream version review')
    expect(await installWindowsTerminalLifecycle(root, 'linux')).toBe(false)

    write('pseudo-terminal/plugin.json', '{"version":"1.2.0-beta.15"}')
    const files = [`${subprocess}/index.mjs`, 'pseudo-terminal/windows-terminal.js', 'pseudo-terminal/windows-agent.js']
    const text = 'export class LocalSubprocessRuntime { async spawnTerminal() { return {} } }'
    for (const file of files) write(file, text)
    const digest = createHash('sha256').update(text).digest('hex')
    const digests = Object.fromEntries(files.map(file => [file, digest]))
    // The first file still matches, so the error must name the second.
    const changed = { ...digests, [files[1] ?? '']: 'other' }
    await expect(installWindowsTerminalLifecycle(root, 'win32', changed)).rejects.toThrow(
      `Windows terminal lifecycle asset changed: ${files[1]}`,
    )
    expect(await installWindowsTerminalLifecycle(root, 'win32', digests)).toBe(true)
    // The repeated import yields the same class, whose prototype is already wrapped, so it isn't
    // wrapped twice.
    expect(await installWindowsTerminalLifecycle(root, 'win32', digests)).toBe(true)
    const { LocalSubprocessRuntime } = await import(join(root, 'vav', files[0] ?? ''))
    // The stub's empty handle has no terminal; that it is refused proves that `spawnTerminal` now
    // passes through the adaptation.
    await expect(new LocalSubprocessRuntime().spawnTerminal()).rejects.toThrow('contract changed')
  } finally {
    rmSync(root, { recursive: true })
  }
})
