/*
 * Runs the loader against a fake shell and window, with real files in a temporary folder. `setUp`
 * starts a load and hands out the request handler that the loader registered, so a test can return
 * the handshake, close the window or ask for files as the page would.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Partition, Window } from '#platform/shell/index.ts'
import { createWebLoader } from './loader.ts'

const folder = 'morvia-app://ui/r/builtin/'

/** A built-in interface beside a file that is none of its own, and a window that has begun to load it. */
async function setUp() {
  const root = await mkdtemp(join(tmpdir(), 'interface-'))
  onTestFinished(() => rm(root, { recursive: true, force: true }))
  await mkdir(join(root, 'ui'))
  await writeFile(join(root, 'ui/示例.mp3'), '0123456789')
  await writeFile(join(root, 'secret.txt'), 'secret')
  // Only the timeouts are faked, so a test can skip the 15 seconds while file reads go on as
  // usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())

  const serve = vi.fn<Partition['serve']>()
  const loader = createWebLoader({
    shell: { partition: () => ({ serve }) as unknown as Partition },
    settings: { enabled: true, contract: { epoch: 1, bridge: 2, api: 3, data: 4 } },
    builtinRoot: join(root, 'ui'),
    localMedia: { matches: () => false, serve: async () => Response.error() },
  })
  if (!loader) throw new Error('No loader')
  const closing: (() => void)[] = []
  const window = {
    closed: false,
    on: (_: string, listener: () => void) => closing.push(listener),
    page: { load: async () => {}, setThrottle() {} },
  } as unknown as Window
  // Turning a rejection into text at once keeps a load that a test doesn't await from becoming an
  // unhandled rejection.
  const loaded = loader.load(window).then(
    () => 'runs',
    (error: Error) => error.message,
  )
  return {
    loader,
    loaded,
    close() {
      for (const listener of closing) listener()
    },
    // The address is passed beside the request, so it reaches the loader exactly as written; `new
    // Request` would normalise it.
    ask: (address: string, init?: RequestInit) => serve.mock.lastCall?.[1]?.(new Request('http://ui/', init), address),
  }
}

test('the window runs once its page has handed the handshake back, and is trusted until it closes', async () => {
  const { loader, loaded, close, ask } = await setUp()
  loader.ready(loader.info())
  expect(await loaded).toBe('runs')
  const addresses = ['index.html#/works', 'index.html?x', 'other.html'].map(path => folder + path)
  expect(addresses.map(loader.isTrusted)).toEqual([true, false, false])

  close()
  expect(addresses.some(loader.isTrusted)).toBe(false)
  expect((await ask(`${folder}示例.mp3`))?.status).toBe(503)
})

test('a page with another handshake never counts as running', async () => {
  const { loader, loaded } = await setUp()
  expect(() => loader.ready({ ...loader.info(), data: 5 })).toThrow('RESOURCE_HANDSHAKE_FAILED')
  // The refused handshake leaves the load pending, so the start timer decides.
  await vi.advanceTimersByTimeAsync(15_000)
  expect(await loaded).toBe('RESOURCE_START_TIMEOUT')
})

// Of ten bytes, `bytes=7-` leaves 7 to 9. `..%2Fsecret.txt` decodes to the path of a real file
// outside the root, and `%E7` is an incomplete UTF-8 sequence that can't be decoded.
test.each<[string, RequestInit, number, string]>([
  [encodeURIComponent('示例.mp3'), {}, 200, '0123456789'],
  ['示例.mp3', { headers: { Range: 'bytes=7-' } }, 206, '789'],
  ['示例.mp3', { method: 'POST' }, 405, ''],
  ['..%2Fsecret.txt', {}, 404, 'Not found'],
  ['%E7', {}, 404, 'Not found'],
])('%s %j is answered with %i', async (path, init, status, body) => {
  const answer = await (await setUp()).ask(folder + path, init)
  expect([answer?.status, await answer?.text()]).toEqual([status, body])
})
