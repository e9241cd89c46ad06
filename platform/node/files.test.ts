import { randomUUID } from 'node:crypto'
import { mkdir, mkdtemp, open, readdir, readFile, rm, stat, symlink, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { codeOf } from '#common/failure.ts'
import { forgetfulDisk } from './fixture-disk.ts'
import { placeUnderFreeName, readCapped, retryWhileLocked, throughStaging, writeAtomic } from './index.ts'

async function setUp() {
  const folder = await mkdtemp(join(tmpdir(), 'files-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  return { folder, at: (name: string) => join(folder, name) }
}

test('writes at the same moment never mix, and one that is called off leaves the old file and nothing else', async () => {
  const { folder, at } = await setUp()
  const texts = ['a', 'b', 'c'].map(letter => letter.repeat(1_000_000))
  await Promise.all(texts.map(text => writeAtomic(at('file'), text)))
  const check = () => {
    throw new Error('登录账号已变化')
  }
  await expect(writeAtomic(at('file'), 'new', { check, damaged: true })).rejects.toThrow('登录账号已变化')
  expect(texts.includes(await readFile(at('file'), 'utf8'))).toBe(true)
  expect(await readdir(folder)).toEqual(['file'])
  if (process.platform !== 'win32') expect((await stat(at('file'))).mode & 0o777).toBe(0o600)
})

test('a file that comes in parts is whole, also where the disk takes only some of them at first', async () => {
  const { at } = await setUp()
  const parts = ['一', '', '二三', '四'].map(text => Buffer.from(text))
  await writeAtomic(at('file'), parts)
  const probe = await open(at('file'))
  const prototype = Object.getPrototypeOf(probe)
  await probe.close()
  const { writev } = prototype
  onTestFinished(() => void Object.assign(prototype, { writev }))
  Object.assign(prototype, {
    writev(this: typeof probe, [first = Buffer.alloc(0)]: Buffer[]) {
      return writev.call(this, [first.subarray(0, 2)])
    },
  })
  await writeAtomic(at('other'), parts)
  for (const name of ['file', 'other']) expect(await readFile(at(name), 'utf8')).toBe('一二三四')
})

test('a finished file gets the first free name in one step, past files and links', async () => {
  const { at } = await setUp()
  await writeFile(at('staged'), 'new')
  await writeFile(at('成片.mp4'), 'old')
  await symlink(at('nowhere'), at('成片 (1).mp4'))
  expect(await placeUnderFreeName(at('staged'), at('成片.mp4'))).toBe(at('成片 (2).mp4'))
  expect((await stat(at('成片 (2).mp4'))).ino).toBe((await stat(at('staged'))).ino)
  expect(await readFile(at('成片.mp4'), 'utf8')).toBe('old')
})

test('a finished file outlives a power cut under its name, in a new folder, too', async () => {
  const disk = await forgetfulDisk()
  await mkdir(join(disk.root, '下载/成片'), { recursive: true })
  await writeFile(join(disk.root, 'staged'), 'new')
  await placeUnderFreeName(join(disk.root, 'staged'), join(disk.root, '下载/成片/a.mp4'))
  expect(await readFile(join(await disk.cut(), '下载/成片/a.mp4'), 'utf8')).toBe('new')
})

test('a file is read up to its cap and no further', async () => {
  const { at } = await setUp()
  await writeFile(at('file'), '12345')
  expect([await readCapped(at('file'), 5), await readCapped(at('file'), 4)]).toEqual([Buffer.from('12345'), null])
})

test('what a kill left goes at the folder’s next use; what is still written, and what isn’t ours, stays', async () => {
  const { folder, at } = await setUp()
  const [fresh, growing] = [`b.json.${randomUUID()}.tmp`, '.morvia-download-Grow12/media']
  const left = [`a.json.${randomUUID()}.tmp`, '.morvia-download-Left12/media']
  const others = ['报价.tmp', '.morvia-download-notes/media']
  for (const name of [fresh, growing, ...left, ...others]) {
    await mkdir(dirname(at(name)), { recursive: true })
    await writeFile(at(name), 'x')
    await utimes(dirname(at(name)), 1, 1)
    if (name !== fresh && name !== growing) await utimes(at(name), 1, 1)
  }
  await writeAtomic(at('a.json'), '{}')
  await throughStaging(folder, async () => {}, console.warn)
  const staying = ['a.json', fresh, growing, ...others].map(name => name.replace('/media', ''))
  expect((await readdir(folder)).sort()).toEqual(staying.sort())
})

test.each([
  ['win32', 'EPERM', 3, 'renamed'],
  ['win32', 'ENOENT', 1, 'ENOENT'],
  ['linux', 'EPERM', 1, 'EPERM'],
])('on %s a rename that fails twice with %s is tried %i times: %s', async (platform, code, times, outcome) => {
  let tries = 0
  const rename = async () => {
    if (++tries < 3) throw Object.assign(new Error(code), { code })
    return 'renamed'
  }
  expect(await retryWhileLocked(rename, platform).catch(codeOf)).toBe(outcome)
  expect(tries).toBe(times)
})
