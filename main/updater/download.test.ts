/*
 * Runs the downloader against a scripted server and a real temporary folder, and checks which
 * requests it sends, what stays in the partial file and what it returns or throws. `server`
 * records the `Range` header of each request, which tells a resumed attempt from a fresh one. The
 * table covers resuming and refused answers; the tests after it cover silence, a link in the
 * partial file's place and a full disk.
 */
import {
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { open } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { messageOf } from '#common/failure.ts'
import { sha } from '../web-resources/contract.ts'
import { download } from './download.ts'
import type { ReleaseArtifact } from './manifest.ts'

const installer = Buffer.from('0123456789')
/**
 * Size and hash come from `installer`, so only those ten bytes pass verification. A text of
 * another length also needs new offsets and `Content-Range` values in the cases below.
 */
const artifact = {
  file: 'morvia-v1.1.0-win-x64.exe',
  url: 'https://releases.example/morvia-v1.1.0-win-x64.exe',
  bytes: installer.length,
  sha256: sha(installer),
} as ReleaseArtifact

let home = ''
let folder = ''
let partial = ''
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'morvia-download-'))
  folder = join(home, 'updates')
  partial = join(folder, `${artifact.file}.part`)
})
afterEach(() => {
  // Done here and not in the test, so that a failed timer test can't leave fake timers to the next
  // one.
  vi.useRealTimers()
  rmSync(home, { recursive: true })
})

/**
 * Without `end` the body closes normally; "breaks" fails after the body was delivered, and
 * "stalls" stays open until the request is aborted.
 */
type Answer = { body?: string; status?: number; headers?: Record<string, string>; end?: 'breaks' | 'stalls' }

/** A fake server that gives these answers in order, repeats the last one, and records the `Range` headers. */
function server(...answers: Answer[]) {
  const asked: (string | null)[] = []
  const host = { asked, ended: false }
  const fetcher = (async (_: string, { headers, signal }: RequestInit) => {
    asked.push(new Headers(headers).get('Range'))
    // The current request is already counted: with two answers, the first request gets index 0,
    // the second and third get index 1.
    const answer = answers[Math.min(asked.length, answers.length) - 1]
    const { body = '', status = 200, headers: own = {}, end } = answer ?? {}
    const stream = new ReadableStream({
      start(controller) {
        controller.enqueue(Buffer.from(body))
        // Errors the body as a real fetch does on abort. The downloader also aborts after a
        // complete transfer, so `ended` alone doesn't prove a timeout; erroring a closed stream
        // has no effect.
        signal?.addEventListener('abort', () => {
          host.ended = true
          controller.error(signal.reason)
        })
      },
      pull(controller) {
        // `pull` runs once the queued body is taken. An error raised in `start` would discard that
        // body, and there would be nothing to resume from.
        if (end === 'breaks') controller.error(new Error('connection lost'))
        if (!end) controller.close()
      },
    })
    return new Response(stream, { status, headers: own })
  }) as typeof fetch
  return Object.assign(host, { fetcher })
}

const rest = (text: string): Answer => ({ body: '456789', status: 206, headers: { 'Content-Range': `bytes ${text}` } })
const whole = { body: '0123456789' }
const interrupted = '下载中断，请检查网络后重试'

// `kept` is the partial file before the call, `left` the one after it, where undefined means no
// file. Three entries in `asked` mean that all attempts were used up. In the damage case, "xxxx"
// plus "456789" has the right length but the wrong hash, so the second request starts from zero.
test.each<{ name: string; kept?: string; answers: Answer[]; asked: (string | null)[]; left?: string; fails?: string }>([
  { name: 'all at once', answers: [whole], asked: [null] },
  {
    name: 'a broken transfer goes on where it broke',
    answers: [{ body: '0123', end: 'breaks' }, rest('4-9/10')],
    asked: [null, 'bytes=4-'],
  },
  { name: 'the rest of an earlier run', kept: '0123', answers: [rest('4-9/10')], asked: ['bytes=4-'] },
  { name: 'a server without ranges', kept: '01xx', answers: [whole], asked: ['bytes=4-'] },
  { name: 'too much from an earlier run', kept: '0123456789', answers: [whole], asked: [null] },
  {
    name: 'damage of an earlier run is found and fetched anew',
    kept: 'xxxx',
    answers: [rest('4-9/10'), whole],
    asked: ['bytes=4-', null],
  },
  {
    name: 'a rest of unknown length',
    kept: '0123',
    answers: [rest('4-9/*')],
    asked: ['bytes=4-', 'bytes=4-', 'bytes=4-'],
    left: '0123',
    fails: interrupted,
  },
  {
    name: 'compressed bytes',
    answers: [{ ...whole, headers: { 'Content-Encoding': 'gzip' } }],
    asked: [null, null, null],
    fails: interrupted,
  },
  {
    name: 'another length than the signed one',
    answers: [{ ...whole, headers: { 'Content-Length': '11' } }],
    asked: [null, null, null],
    fails: interrupted,
  },
  {
    name: 'a byte too many',
    answers: [{ body: '0123456789x' }],
    asked: [null, null, null],
    left: '',
    fails: interrupted,
  },
  { name: 'other bytes', answers: [{ body: '9876543210' }], asked: [null, null, null], fails: '更新文件校验失败' },
])('$name', async ({ kept, answers, asked, left, fails }) => {
  mkdirSync(folder)
  if (kept !== undefined) writeFileSync(partial, kept)
  const host = server(...answers)
  const progress: number[] = []
  // A rejection becomes its message, so `outcome` is either the installer's path or the failure
  // text.
  const outcome = await download(artifact, folder, done => progress.push(done), host.fetcher).catch(messageOf)
  expect(host.asked).toEqual(asked)
  expect(existsSync(partial) ? readFileSync(partial, 'utf8') : undefined).toBe(left)
  if (fails) return expect(outcome).toBe(fails)
  expect(readFileSync(outcome)).toEqual(installer)
  expect(progress.at(-1)).toBe(10)
  // Once complete, it is never fetched again.
  expect(await download(artifact, folder, () => {}, host.fetcher)).toBe(outcome)
  expect(host.asked).toEqual(asked)
})

test('a minute of silence ends an attempt; the next one goes on', async () => {
  // Only the timeout functions are faked; streams and file access go on in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const host = server({ body: '0123', end: 'stalls' }, rest('4-9/10'))
  let done = 0
  const file = download(artifact, folder, now => (done = now), host.fetcher)
  // Progress is reported after a chunk is written, so by now four bytes are kept and the idle
  // timer has been set anew. The 59 and 1 seconds below then add up to the limit of 60.
  await vi.waitFor(() => expect(done).toBe(4))
  vi.advanceTimersByTime(59_000)
  expect(host.ended).toBe(false)
  vi.advanceTimersByTime(1_000)
  expect(readFileSync(await file)).toEqual(installer)
  expect(host.asked).toEqual([null, 'bytes=4-'])
})

test('a link where the partial file belongs is left alone', async () => {
  mkdirSync(folder)
  writeFileSync(join(home, 'precious'), 'text')
  symlinkSync(join(home, 'precious'), partial)
  const host = server(whole)
  await expect(download(artifact, folder, () => {}, host.fetcher)).rejects.toThrow('更新缓存位置无效')
  // The empty list shows that the link is noticed before any request goes out.
  expect([host.asked, lstatSync(partial).isSymbolicLink()]).toEqual([[], true])
})

test('a full disk ends the download at once and is no matter of the network', async () => {
  // Opened only to reach the prototype that file handles share, so that the spy also catches the
  // handle the downloader opens itself.
  const handle = await open(home)
  const appending = vi.spyOn(Object.getPrototypeOf(handle), 'appendFile')
  onTestFinished(() => appending.mockRestore())
  await handle.close()
  appending.mockRejectedValue(Object.assign(new Error('no space left on device'), { code: 'ENOSPC' }))
  const host = server(whole)
  await expect(download(artifact, folder, () => {}, host.fetcher)).rejects.toMatchObject({ code: 'ENOSPC' })
  expect(host.asked).toEqual([null])
})
