/*
 * Runs the same three tests on each row of `stores`: damaged content, a missing file, and one that
 * can't be read or has a later version. `setUp` leaves the values 1 and 2 in a fresh folder and
 * returns a reopened store, so a row's `left` tells which number must come back. Reports land in
 * `told`, which is emptied before each test.
 */
import { randomBytes } from 'node:crypto'
import { mkdir, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import { onStoredDamage } from '#platform/node/stored-file.ts'
import { stores } from './stores.ts'

/** Damages the file of every store: nothing important is lost, and the user is told once. */

const told: string[] = []
onStoredDamage(sentence => told.push(sentence))
beforeEach(() => void told.splice(0))

/**
 * `subarray` drops a fraction, so an odd length works as well: half of 7 bytes is 3. Zeros and
 * random bytes keep the length of the file.
 */
const damages: Record<string, (whole: Buffer) => Buffer> = {
  empty: () => Buffer.alloc(0),
  'cut in half': whole => whole.subarray(0, whole.length / 2),
  zeros: whole => Buffer.alloc(whole.length),
  'random bytes': whole => randomBytes(whole.length),
}

const filesIn = async (folder: string) =>
  (await readdir(folder, { recursive: true, withFileTypes: true }))
    .filter(entry => entry.isFile())
    .map(entry => join(entry.parentPath, entry.name))

const bytesIn = async (folder: string) =>
  Object.fromEntries(
    await Promise.all((await filesIn(folder)).map(async path => [path, await readFile(path, 'base64')])),
  )

describe.each(Object.entries(stores))('%s', (_, { open, left, version, isSpared }) => {
  /** Opens a store again after two writes; `path` is the file that it reads first. */
  async function setUp() {
    const home = await mkdtemp(join(tmpdir(), 'stores-'))
    // Registered before the later steps can fail, so the folder is removed even after a failed
    // setup.
    onTestFinished(() => rm(home, { recursive: true, force: true }))
    const folder = join(home, 'store')
    await mkdir(folder)
    const before = await open(folder)
    await before.write(1)
    await before.write(2)
    // One `.json` file and no more is allowed in a store's folder; a second one would leave it
    // open which file to damage.
    const [path = '', ...others] = (await filesIn(folder)).filter(name => name.endsWith('.json'))
    expect(others).toEqual([])
    return { home, folder, path, store: await open(folder) }
  }
  const after = { all: 2, previous: 1, nothing: null }[left]

  test.each(Object.entries(damages))('%s', async (_, damage) => {
    const { folder, path, store } = await setUp()
    const bytes = damage(await readFile(path))
    await writeFile(path, bytes)
    // The store already open and a new one both have to recover, and the two reads together may
    // tell the user just once.
    expect([await store.read(), await (await open(folder)).read()]).toEqual([after, after])
    expect(told).toEqual([expect.stringMatching(/^\p{Script=Han}.*文件(损坏或丢失|已损坏)，\p{Script=Han}/u)])
    expect(await readFile(`${path}.damaged`)).toEqual(bytes)
    await store.write(3)
    expect(await (await open(folder)).read()).toBe(3)
  })

  test('missing', async () => {
    const { folder, path, store } = await setUp()
    await rm(path)
    expect(await store.read()).toBe(after)
    // Without a copy to restore, a missing file looks the same as a store that was never used, so
    // nothing is told.
    expect(told).toHaveLength(left === 'nothing' ? 0 : 1)
    await store.write(3)
    expect(await (await open(folder)).read()).toBe(3)
  })

  test('locked, or of a later version: untouched, and whole as soon as it can be read', async () => {
    const { home, folder, path, store } = await setUp()
    const whole = await bytesIn(folder)
    // A folder instead of the file simulates a lock, which not every system has.
    await rename(path, join(home, 'away'))
    await mkdir(path)
    if (isSpared) {
      expect(await store.read()).toBeNull()
      // This write must not reach the locked file: once it is back, the value is 2 and not 3. The
      // set allows for a report from both the read and the write.
      await store.write(3)
      expect(new Set(told)).toEqual(new Set([expect.stringMatching(/^\p{Script=Han}+暂时无法读取/u)]))
    } else await expect(store.read()).rejects.toThrow(/\p{Script=Han}/u)
    await rm(path, { recursive: true })
    await rename(join(home, 'away'), path)
    expect(await store.read()).toBe(2)
    expect(await bytesIn(folder)).toEqual(whole)

    if (!version) return
    const content = JSON.parse(await readFile(path, 'utf8'))
    await writeFile(path, JSON.stringify({ ...content, [version]: content[version] + 1 }))
    const later = await bytesIn(folder)
    const next = await open(folder)
    // Neither call may move, restore or rewrite a file of a later version, or report it as
    // damaged; the caller gets the error instead.
    await expect(next.read()).rejects.toThrow('由更高版本的程序保存，请更新程序后再使用')
    await expect(next.write(3)).rejects.toThrow('由更高版本的程序保存')
    expect(await bytesIn(folder)).toEqual(later)
    expect(told).toEqual([])
  })
})
