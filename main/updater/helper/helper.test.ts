/*
 * Runs the update helper against machines in temporary folders, with real file operations and real
 * processes for the fake program. An event emitter stands in for the connection between program
 * and helper: `start` attaches the helper to it, and `update` sends the messages of a whole
 * update. The tests then compare exit code, receipt, running version and leftover staging folders.
 * Refused plans also go straight to `prepare`, because the helper reports a bare "failed" without
 * the reason. The retries of the Windows installer are tested alone, on a simulated clock.
 */
import { EventEmitter, once } from 'node:events'
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { messageOf } from '#common/failure.ts'
import { createMachine, type Machine, settings } from './fixture.ts'
import { type HelperOptions, runHelper, runWindowsInstaller } from './index.ts'
import { prepare } from './preparation.ts'

/**
 * The fake program returns this user id in its acknowledgement, and the launcher accepts no other.
 */
const credentials = { user: { id: 'u1', phone_masked: '' }, refresh_token: 'r', access_token: 'a', expires_at: 1 }

async function machine(...options: Parameters<typeof createMachine>) {
  const made = await createMachine(...options)
  // Registered for each machine, so a started program is killed and its folder removed even when
  // an expectation fails.
  onTestFinished(made.remove)
  return made
}

/** Starts the helper. `channel` is the program's end of their connection. */
function start({ system }: Pick<Machine, 'system'>) {
  const files = mkdtempSync(join(tmpdir(), 'morvia-helper-'))
  onTestFinished(() => rmSync(files, { recursive: true }))
  // The helper reads its settings from this folder when "prepare" arrives. They must contain the
  // public key that belongs to the fixture's signature.
  writeFileSync(join(files, 'release-config.json'), JSON.stringify(settings))
  const channel = new EventEmitter()
  const said: unknown[] = []
  // `Object.assign` returns the emitter itself, so both directions share it: "message" and
  // "disconnect" go to the helper; "ready", "armed", "failed" and "exit" come from it.
  const process = Object.assign(channel, {
    // The helper waits for `done` before it goes on; without that call it would never exit after
    // "failed".
    send({ type }: { type: string }, _: unknown, __: unknown, done: () => void) {
      said.push(type)
      channel.emit(type)
      done()
      return true
    },
    // Only reports the code. The test process lives on, and so does any helper code after its call
    // to `exit`.
    exit: (code: number) => channel.emit('exit', code),
  })
  runHelper({ system, files, process: process as unknown as HelperOptions['process'] })
  // Listens before the first message is sent, so that an early exit isn't missed.
  return { channel, said, ended: once(channel, 'exit').then(([code]) => code as number) }
}

/** A complete update without failures. */
async function update(target: Machine) {
  const { channel, said, ended } = start(target)
  channel.emit('message', { type: 'prepare', plan: target.plan })
  await once(channel, 'ready')
  // The second "commit" has to be ignored, or "armed" would be said twice. The disconnect that
  // follows must not stop an update that is already committed.
  for (const _ of [1, 2]) channel.emit('message', { type: 'commit', credentials })
  channel.emit('disconnect')
  const code = await ended
  return { code, said }
}

const both = ['win32', 'darwin'] as const

test.each(both)('%s: the new version takes the place of the old one and its session', async platform => {
  const target = await machine(platform)
  // Two runs find busy files and the third succeeds. On macOS no installer runs and the codes stay
  // unused.
  target.codes.push(2, 2)
  expect(await update(target)).toEqual({ code: 0, said: ['ready', 'armed'] })
  expect(target.running()[0]).toBe('1.1.0')
  expect(target.receipt()).toMatchObject({ status: 'completed', loginPreserved: true, version: '1.1.0' })
  expect(target.stages()).toEqual([])
  // Detaching the image is the last tool call of the preparation, and the installation on macOS
  // only renames folders.
  if (platform === 'darwin') expect(target.calls.at(-1)).toBe(`hdiutil detach ${target.image}`)
})

test.each(both)('%s: a version that does not start gives way to the one before it', async platform => {
  const target = await machine(platform, { broken: true })
  expect((await update(target)).code).toBe(1)
  expect(target.running()[0]).toBe('1.0.0')
  const reason = 'INSTALL_OR_STARTUP_FAILED'
  expect(target.receipt()).toMatchObject({ status: 'rolled-back', reason, loginPreserved: true, version: '1.1.0' })
  // After a rollback the staging folder stays, with the version that failed inside it.
  const [stage = ''] = target.stages()
  expect(existsSync(join(dirname(target.plan.installRoot), stage, 'failed-application'))).toBe(true)
})

test.each(both)(
  '%s: without the cloud nothing confirms the session, and the old version runs all the same',
  async platform => {
    // `offline` makes the old version exit only when it is handed a session. The rollback's first
    // launch therefore fails, and the start without a session succeeds.
    const target = await machine(platform, { broken: true }, { offline: true })
    expect((await update(target)).code).toBe(1)
    // The helper doesn't wait for a program that it starts without a session, so the file with the
    // running version may appear after the helper's exit.
    await vi.waitFor(() => expect(target.running()[0]).toBe('1.0.0'))
    const reason = 'ROLLBACK_OR_STARTUP_FAILED'
    expect(target.receipt()).toMatchObject({ status: 'failed', reason, backupRetained: true })
  },
)

// Each row gives the end of the test's name, a change made just before the installer runs, and the
// expected part of the receipt.
test.each<[string, (root: string, stage: string) => void, object]>([
  ['brings the old version back', () => {}, { status: 'rolled-back' }],
  [
    'brings it back into a folder that can’t be moved',
    (root, stage) => {
      // The folder that isn't empty blocks the rename of the installation, so the backup is copied
      // over it instead. The deleted executable shows that the copy took place, since the old
      // version couldn't start without it.
      rmSync(join(root, 'Morvia AI.exe'))
      mkdirSync(join(stage, 'failed-application/in the way'), { recursive: true })
    },
    { status: 'rolled-back' },
  ],
  [
    'has taken the copy with it, and that is admitted',
    (_, stage) => rmSync(join(stage, 'previous'), { recursive: true }),
    { status: 'failed', reason: 'INSTALL_OR_STARTUP_FAILED', backupRetained: true },
  ],
])('an installer that fails %s', async (_, spoil, receipt) => {
  const target = await machine('win32')
  const { installer } = target.system
  target.codes.push(1)
  // By the time the installer is called, the backup is complete, so `spoil` can damage it or the
  // installation. The exit code 1 pushed above then fails the run without a retry.
  target.system.installer = (file, root) => {
    for (const stage of target.stages()) spoil(root, join(dirname(root), stage))
    return installer(file, root)
  }
  await update(target)
  expect(target.receipt()).toMatchObject(receipt)
  if (target.receipt().status === 'rolled-back') expect(target.running()[0]).toBe('1.0.0')
})

test('a disk that takes no receipt doesn’t keep the program from coming back', async () => {
  const target = await machine('win32')
  // A file can't be renamed onto a folder, so each attempt to write the receipt fails.
  mkdirSync(join(target.plan.cache, 'last-update.json'))
  await update(target)
  expect(target.running()[0]).toBe('1.1.0')
})

/**
 * Each row holds the expected error, the platform, a change to the machine and, if needed, changes
 * to the new version's manifest. What the change returns is merged into the plan; undefined leaves
 * the plan as it is.
 */
const refusals: [string, 'win32' | 'darwin', (target: Machine) => unknown, object?][] = [
  ['INVALID_PLAN', 'win32', () => ({ arch: 'arm64' })],
  ['INVALID_PLAN', 'win32', () => ({ parentPid: 1 })],
  ['INVALID_PACKAGE', 'win32', () => ({ currentVersion: '1.1.0' })],
  ['INVALID_PACKAGE', 'win32', ({ plan }) => appendFileSync(plan.file, '!')],
  ['更新发布校验失败', 'win32', ({ plan }) => ({ release: { ...plan.release, version: '1.2.0' } })],
  ['INVALID_INSTALL_ROOT', 'win32', ({ plan }) => ({ userData: join(plan.installRoot, 'resources') })],
  ['INVALID_INSTALL_ROOT', 'win32', ({ plan }) => ({ cache: dirname(plan.cache) })],
  ['INVALID_INSTALL_ROOT', 'win32', ({ plan }) => ({ executable: plan.file })],
  [
    'INVALID_INSTALL_ROOT',
    'win32',
    ({ plan: { installRoot } }) => {
      // The old path still leads to the installation, but its real path now ends in ` 2` and
      // differs from the plan.
      renameSync(installRoot, `${installRoot} 2`)
      symlinkSync(`${installRoot} 2`, installRoot)
    },
  ],
  ['INVALID_CURRENT_APPLICATION', 'win32', () => ({ currentVersion: '0.9.0' })],
  [
    'INVALID_WINDOWS_APPLICATION',
    'win32',
    ({ plan }) => ({ executable: join(plan.installRoot, 'resources/Morvia AI.exe') }),
  ],
  [
    'INSTALL_APPLICATION_FIRST',
    'darwin',
    ({ plan: { installRoot } }) => {
      // The name now ends in `.app2`. The plan's executable has to move along, or the earlier path
      // check would refuse with INVALID_INSTALL_ROOT.
      renameSync(installRoot, `${installRoot}2`)
      return { installRoot: `${installRoot}2`, executable: join(`${installRoot}2`, 'Contents/MacOS/Morvia AI') }
    },
  ],
  ['WRONG_BUNDLE', 'darwin', () => {}, { testLoginPackage: true }],
  ['WRONG_BUNDLE', 'darwin', () => {}, { version: '1.0.9' }],
  ['MOUNT_FAILED', 'darwin', ({ system }) => void Object.assign(system, { run: async () => '[{}]' })],
]

test.each(refusals)(
  '%s (%s) refuses an update before anything is replaced',
  async (name, platform, spoil, released) => {
    const target = await machine(platform, released)
    // The change is applied once, and both the direct call and the helper get the resulting plan.
    const plan = Object.assign({}, target.plan, spoil(target))
    const [leftovers, { signal }] = [{ stage: null, mount: null }, new AbortController()]
    expect(await prepare(plan, { system: target.system, settings, leftovers, signal }).catch(messageOf)).toBe(name)

    const { channel, said, ended } = start(target)
    channel.emit('message', { type: 'prepare', plan })
    expect([await ended, said]).toEqual([1, ['failed']])
    // The direct call above leaves its staging folder; the helper removes its own.
    expect(target.stages()).toHaveLength(leftovers.stage ? 1 : 0)
    // The bundle is checked while the image is mounted, so the helper must detach it when giving
    // up.
    if (name === 'WRONG_BUNDLE') expect(target.calls.at(-1)).toBe(`hdiutil detach ${target.image}`)
  },
)

test('a program that loses interest finds no trace of the preparation', async () => {
  const target = await machine('win32')
  const prepared = start(target)
  prepared.channel.emit('message', { type: 'prepare', plan: target.plan })
  await once(prepared.channel, 'ready')
  expect(target.stages()).toHaveLength(1)
  prepared.channel.emit('disconnect')
  expect(await prepared.ended).toBe(1)

  const preparing = start(target)
  preparing.channel.emit('message', { type: 'prepare', plan: target.plan })
  // Asks every millisecond, to disconnect as soon as the staging folder appears, while the copy
  // may still be running.
  await vi.waitFor(() => expect(target.stages()).toHaveLength(1), { interval: 1 })
  preparing.channel.emit('disconnect')
  expect(await preparing.ended).toBe(1)
  expect(target.stages()).toEqual([])
})

// Runs after failed tests too, so a simulated clock never reaches the tests with real processes.
afterEach(() => void vi.useRealTimers())

// The last column is the simulated time. Each busy run is followed by a pause of 500 ms, including
// the twentieth: 20 × 500 = 10,000. The code null stands for an installer that never exits and is
// stopped after 600,000 ms.
test.each([
  ['INSTALL_FAILED', [2, 1], 500],
  ['APPLICATION_FILES_STILL_BUSY', Array(20).fill(2), 10_000],
  ['INSTALL_TIMEOUT', [null], 600_000],
])('the silent installer ends with %s', async (name, codes, ms) => {
  vi.useFakeTimers()
  const began = Date.now()
  const system = {
    installer() {
      const child = Object.assign(new EventEmitter(), { kill: () => true })
      const code = codes.shift()
      // Deferred, because the exit listener is attached only after `installer` has returned.
      if (code !== null) queueMicrotask(() => child.emit('exit', code))
      return child as never
    },
  }
  // The error is caught before the clock moves, so the rejection is never unhandled.
  const outcome = runWindowsInstaller('/i.exe', '/programs', system).catch(messageOf)
  await vi.runAllTimersAsync()
  expect([await outcome, Date.now() - began]).toEqual([name, ms])
})
