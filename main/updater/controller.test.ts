/*
 * Drives the updater from the check to the hand-over in temporary folders. The feed and the
 * installer come from a fake `fetch`, but the update helper is a real child process: a small
 * script that writes down each message it gets and answers as the test wants. State changes and
 * hook calls are collected in arrays, so that tests can compare their order. Tests that provoke a
 * failure after the helper has started wait until its process is gone.
 */
import { mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { UpdateState } from '#common/bridge/index.ts'
import { Failure, messageOf } from '#common/failure.ts'
import { runtimeExecutable } from '../helper/runtime.ts'
import { sha } from '../web-resources/contract.ts'
import { createUpdater, type UpdateHooks } from './controller.ts'
import { createReleaseKey, signedRelease } from './fixture.ts'
import type { HelperPlan } from './helper/contract.ts'
import { RELEASE_CONFIG } from './manifest.ts'
import shipped from './release-config.json' with { type: 'json' }
import { thisSystem } from './system.ts'

const key = createReleaseKey()
/**
 * The shipped configuration with only the public key exchanged, so that releases signed with the
 * key made above can be verified.
 */
const config = { ...shipped, updatePublicKey: key.publicKey }
const installer = Buffer.alloc(1000, 'setup')
const file = 'morvia-v1.10.0-win-x64.exe'
/**
 * Size and digest are taken from the very bytes that the fake `fetch` serves, so the download
 * matches its entry in the feed.
 */
const row = { file, url: config.downloadBaseUrl + file, bytes: installer.length, sha256: sha(installer) }
const artifacts = [{ platform: 'win32', arch: 'x64', format: 'exe', ...row }]
const feed = (version = '1.10.0', more: object = {}) =>
  JSON.stringify(signedRelease(config, key, { version, artifacts }, more))

let home = ''
beforeEach(() => {
  // The system's temporary folder may be reached through a link, as on macOS. Resolving it keeps
  // the exact path comparisons below true even if a path gets resolved on its way through the
  // updater.
  home = realpathSync(mkdtempSync(join(tmpdir(), 'morvia-updater-')))
})
afterEach(() => {
  vi.useRealTimers()
  rmSync(home, { recursive: true, maxRetries: 5 })
})

type Answer = (signal: AbortSignal | null | undefined) => Response | Promise<Response>

/** An installed version 1.9.0. Its fake helper records all messages and answers them as `says` determines. */
function installed(options: {
  answer?: Answer
  says?: { prepare?: string; commit?: string }
  hooks?: Partial<UpdateHooks>
  packaged?: boolean
  version?: string
}) {
  const { answer = () => new Response(feed()), says = {}, packaged = true, version = '1.9.0' } = options
  const program = join(home, '程序 1')
  const files = join(home, 'files')
  const runtimeRoot = join(home, 'runtime')
  const heard = join(home, 'heard')
  const engine = runtimeExecutable(runtimeRoot)
  for (const folder of [program, join(files, 'updater'), dirname(engine), join(home, 'data')])
    mkdirSync(folder, { recursive: true })
  writeFileSync(join(program, 'Morvia AI.exe'), '')
  writeFileSync(join(files, RELEASE_CONFIG), JSON.stringify(config))
  // The runtime's executable is a shell script that starts the Node running the tests. `exec`
  // replaces the shell, so the helper's process id is that of the script itself.
  writeFileSync(engine, `#!/bin/sh\nexec "${process.execPath}" "$@"\n`)
  const answers = JSON.stringify({ prepare: 'ready', commit: 'armed', ...says })
  // The message is logged before anything else happens, so even a helper that exits at once leaves
  // its process id. On `failed` it exits from the callback of `send`, after the answer has gone
  // out.
  writeFileSync(
    join(files, 'updater/helper.mjs'),
    `import { appendFileSync } from 'node:fs'
    process.on('message', message => {
      appendFileSync(${JSON.stringify(heard)}, JSON.stringify({ ...message, pid: process.pid }) + '\\n')
      const type = ${answers}[message.type]
      if (type === 'exit') process.exit(1)
      if (type) process.send({ type }, () => type === 'failed' && process.exit(1))
      // After "commit", the helper keeps running when the program ends.
      else setTimeout(() => {}, 20_000)
    })`,
  )

  const states: UpdateState[] = []
  const steps: string[] = []
  const step = (name: string) => async () => void steps.push(name)
  const updater = createUpdater({
    shell: {
      program: { packaged, executable: join(program, 'Morvia AI.exe'), entry: null, resources: files },
      folders: { appData: home, downloads: home, home, temp: home, userData: join(home, 'data') },
      fetch: async (input, init) =>
        String(input).endsWith('release.json') ? answer(init?.signal) : new Response(installer),
    },
    system: { ...thisSystem, platform: 'win32', arch: 'x64' },
    version,
    runtimeRoot,
    files,
    hooks: {
      notify: state => void states.push(state),
      prepareRenderer: step('saved'),
      quiesce: step('at rest'),
      credentials: async () => null,
      quit: () => void steps.push('quit'),
      ...options.hooks,
    },
  })
  // The log has one JSON object per line, and `filter` drops the empty piece after the last line
  // break. Before a helper has heard anything there is no file, and reading throws.
  const messages = () =>
    readFileSync(heard, 'utf8')
      .split('\n')
      .filter(Boolean)
      .map(line => JSON.parse(line) as { type: string; plan: HelperPlan; pid: number })
  return { updater, states, steps, messages, program, statuses: () => states.map(({ status }) => status) }
}

const untrusted = '更新信息校验失败，请稍后重试'
const unreachable = '暂时无法连接更新服务，请稍后重试'
const failed = (error: string) => ({ status: 'error', errorPhase: 'check', error })
/**
 * Spaces after the JSON change its size but not its meaning, which lets the table test the limit
 * itself: 65,536 still passes and 65,537 doesn't.
 */
const padded = (bytes: number) => feed().padEnd(bytes)

test.each<[string, Answer, object, string?]>([
  ['a newer version', () => new Response(feed()), { status: 'available', version: '1.10.0' }],
  ['a feed as large as it may be', () => new Response(padded(65_536)), { status: 'available', version: '1.10.0' }],
  ['a feed that is too large', () => new Response(padded(65_537)), failed(untrusted)],
  ['the same version', () => new Response(feed('1.9.0', { artifacts: [] })), { status: 'current' }],
  ['no installer for this machine', () => new Response(feed('1.10.0', { artifacts: [] })), { status: 'unavailable' }],
  ['a page in place of the feed', () => new Response('<html>'), failed(untrusted)],
  ['a candidate that looks for updates', () => new Response(feed()), failed(untrusted), '1.9.0-rc.1'],
  ['a service in trouble', () => new Response('', { status: 503 }), failed('更新服务暂不可用，请稍后重试')],
  ['no connection', () => Promise.reject(new TypeError('fetch failed')), failed(unreachable)],
])('a check meets %s', async (_, answer, found, version = '1.9.0') => {
  const { updater } = installed({ answer, version })
  expect(await updater.check(true)).toEqual({ currentVersion: version, manual: true, ...found })
})

test('whoever asks while a check runs joins it, and after 20 seconds both hear that it took too long', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Settles only when the updater aborts the request, and then with the signal's own reason, as a
  // real `fetch` would.
  const answer: Answer = signal =>
    new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))
  const { updater, states } = installed({ answer })
  const checks = [updater.check(), updater.check(true)]
  // Once both timers are pending, the clock may jump. Timers set after the jump would count their
  // whole delay from the new time.
  await vi.waitFor(() => expect(vi.getTimerCount()).toBe(2))
  vi.advanceTimersByTime(20_000)
  // The first caller didn't ask manually but hears `manual: true` as well: the second one raises
  // the running check, which shows as the second `checking` state.
  const late = { currentVersion: '1.9.0', manual: true, ...failed('检查更新超时，请稍后重试') }
  expect(await Promise.all(checks)).toEqual([late, late])
  expect(states.map(({ status, manual }) => `${status} ${manual}`)).toEqual([
    'checking false',
    'checking true',
    'error true',
  ])
})

test('a program that is not installed asks no feed and installs nothing', async () => {
  const answer = vi.fn(() => new Response(feed()))
  const { updater, statuses } = installed({ answer, packaged: false })
  await updater.check(true)
  // The empty call list shows that `idle` was reached without a request.
  expect([statuses(), answer.mock.calls]).toEqual([['checking', 'idle'], []])
  await expect(updater.install()).rejects.toThrow('请先检查是否有新版本')
  expect(updater.snapshot().status).toBe('idle')
})

test('an update is downloaded, prepared, and handed over once the work is saved', async () => {
  const credentials = {
    user: { id: 'u1', phone_masked: '138' },
    refresh_token: 'r',
    access_token: 'a',
    expires_at: 1,
  }
  const { updater, states, steps, statuses, messages, program } = installed({
    hooks: { credentials: async () => credentials },
  })
  await updater.check()
  const both = [updater.install(), updater.install()]
  // During an installation a check only reports the state that is there; it must not replace the
  // download's progress.
  expect((await updater.check(true)).status).toBe('downloading')
  await Promise.all(both)

  // The first two states, `checking` and `available`, belong to the check. With the five listed
  // here that makes the seven counted at the end.
  expect(states.slice(2).map(({ status, progress }) => `${status} ${progress}`)).toEqual([
    'downloading 0',
    'downloading 100',
    'preparing 100',
    'saving 100',
    'installing 100',
  ])
  expect(steps).toEqual(['saved', 'at rest', 'quit'])
  const cache = join(home, 'data/updates')
  const [prepare, commit, ...more] = messages()
  expect(prepare).toMatchObject({
    type: 'prepare',
    plan: {
      release: JSON.parse(feed()),
      file: join(cache, file),
      cache,
      currentVersion: '1.9.0',
      parentPid: process.pid,
      platform: 'win32',
      arch: 'x64',
      installRoot: program,
      executable: join(program, 'Morvia AI.exe'),
      userData: join(home, 'data'),
    },
  })
  expect([commit, more]).toMatchObject([{ type: 'commit', credentials }, []])

  // The program is ending: a second click must not start a second helper.
  await updater.install()
  await updater.check(true)
  expect([statuses().length, messages().length]).toEqual([7, 2])
})

const noSpace = Object.assign(new Error('ENOSPC: no space left on device'), { code: 'ENOSPC' })
const changing = new Failure('账号状态正在变化，请稍后重试', { code: 'AUTH_STATE_CHANGING' })
/**
 * Fails on the first call only and gives null afterwards, so a second try gets through with the
 * same hooks.
 */
const once = (error: Error) => vi.fn(async () => null as never).mockRejectedValueOnce(error)

test.each<[string, Parameters<typeof installed>[0], string]>([
  ['the helper refuses', { says: { prepare: 'failed' } }, '无法准备更新，请确认安装位置可写且磁盘空间充足'],
  ['the helper dies', { says: { prepare: 'exit' } }, '更新助手启动失败，请重试'],
  [
    'work can not be saved',
    { hooks: { prepareRenderer: once(new Error('当前工作未能保存，请先保存后重试')) } },
    '当前工作未能保存，请先保存后重试',
  ],
  ['the account changes', { hooks: { credentials: once(changing) } }, changing.message],
  ['the disk is full', { hooks: { quiesce: once(noSpace) } }, '无法准备更新，请检查安装位置和磁盘空间后重试'],
])('when %s the program goes on, and a second try may succeed', async (_, trouble, error) => {
  const { updater, steps, messages } = installed(trouble)
  await updater.check()
  expect(await updater.install().catch(messageOf)).toBe(error)
  expect(updater.snapshot()).toMatchObject({ status: 'error', errorPhase: 'install', manual: true, error })
  expect([updater.locked(), steps.includes('quit')]).toEqual([false, false])
  await ended(messages()[0]?.pid)

  // Called for its side effect: it overwrites the helper script in the same folder with one that
  // answers properly. The updater under test is still the first one.
  installed({})
  await updater.install()
  expect(steps.at(-1)).toBe('quit')
})

test('a helper that is silent after it got the session is ended, or it would meet the next one', async () => {
  const { updater, messages } = installed({ says: { commit: '' } })
  await updater.check()
  // Faked only now, so that the check before ran on the real clock and the limit on the helper's
  // answer falls under the fake one.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const outcome = updater.install().catch(messageOf)
  // Unlike `vi.waitFor` this doesn't advance the fake clock.
  await expect.poll(() => updater.snapshot().status).toBe('installing')
  vi.advanceTimersByTime(10_000)
  expect(await outcome).toBe('更新准备超时，请重试')
  vi.useRealTimers()
  await ended(messages()[0]?.pid)
})

/**
 * Signal 0 only asks whether the process exists; the call throws `ESRCH` once it is gone. On POSIX
 * systems the default 0 means the caller's own process group, so a missing id makes the wait fail
 * instead of pass.
 */
async function ended(pid = 0) {
  await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow('ESRCH'))
}
