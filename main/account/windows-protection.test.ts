/*
 * Checks `dpapi` without PowerShell: `standIn` injects a spawn function that starts Node on a
 * small script and records what was asked for. The cases follow one call from the request on stdin
 * to the decoded answer, then cover unusable answers, refusals before any start, and the timeout.
 * Each failure has to reject with the same code, status and message.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { afterEach, expect, test, vi } from 'vitest'
import type { Spawn } from '#platform/node/index.ts'
import { dpapi } from './windows-protection.ts'

const refused = { code: 'AUTH_STORAGE_UNAVAILABLE', status: 503, message: '登录存储暂不可用，请稍后重试。' }

/** Runs `script` with Node in place of PowerShell. */
function standIn(script: string) {
  const started: { program: string; args: string[]; child: ChildProcess }[] = []
  const start: Spawn = (program, args, options) => {
    const child = spawn(process.execPath, ['-e', script], options)
    started.push({ program, args, child })
    return child
  }
  return { started, options: { spawn: start, platform: 'win32' } }
}

afterEach(() => void vi.useRealTimers())

test('the data travels through the pipes only', async () => {
  // The request is echoed to stderr too, so the test also shows that stderr doesn't end up in the
  // result.
  const { started, options } = standIn(`
    let text = ''
    process.stdin.on('data', chunk => (text += chunk)).on('end', () => {
      const { operation, data } = JSON.parse(text)
      process.stderr.write(text)
      process.stdout.write(Buffer.from(operation + ':' + Buffer.from(data, 'base64')).toString('base64'))
    })`)
  expect(String(await dpapi('protect', Buffer.from('token'), options))).toBe('protect:token')
  const { program, args } = started[0] ?? { args: [] }
  expect(program).toMatch(/^[A-Z]:\\Windows\\System32\\WindowsPowerShell\\v1\.0\\powershell\.exe$/i)
  expect(args.slice(0, 4)).toEqual(['-NoLogo', '-NoProfile', '-NonInteractive', '-EncodedCommand'])
  // PowerShell expects an encoded command as base64 of UTF-16LE text.
  expect(Buffer.from(args[4] ?? '', 'base64').toString('utf16le')).toContain('ProtectedData]::Protect(')
  // The longest command line that Windows accepts.
  expect([program, ...args].join(' ').length).toBeLessThan(32_767)
})

// `AAAA` is valid base64, so only the line end or the exit code can spoil it. 65,537 bytes make
// 87,384 characters, which fit the output limit of 131,072 but decode to one byte too many.
test.each([
  ['a line end', `process.stdout.write('AAAA\\n')`],
  ['nothing', ''],
  ['an exit code', `process.stdout.write('AAAA'); process.exitCode = 1`],
  ['too many bytes', `process.stdout.write(Buffer.alloc(65537).toString('base64'))`],
  ['no end', `setInterval(() => process.stdout.write('A'.repeat(60000)), 1)`],
])('%s is no result', async (_, answer) => {
  const { options } = standIn(`process.stdin.resume().on('end', () => { ${answer} })`)
  await expect(dpapi('unprotect', Buffer.from('x'), options)).rejects.toMatchObject(refused)
})

test('nothing is started elsewhere than on Windows or for too much data', async () => {
  const { started, options } = standIn('')
  await expect(dpapi('protect', Buffer.alloc(65_537), options)).rejects.toMatchObject(refused)
  await expect(dpapi('protect', Buffer.from('x'), { ...options, platform: 'darwin' })).rejects.toMatchObject(refused)
  expect(started).toEqual([])
})

test('a process that hangs is ended after 20 seconds', async () => {
  // Only these two are faked, so the child process and its pipes keep running in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { started, options } = standIn('setInterval(() => {}, 1000)')
  // The expectation is attached before the clock moves, so the rejection is already handled when
  // it comes.
  const result = expect(dpapi('protect', Buffer.from('x'), options)).rejects.toMatchObject(refused)
  const child = started[0]?.child
  if (!child) throw new Error('Not started')
  // Listening starts before the timeout fires, or the event could be missed.
  const closed = once(child, 'close')
  vi.advanceTimersByTime(20_000)
  await result
  expect(await closed).toEqual([null, 'SIGTERM'])
})
