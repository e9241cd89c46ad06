/*
 * Checks that what the support code publishes is accepted by the program's own readers, without
 * starting the program. An installer goes from the feed through `release` to `download`, over a
 * connection that breaks; an interface goes through `check` of a resource store. Each test gets a
 * new cloud and folder, while the signing key is shared, since it holds no state of a test.
 */
import { randomBytes } from 'node:crypto'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { download } from '#main/updater/download.ts'
import { release } from '#main/updater/manifest.ts'
import { encodeManifest } from '#main/web-resources/contract.ts'
import { manifestOf, testContract } from '#main/web-resources/fixture.ts'
import { createResourceStore } from '#main/web-resources/store.ts'
import { createLocalCloud, type LocalCloud } from '#platform/cloud/index.ts'
import {
  createReleaseKey,
  interfaceFeed,
  publishInterface,
  publishProgram,
  releaseConfigFor,
} from '../support/releases.ts'

const key = createReleaseKey()
let folder: string
let cloud: LocalCloud
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'morvia-releases-'))
  cloud = await createLocalCloud({ folder: join(folder, 'cloud') })
})
afterEach(async () => {
  // The cloud has to be closed before its folder disappears.
  await cloud.close()
  rmSync(folder, { recursive: true })
})

test('a published version is found, and its installer survives a broken connection', async () => {
  // With random bytes, a piece that is missing, doubled or in the wrong place shows in the
  // comparison. The size lies well above the point where the connection is cut.
  const content = randomBytes(3_000_000)
  const machine = { platform: 'darwin', arch: 'arm64', format: 'dmg' }
  publishProgram(cloud, key, { version: '1.1.0', installers: [{ ...machine, content }] })
  const feed = await (await fetch(`${cloud.origin}/downloads/release.json`)).json()
  const { version, artifact } = release(feed, 'darwin', 'arm64', releaseConfigFor(cloud, key))
  expect(version).toBe('1.1.0')

  const path = `/downloads/${artifact.file}`
  // The first answer breaks off after 1,000,000 of the 3,000,000 bytes. `download` is called just
  // once, so it has to go on by itself.
  cloud.order({ do: 'cut', path, bytes: 1_000_000 })
  const file = await download(artifact, join(folder, 'updates'), () => {}, fetch)
  expect(readFileSync(file).equals(content)).toBe(true)
  // Two requests are expected: the first without a range, the second from a byte above 0 to the
  // end. A download that started over would show a second null.
  const ranges = cloud.requests.filter(request => request.path === path).map(({ range }) => range)
  // The last piece before the break may get lost.
  expect(ranges).toEqual([null, expect.stringMatching(/^bytes=[1-9]\d+-$/)])
})

test('the interface is published as single files or as an archive, and nothing unsigned counts', async () => {
  const page = { path: 'index.html', bytes: Buffer.from('<p>旧</p>') }
  const script = { path: 'assets/a.js', bytes: Buffer.from('start()') }
  const builtinRoot = join(folder, 'builtin')
  mkdirSync(join(builtinRoot, 'assets'), { recursive: true })
  // The files on disk have the same bytes as in the built-in manifest below, so the unchanged
  // script can be taken from there instead of being downloaded.
  for (const { path, bytes } of [page, script]) writeFileSync(join(builtinRoot, path), bytes)
  const { feedURL, artifactBase } = interfaceFeed(cloud)
  const archive = { url: `${artifactBase}builtin.zip`, bytes: 1, sha256: '0'.repeat(64) }
  const store = createResourceStore({
    root: join(folder, 'store'),
    builtinRoot,
    builtinEnvelope: encodeManifest(manifestOf([page, script], { revision: 'builtin', archive })),
    config: { ...testContract, artifactBase, allowLoopback: true },
    publicKey: key.publicKey,
  })
  const changed = [{ ...page, bytes: Buffer.from('<p>新</p>') }, script]
  // The sequence also names the revision, so 3 becomes `r3`; it rises with each call below.
  const publish = (as: 'objects' | 'archive', sequence: number, signer = key) =>
    publishInterface(cloud, signer, { entries: changed, as, change: { revision: `r${sequence}`, sequence } })

  publish('objects', 2)
  // Only the page differs from the built-in interface: one file is downloaded, and the script is
  // reused.
  expect((await store.check(feedURL)).transfer).toMatchObject({ downloadedFiles: 1, reusedFiles: 1 })
  // The content is that of `r2` again, so the way of transfer is what this step adds.
  publish('archive', 3)
  expect(await store.check(feedURL)).toMatchObject({ revision: 'r3', transfer: { mode: 'archive' } })
  // Apart from its number, this release differs from `r3` only in the key that signed it, so the
  // refusal must come from the signature and not from the content.
  publish('archive', 4, createReleaseKey())
  await expect(store.check(feedURL)).rejects.toThrow('INVALID_SIGNATURE')
})
