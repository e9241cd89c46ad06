/*
 * Checks the answers of `serve` against a real folder whose files partly disagree with their
 * manifest. `setUp` writes the files, builds the manifest and only then damages the folder; each
 * row of the table requests one address from a fresh copy.
 */
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { manifestOf } from '../web-resources/fixture.ts'
import { serve } from './protocol.ts'

const text = '0123456789'

/** A release, and beside its folder a file that must not be served. */
async function setUp() {
  const home = await mkdtemp(join(tmpdir(), 'interface-'))
  onTestFinished(() => rm(home, { recursive: true, force: true }))
  await mkdir(join(home, 'ui'))
  await writeFile(join(home, 'secret.txt'), text)
  const paths = ['index.html', '示例.mp3', 'changed.js', 'link.txt', 'gone.css', 'empty.txt']
  for (const path of paths) await writeFile(join(home, 'ui', path), path === 'empty.txt' ? '' : text)
  const entries = paths.map(path => ({ path, bytes: Buffer.from(path === 'empty.txt' ? '' : text) }))
  const source = { id: 'a', revision: 'r1', root: join(home, 'ui'), payload: manifestOf(entries) }
  // The length stays at ten bytes, so only the hash reveals the change.
  await writeFile(join(home, 'ui/changed.js'), '012345678x')
  await writeFile(join(home, 'ui/stranger.js'), text)
  await rm(join(home, 'ui/gone.css'))
  await rm(join(home, 'ui/link.txt'))
  // The target holds the very text that the manifest expects, so its hash would match; the link
  // must be refused for being a link.
  await symlink(join(home, 'secret.txt'), join(home, 'ui/link.txt'))
  return source
}

const part = (range: string) => ({ headers: { Range: `bytes=${range}` } })

// Ranges count from zero: of `0123456789`, `7-` gives `789` and `-2` the last two bytes, `89`.
// `%2F` becomes a slash before the path is checked, and a lone `%E7` can't be decoded; both end as
// 404.
test.each<[string, RequestInit, number, string]>([
  ['r1/index.html', {}, 200, text],
  [`r1/${encodeURIComponent('示例.mp3')}`, {}, 200, text],
  ['r1/index.html', { method: 'HEAD' }, 200, ''],
  ['r1/index.html', { method: 'POST' }, 405, ''],
  ['r1/示例.mp3', part('7-'), 206, '789'],
  ['r1/示例.mp3', part('-2'), 206, '89'],
  ['r1/示例.mp3', part('0-1,3-4'), 416, ''],
  ['r1/empty.txt', {}, 200, ''],
  ['r1/empty.txt', part('0-'), 416, ''],
  ['r1/INDEX.html', {}, 404, 'Not found'],
  ['r1/stranger.js', {}, 404, 'Not found'],
  ['r1/index.html?x', {}, 404, 'Not found'],
  ['r2/index.html', {}, 404, 'Not found'],
  ['r1/..%2Fsecret.txt', {}, 404, 'Not found'],
  ['r1/%E7', {}, 404, 'Not found'],
  ['r1/changed.js', {}, 503, 'Resource unavailable'],
  ['r1/link.txt', {}, 503, 'Resource unavailable'],
  ['r1/gone.css', {}, 503, 'Resource unavailable'],
])('%s %j is answered with %i', async (path, init, status, body) => {
  const source = await setUp()
  const corrupt = vi.fn(async () => {})
  const answer = await serve(new Request('http://ui/', init), `morvia-app://ui/r/${path}`, source, corrupt)
  // Only a listed file that proves damaged is reported, and once; a 404 or 416 must not get the
  // release rejected.
  expect([answer.status, await answer.text(), corrupt.mock.calls.length]).toEqual([
    status,
    body,
    status === 503 ? 1 : 0,
  ])
})
