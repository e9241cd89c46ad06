/*
 * Runs the local media registry against real files in a temporary folder, from registering a path
 * to reading the response served under the returned URL. Each test builds its own folder, account
 * and registry through `setUp`. The registry's snapshot returns the very account object that the
 * test holds, so changing its `generation` or `user` takes effect at the registry's next account
 * check.
 */
import { mkdtemp, readdir, readlink, realpath, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { AccountSnapshot } from '#common/account.ts'
import { createLocalMedia } from './native-media.ts'

/**
 * Above the 262,144 bytes of one chunk: the body takes at least eight reads, so a test can step in
 * after the first.
 */
const MANY = 2_000_000

async function setUp(content: string | Buffer = '0123456789012345678901234567890123456789') {
  // Resolved, because `isOpen` compares `file` with the link targets under `/proc`, which contain
  // no symbolic links.
  const root = await realpath(await mkdtemp(join(tmpdir(), 'native-media-')))
  onTestFinished(() => rm(root, { recursive: true, force: true }))
  const file = join(root, 'clip.MP4')
  await writeFile(file, content)
  const account: AccountSnapshot = { generation: 1, user: { id: 'u1', phone_masked: '' }, reason: 'login' }
  const media = createLocalMedia({ snapshot: () => account })
  return {
    root,
    file,
    account,
    media,
    register: (path = file, bytes = content.length) => media.register(path, bytes, { ...account }),
    ask: (url: string, init: RequestInit = {}) => media.serve(new Request('http://page/', init), url),
    /** Whether this process still holds the file open, where the system can tell. */
    async isOpen() {
      // Without `/proc` the list is empty and the answer is false, so only Linux can expect true.
      const open = await readdir('/proc/self/fd').catch(() => [])
      const files = await Promise.all(open.map(fd => readlink(`/proc/self/fd/${fd}`).catch(() => '')))
      return files.includes(file)
    },
  }
}

// Start and end are inclusive offsets into 40 bytes: `bytes=-7` asks for the last seven, 40 - 7 =
// 33 up to 39, and `bytes=-100` is cut to the whole file.
test.each([
  [null, 200, 0, 39],
  ['bytes=0-', 206, 0, 39],
  ['bytes=3-5', 206, 3, 5],
  ['bytes=30-99999999999999999999', 206, 30, 39],
  ['bytes=-7', 206, 33, 39],
  ['bytes=-100', 206, 0, 39],
  ['bytes=-0', 416],
  ['bytes=-', 416],
  ['bytes=5-2', 416],
  ['bytes=40-', 416],
  ['bytes=0-1,4-5', 416],
  ['items=0-1', 416],
])('the range %s', async (range, status, start = 0, end = 0) => {
  const { register, ask } = await setUp()
  const url = await register()
  const init = { headers: new Headers(range === null ? [] : [['Range', range]]) }
  const answer = await ask(url, init)
  expect(answer.status).toBe(status)
  const place = { 200: null, 206: `bytes ${start}-${end}/40`, 416: 'bytes */40' }[status]
  expect(answer.headers.get('content-range')).toBe(place)
  expect(answer.headers.get('content-security-policy')).toBe("default-src 'none'; sandbox")
  const text = await answer.text()
  expect(text).toBe(status === 416 ? '' : '0123456789'.repeat(4).slice(start, end + 1))
  // With no range to send, `serve` answers before it adds the file's content type, so the rest
  // holds for 200 and 206 only.
  if (status === 416) return
  expect(answer.headers.get('content-type')).toBe('video/mp4')
  expect(answer.headers.get('content-length')).toBe(String(text.length))
  const head = await ask(url, { ...init, method: 'HEAD' })
  expect([head.status, head.body, head.headers.get('content-length')]).toEqual([status, null, String(text.length)])
})

test('an address is good for one session, one state of the file and nothing added to it', async () => {
  const { register, ask, account, file } = await setUp()
  const url = await register()
  expect(url).toMatch(/^morvia-app:\/\/ui\/native-media\/[0-9a-f]{64}$/)
  expect(await register()).toBe(url)
  const statusOf = async (address: string, method = 'GET') => {
    const { status, body } = await ask(address, { method })
    // An unread body would keep its file handle open, as the stream closes it only at its end, on
    // cancelling or on revoking.
    await body?.cancel()
    return status
  }
  expect(await statusOf(url, 'POST')).toBe(405)
  // The token is looked up before the method is checked, so an unknown one gives 404 even for
  // POST.
  expect(await statusOf(`${url.slice(0, -64)}${'0'.repeat(64)}`, 'POST')).toBe(404)
  expect(await statusOf(`${url}?a`)).toBe(404)
  expect(await statusOf(`${url}#a`)).toBe(404)

  account.generation++
  const anew = await register()
  expect(anew).not.toBe(url)
  expect([await statusOf(url), await statusOf(anew)]).toEqual([404, 200])
  // Still 40 bytes, so the size can't give the change away; the file's timestamps must.
  await writeFile(file, 'x'.repeat(40))
  expect(await statusOf(anew)).toBe(404)
})

test('only whole files of this session get an address', async () => {
  const { register, media, root, file, account } = await setUp()
  await symlink(file, join(root, 'link.mp4'))
  await writeFile(join(root, 'notes.txt'), 'x')
  await writeFile(join(root, 'empty.mp4'), '')
  // Each attempt breaks one condition and meets the others: the text file's size is right, for
  // example, and the empty file's expected size of 0 matches.
  const attempts = await Promise.allSettled([
    register(join(root, 'link.mp4')),
    register(join(root, 'notes.txt'), 1),
    register(join(root, 'empty.mp4'), 0),
    register(file, 39),
    register('clip.MP4'),
    media.register(file, 40, { user: null, generation: 1 }),
    media.register(file, 40, { ...account, generation: 0 }),
  ])
  const denied = { status: 'rejected', reason: expect.objectContaining({ message: 'LOCAL_MEDIA_DENIED' }) }
  expect(attempts).toEqual(attempts.map(() => denied))
})

test.each(['signing out', 'clearing'])('%s ends what is playing and closes the file', async how => {
  const { register, ask, media, account, isOpen } = await setUp(Buffer.alloc(MANY))
  const { body } = await ask(await register())
  const reader = body?.getReader()
  const first = await reader?.read()
  expect(first?.value?.length).toBeLessThan(MANY)
  if (process.platform === 'linux') expect(await isOpen()).toBe(true)
  if (how === 'clearing') media.clear()
  else account.user = null
  // Clearing errors the stream at once, whereas signing out is noticed in the next pull, which
  // drops the bytes it has just read.
  await expect(reader?.read()).rejects.toThrow('LOCAL_MEDIA_REVOKED')
  await expect.poll(isOpen).toBe(false)
})

test('a file is closed when the page has seen it or turns away', async () => {
  const { register, ask, isOpen } = await setUp(Buffer.alloc(MANY))
  const url = await register()
  expect((await (await ask(url)).arrayBuffer()).byteLength).toBe(MANY)
  const { body } = await ask(url)
  await body?.cancel()
  // Both responses read the same path, so this also covers the handle of the one read to its end.
  await expect.poll(isOpen).toBe(false)
})
