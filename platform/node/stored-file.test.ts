/*
 * Runs the store against real files in a temporary folder, since its promises concern what is left
 * on disk. A test writes through the store, harms `a.json` or `a.json.bak` behind its back, then
 * reads through the store again and compares the value, the files and the messages to the user.
 * All tests share the list of messages, which each set-up empties, so they must run one after
 * another.
 */
import { randomBytes } from 'node:crypto'
import { mkdir, mkdtemp, open, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { onStoredDamage, refuseLater, storedFile, type Upkeep } from './stored-file.ts'

const told: string[] = []
// Publishing on a diagnostics channel calls its listeners at once, so a message is in the list by
// the time the read that caused it resolves.
onStoredDamage(sentence => told.push(sentence))

function parse(text: string): number {
  const { version, value } = JSON.parse(text)
  // Comes before the check of the value: a later version may store another shape, which must not
  // count as damage.
  refuseLater(version, 1)
  if (typeof value !== 'number') throw new Error('Not a store')
  return value
}
const content = (value: number, version = 1) => JSON.stringify({ version, value })

/**
 * Writes twice so that the file and its copy can be told apart. The file then holds 2; the copy
 * holds 2 with `same` and 1 with `previous`, and without `copy` there is none.
 */
async function setUp(more: Partial<Upkeep<number>>) {
  const folder = await mkdtemp(join(tmpdir(), 'stored-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  told.length = 0
  const path = join(folder, 'a.json')
  const file = storedFile(path, { name: '账本', parse, ...more })
  await file.write(content(1))
  await file.write(content(2))
  return {
    folder,
    path,
    file,
    damaged: () => readdir(folder).then(names => names.filter(name => /damaged/.test(name))),
  }
}

const damages: Record<string, (whole: Buffer) => Buffer> = {
  // Half of the 23 bytes is 11.5, which is cut to 11 and leaves `{"version":`.
  empty: () => Buffer.alloc(0),
  'cut in half': whole => whole.subarray(0, whole.length / 2),
  zeros: whole => Buffer.alloc(whole.length),
  'random bytes': whole => randomBytes(whole.length),
}

test.each(Object.entries(damages))('a file that is %s is kept, told of once and replaced', async (_, damage) => {
  const same = await setUp({ copy: 'same' })
  const bytes = damage(await readFile(same.path))
  await writeFile(same.path, bytes)
  // The first read repairs the file, so the second finds it whole and says nothing.
  expect([await same.file.read(), await same.file.read()]).toEqual([2, 2])
  expect(told.splice(0)).toEqual(['账本的文件损坏或丢失，已用备份完整恢复'])
  expect(await readFile(`${same.path}.damaged`)).toEqual(bytes)
  expect(await readFile(same.path, 'utf8')).toBe(content(2))

  const previous = await setUp({ copy: 'previous' })
  await writeFile(previous.path, bytes)
  expect(await previous.file.read()).toBe(1)
  expect(told.splice(0)).toEqual(['账本的文件损坏或丢失，已恢复到上一次保存的内容，请检查最近的修改'])

  const expendable = await setUp({ anew: '请重新选择' })
  await writeFile(expendable.path, bytes)
  // The first read moves the file away. The second finds neither file nor copy, which is an empty
  // store and no damage.
  expect([await expendable.file.read(), await expendable.file.read()]).toEqual([null, null])
  expect(told).toEqual(['账本的文件已损坏，请重新选择'])
})

test('a missing file reads its copy from the first write on; one that was removed stays away', async () => {
  const { path, file } = await setUp({ copy: 'previous' })
  await file.remove()
  expect(await file.read()).toBe(null)
  // With no earlier file to keep, this write puts 7 into the copy as well.
  await file.write(content(7))
  await rm(path)
  expect([await file.read(), await readFile(path, 'utf8')]).toEqual([7, content(7)])
})

test('what a version without copies has written is whole again, too', async () => {
  const { path, file } = await setUp({ copy: 'same' })
  // Written by an older version without copies, as after a failed update.
  await writeFile(path, content(3))
  // Only the first read of a path in a run compares the copy; here it replaces the 2 in it with 3.
  expect(await file.read()).toBe(3)
  await writeFile(path, '')
  expect(await file.read()).toBe(3)
})

test('a second damage leaves the bytes of the first; without a good copy the store stays closed, untouched', async () => {
  const { path, file, damaged } = await setUp({ copy: 'same' })
  for (const bytes of ['first', 'second']) {
    await writeFile(path, bytes)
    await file.read()
  }
  const kept = await Promise.all((await damaged()).map(name => readFile(join(path, '..', name), 'utf8')))
  // Folder entries come in no guaranteed order.
  expect(kept.sort()).toEqual(['first', 'second'])

  await Promise.all([writeFile(path, 'third'), writeFile(`${path}.bak`, 'third')])
  for (const _ of [1, 2]) await expect(file.read()).rejects.toThrow('账本暂时无法读取，请稍后重试')
  // A missing file beside a damaged copy is still damage, not an empty store.
  await rm(path)
  await expect(file.read()).rejects.toThrow('账本暂时无法读取')
  expect([(await damaged()).length, await readFile(`${path}.bak`, 'utf8')]).toEqual([2, 'third'])
})

test.each(['same', undefined] as const)(
  'a locked file and one of a later version stay untouched (copy: %s)',
  async copy => {
    // Even with `anew` the store must not start empty here, as neither case is damage.
    const { path, file, damaged } = await setUp({ copy, anew: '请重新选择' })
    await writeFile(path, content(3, 2))
    await expect(file.read()).rejects.toThrow('账本由更高版本的程序保存，请更新程序后再使用')
    expect(await readFile(path, 'utf8')).toBe(content(3, 2))
    // Reading a folder as a file fails on every system, even for root.
    await rm(path)
    await mkdir(path)
    await expect(file.read()).rejects.toThrow('账本暂时无法读取，请稍后重试')
    expect([await damaged(), told]).toEqual([[], []])
  },
)

test('file and copy never lie in one place, where a single damage would take both', async () => {
  const { path, file } = await setUp({ copy: 'previous' })
  const inodes = async () => Promise.all([path, `${path}.bak`].map(async name => (await stat(name)).ino))
  const during: Promise<number[]>[] = []
  // During the write the present file's second name is `a.json.bak.next`; it becomes the copy only
  // after the new file is in place.
  await file.write(content(3), { check: () => void during.push(inodes()) })
  for (const [first, second] of await Promise.all([...during, inodes()])) expect(first).not.toBe(second)
  expect(JSON.parse(await readFile(`${path}.bak`, 'utf8'))).toMatchObject({ value: 2 })
})

test('a copy that can’t be replaced now keeps nothing from being saved', async () => {
  const { path, file } = await setUp({ copy: 'previous' })
  await rm(`${path}.bak`)
  // A file can't be renamed over a folder, so the last step of the write fails.
  await mkdir(`${path}.bak`)
  await file.write(content(3))
  expect(await file.read()).toBe(3)
})

test('on a full disk the copy goes on alone, and the user hears of it once', async () => {
  const { path, file } = await setUp({ copy: 'same' })
  await writeFile(path, 'damaged')
  // Opened only to reach the prototype that all file handles share, as Node doesn't export their
  // class.
  const handle = await open(path)
  const writing = vi.spyOn(Object.getPrototypeOf(handle), 'writeFile')
  onTestFinished(() => writing.mockRestore())
  await handle.close()
  writing.mockRejectedValue(Object.assign(new Error('no space left on device'), { code: 'ENOSPC' }))
  expect([await file.read(), await file.read(), told.length]).toEqual([2, 2, 1])
  writing.mockRestore()
  expect([await file.read(), await readFile(path, 'utf8'), told.length]).toEqual([2, content(2), 1])
})

test('a repair never undoes a write that comes at the same moment', async () => {
  const { path, file } = await setUp({ copy: 'same' })
  await writeFile(path, 'damaged')
  // Not awaited, so the reads and the write overlap. A repair whose turn comes after the write
  // looks again, finds 9 and leaves it.
  const reads = Array.from({ length: 5 }, () => file.read())
  await Promise.all([...reads, file.write(content(9))])
  expect(await file.read()).toBe(9)
})
