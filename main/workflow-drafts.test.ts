/*
 * Runs the draft store on real temporary folders and checks what quick, refused, failing and
 * damaged writes leave on the disk. `setUp` gives a test its own folder, which doesn't exist until
 * the first write; the tests then spoil files by hand between the calls. The order of calls
 * matters, since a failed read changes what the next write does with the old file.
 */
import { mkdir, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createWorkflowDrafts } from './workflow-drafts.ts'

async function setUp() {
  const root = await mkdtemp(join(tmpdir(), 'drafts-'))
  onTestFinished(() => rm(root, { recursive: true, force: true }))
  const folder = join(root, 'drafts')
  return { folder, drafts: createWorkflowDrafts(folder), files: () => readdir(folder) }
}

test('quick writes end with the last one, and a read waits for them', async () => {
  const { drafts, files, folder } = await setUp()
  expect(await drafts.read('user-1')).toBeNull()
  // The texts shrink from 300,000 to 100,000 characters, so writes that ran side by side could
  // well finish in the wrong order.
  const writes = [1, 2, 3].map(step => drafts.write('user-1', { step, text: 'x'.repeat(300_000 / step) }))
  const other = drafts.write('user-2', { step: 9 })
  expect(await drafts.read('user-1')).toMatchObject({ step: 3 })
  await Promise.all([...writes, other])
  // A new store has no pending writes, so this shows what is really on the disk.
  expect(await createWorkflowDrafts(folder).read('user-1')).toMatchObject({ step: 3 })
  expect(await drafts.read('user-2')).toEqual({ step: 9 })
  const names = await files()
  // Two accounts with two possible names each make four: even the single write of `user-2` leaves
  // a copy.
  expect(names).toHaveLength(4)
  for (const name of names) expect(name).toMatch(/^[0-9a-f]{64}\.json(\.bak)?$/)
})

test('a refused write leaves the stored draft', async () => {
  const { drafts } = await setUp()
  const largest = { a: 'x'.repeat(10_485_760 - '{"a":""}'.length) }
  await drafts.write('user', largest)
  // The length in characters is unchanged, but `é` takes two bytes in UTF-8, so the draft is one
  // byte over the limit.
  await expect(drafts.write('user', { a: `${largest.a.slice(1)}é` })).rejects.toThrow('工作草稿过大')
  for (const value of [[], null, 'text']) await expect(drafts.write('user', value)).rejects.toThrow('工作草稿格式无效')
  for (const owner of ['', 'x'.repeat(161)]) await expect(drafts.read(owner)).rejects.toThrow('账号无效')
  // Not `toEqual`, whose report would print both texts.
  expect((await drafts.read('user'))?.a === largest.a).toBe(true)
})

test.each(['{"half', '[1]'])(
  'a draft damaged to %s goes on from its copy, and without one begins anew',
  async damage => {
    const { drafts, files, folder } = await setUp()
    await drafts.write('user', { step: 1 })
    await drafts.write('user', { step: 2 })
    const [name = ''] = await files()
    const file = join(folder, name)
    await writeFile(file, damage)
    expect(await drafts.read('user')).toEqual({ step: 1 })
    expect(await readFile(`${file}.damaged`, 'utf8')).toBe(damage)

    await Promise.all([writeFile(file, damage), rm(`${file}.bak`)])
    expect(await drafts.read('user')).toBeNull()
    await drafts.write('user', { step: 3 })
    expect(await drafts.read('user')).toEqual({ step: 3 })
  },
)

test('a sound draft that could not be read for a moment is set aside, not overwritten', async () => {
  const { drafts, files, folder } = await setUp()
  await drafts.write('user', { text: '写了一下午' })
  const file = join(folder, (await files())[0] ?? '')
  await rename(file, `${file}.away`)
  // A folder in the file's place makes the read fail, and the store remembers that.
  await mkdir(file)
  await expect(drafts.read('user')).rejects.toThrow()
  await rm(file, { recursive: true })
  await rename(`${file}.away`, file)

  await drafts.write('user', { text: '新' })
  // The mark went with the write before, so this one must not replace the text that was set aside.
  await drafts.write('user', { text: '新的' })
  expect(JSON.parse(await readFile(`${file}.damaged`, 'utf8'))).toEqual({ text: '写了一下午' })
  expect(await drafts.read('user')).toEqual({ text: '新的' })
})

test('a write that fails does not hold up the next one', async () => {
  const { drafts, folder } = await setUp()
  await writeFile(folder, 'in the way')
  // The read waits for the pending write and fails with it.
  const both = await Promise.allSettled([drafts.write('user', { step: 1 }), drafts.read('user')])
  expect(both.map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  await rm(folder)
  await drafts.write('user', { step: 2 })
  expect(await drafts.read('user')).toEqual({ step: 2 })
})
