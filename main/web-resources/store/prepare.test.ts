/*
 * Tests how a release gets from the feed into the store: which files are downloaded, what is
 * refused, and what a failure leaves behind. Most tests publish a release, call check, and compare
 * the recorded requests, the files on disk or the error code. A check that succeeds raises the
 * highest sequence, so the next release needs a higher one, while a failed check leaves the
 * sequence free for another try.
 */
import { generateKeyPairSync, sign } from 'node:crypto'
import { mkdir, readdir, readFile, stat, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { ARCHIVE_RELEASE, encodeManifest, sha } from '../contract.ts'
import { fileRows } from '../tree.ts'
import { pack } from '../zip.ts'
import { setUp } from './fixture.ts'

const MIB = 1024 * 1024
/**
 * This path is valid both on the feed and in the epoch folder, so it serves for requests and for
 * files on disk.
 */
const object = (text: string) => `objects/${sha(Buffer.from(text))}.blob`
const stages = async (epoch: string) => (await readdir(epoch)).filter(name => name.startsWith('stage-'))

test('only the files that this machine lacks are fetched, each once', async () => {
  const { store, publish, feed, asked, epoch } = await setUp()
  publish(2, { 'index.html': 'new', 'shared.js': 'shared', 'a/one.js': 'same', 'b/two.js': 'same' })
  const { transfer } = await store.check(feed)
  expect(asked()).toEqual(['current', object('new'), object('same')])
  // "new" and "same" are downloaded, 3 + 4 bytes. "shared" comes from the built-in interface and
  // the second "same" from the first, 6 + 4 bytes.
  expect(transfer).toEqual({ mode: 'objects', downloadedBytes: 7, downloadedFiles: 2, reusedFiles: 2, reusedBytes: 10 })
  const file = join(epoch, 'revisions/r2/b/two.js')
  // The mask leaves the permission bits: the owner alone may read and write.
  expect([await readFile(file, 'utf8'), (await stat(file)).mode & 0o777]).toEqual(['same', 0o600])
  await expect(store.check(feed)).rejects.toThrow('REPLAYED_RELEASE')

  // A damaged copy or a link must not be used as a source.
  await writeFile(join(epoch, object('new')), 'bad')
  // As long as "same", so the size doesn't reveal the change. The intact copies of "same" can
  // still be used.
  await writeFile(file, 'evil')
  await writeFile(join(epoch, 'revisions/r2/index.html'), 'bad')
  publish(3, { 'index.html': 'new', 'a.js': 'same' })
  await store.check(feed)
  // The first "current" belongs to the replayed check above. Both local copies of "new" are
  // damaged, so it is fetched again, and "same" is not.
  expect(asked()).toEqual(['current', 'current', object('new')])
})

test('a download that fails changes nothing, and the next check goes on from there', async () => {
  const { store, publish, feed, served, asked, epoch } = await setUp()
  publish(2, { 'index.html': 'new', 'a.js': 'aaaa', 'b.js': 'bbbb' })
  // The right length with the wrong contents, so the checksum has to find it.
  served.set(object('aaaa'), Buffer.from('evil'))
  await expect(store.check(feed)).rejects.toThrow('OBJECT_CHECKSUM')
  expect(await stages(epoch)).toEqual([])
  // The highest sequence is still that of the built-in release. Had it risen to 2, the next check
  // would be refused as a replay.
  expect(await store.status()).toMatchObject({ pending: null, highest: 1 })
  served.set(object('aaaa'), Buffer.from('aaaa'))
  // Drops the requests of the failed check.
  asked()
  await store.check(feed)
  // "new" had arrived before the failure and was kept, so it isn't requested again.
  expect(asked()).toEqual(['current', object('aaaa'), object('bbbb')])
})

test('an archive release brings all its files at once', async () => {
  const { store, publish, feed, served, epoch } = await setUp()
  const entries = [{ path: 'index.html', bytes: Buffer.from('from an archive') }]
  const archive = pack(entries)
  // Published without single files, so no objects are served and the contents can come from the
  // archive alone.
  const release = publish(2, {}, { schema: ARCHIVE_RELEASE, files: fileRows(entries) })
  const manifest = { ...release, archive: { ...release.archive, bytes: archive.length, sha256: sha(archive) } }
  // Replaces the manifest that publish has served, which lacks the size and hash of this archive.
  served.set('current', encodeManifest(manifest))
  // Zeros of the right length pass the size check and fail at the hash.
  served.set('r.zip', Buffer.alloc(archive.length))
  await expect(store.check(feed)).rejects.toThrow('ARCHIVE_CHECKSUM')
  served.set('r.zip', archive)
  expect((await store.check(feed)).transfer).toMatchObject({ mode: 'archive', downloadedBytes: archive.length })
  expect(await readFile(join(epoch, 'revisions/r2/index.html'), 'utf8')).toBe('from an archive')
  const objects = encodeManifest(publish(3, { 'index.html': 'x' }))
  await expect(store.prepare(objects, archive)).rejects.toThrow('OBJECT_RELEASE_NOT_ARCHIVE')
})

test('a revision always means the same files', async () => {
  const { store, publish, feed } = await setUp()
  publish(2, { 'index.html': 'new' })
  const { id } = await store.check(feed)
  publish(3, { 'index.html': 'new' }, { revision: 'r2' })
  // The id is the hash of the manifest. The new sequence changes it, although revision and files
  // are the same.
  expect((await store.check(feed)).id).not.toBe(id)
  expect(await store.status()).toMatchObject({ pending: 'r2', highest: 3 })
  publish(4, { 'index.html': 'other' }, { revision: 'r2' })
  await expect(store.check(feed)).rejects.toThrow('IMMUTABLE_REVISION_CONFLICT')
})

test('with a key, only envelopes with its signature count', async () => {
  const { open, publish, feed, served, epoch } = await setUp()
  const [own, other] = [generateKeyPairSync('ed25519'), generateKeyPairSync('ed25519')]
  const store = open({ publicKey: own.publicKey.export({ format: 'der', type: 'spki' }).toString('base64') })
  const envelope = encodeManifest(publish(2, { 'index.html': 'new' }))
  // Ed25519 takes no separate hash algorithm, hence the null. The feed carries the signature as
  // base64 text.
  const signed = (bytes: Uint8Array, { privateKey } = own) =>
    Buffer.from(sign(null, bytes, privateKey).toString('base64'))
  // In turn: no signature file, another key, a signature of other bytes, and contents that are no
  // signature.
  for (const wrong of [null, signed(envelope, other), signed(envelope.subarray(1)), Buffer.alloc(1000)]) {
    if (wrong) served.set('current.sig', wrong)
    await expect(store.check(feed)).rejects.toThrow('INVALID_SIGNATURE')
  }
  // The signature is verified before the store creates its folder, so a refused envelope leaves
  // nothing on disk.
  await expect(readdir(epoch)).rejects.toThrow('ENOENT')
  // A line break after the signature is accepted.
  served.set('current.sig', Buffer.concat([signed(envelope), Buffer.from('\n')]))
  expect((await store.check(feed)).revision).toBe('r2')
})

test('a release needs room for its download, its files and 64 MiB', async () => {
  const { open, publish, feed } = await setUp()
  publish(2, { 'index.html': '0123456789' })
  const check = (free: number) => open({ freeBytes: async () => BigInt(free) }).check(feed)
  // The 10 bytes count twice, for the download and for the file in its revision, so 64 MiB + 20 is
  // the least that suffices.
  await expect(check(64 * MIB + 19)).rejects.toThrow('INSUFFICIENT_DISK_SPACE')
  expect((await check(64 * MIB + 20)).revision).toBe('r2')
})

test('the store answers while a release downloads, and a newer one that was faster wins', async () => {
  const { open, publish, feed } = await setUp()
  let arrived = () => {}
  let go = () => {}
  const held = new Promise<void>(resolve => {
    arrived = resolve
  })
  const store = open({
    fetcher: async (url, init) => {
      if (String(url).endsWith(object('slow'))) {
        // The waiting test goes on only after this function has yielded, and by then "go" has been
        // set below.
        arrived()
        await new Promise<void>(resolve => {
          go = resolve
        })
      }
      return fetch(url, init)
    },
  })
  publish(2, { 'index.html': 'slow' })
  const slow = store.check(feed)
  await held
  // Would hang if the download held the queue that begin waits in.
  expect((await store.begin({ stableOnly: true })).revision).toBe('builtin')
  publish(3, { 'index.html': 'fast' })
  await store.check(feed)
  // Runs while r2 is still being prepared, which must not upset the download.
  await store.prune()
  go()
  // r3 has raised the highest sequence to 3, so r2 is refused when it finally arrives.
  await expect(slow).rejects.toThrow('REPLAYED_RELEASE')
  expect((await store.status()).pending).toBe('r3')
})

test('the next start clears away what a killed program left, and no link leads the store elsewhere', async () => {
  const { open, epoch, root } = await setUp()
  // Names as the store itself gives them: six letters or digits after "stage-", and a hash with a
  // UUID.
  const leftovers = ['stage-aB3xYz', `objects/${'a'.repeat(64)}.blob.${crypto.randomUUID()}.tmp`]
  // "stage-other" has five letters after the hyphen, so it isn't taken for a leftover.
  for (const path of [...leftovers, 'stage-other']) await mkdir(join(epoch, path), { recursive: true })
  await open().status()
  // No state.json is listed, because status reads the state without saving it.
  expect((await readdir(epoch)).sort()).toEqual(['metadata', 'objects', 'revisions', 'stage-other'])
  expect(await readdir(join(epoch, 'objects'))).toEqual([])

  await symlink(epoch, join(root, 'epoch-2'))
  // Epoch 2 makes the store use the folder "epoch-2", which is the link.
  const config = { ...(await setUp()).config, epoch: 2 }
  await expect(open({ config }).status()).rejects.toThrow('UNSAFE_DIRECTORY')
})
