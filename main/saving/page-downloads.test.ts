/*
 * Plays the shell's part in a page download: it asks for a temporary path, writes the bytes there
 * and reports the file as saved. The saving functions are fakes around one real file in a
 * temporary folder, so the result can be read back from disk. Messages to the user and proposed
 * names collect in arrays that the tests compare at the end.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { Failure } from '#common/failure.ts'
import { createPageDownloads } from './page-downloads.ts'

/** The user chooses the existing file "价目.csv". The session generation is 1. */
async function setUp() {
  const folder = await mkdtemp(join(tmpdir(), 'page-downloads-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  const filePath = join(folder, '价目.csv')
  await writeFile(filePath, 'old')
  const told: string[] = []
  const proposed: string[] = []
  const account = { generation: 1 }
  const downloads = createPageDownloads({
    saving: {
      async saveTarget({ suggestedName }) {
        proposed.push(suggestedName)
        return { canceled: false, filePath, generation: 1 }
      },
      checkDownloadSession({ generation }) {
        if (generation !== account.generation) throw new Failure('登录账号已变化')
      },
      writeSavedMedia: (path, bytes) => writeFile(path, bytes),
    },
    tell: async message => void told.push(message),
  })
  const download = async (name: string) => {
    const path = await downloads.place(name)
    if (path) await writeFile(path, 'new')
    await downloads.saved(path)
    // The temporary file must be gone after a refused save too, as its removal stands in a finally
    // block.
    await expect(readFile(path ?? '')).rejects.toThrow('ENOENT')
  }
  return { download, downloads, account, told, proposed, content: () => readFile(filePath, 'utf8') }
}

test('a download takes the place of the chosen file, whatever its name would lead to', async () => {
  const { download, told, proposed, content } = await setUp()
  // Splitting at both kinds of slash leaves "九月:价目.csv", and the colon then becomes an underscore.
  await download('../..\\九月:价目.csv')
  expect(proposed).toEqual(['九月_价目.csv'])
  expect(await content()).toBe('new')
  expect(told).toEqual([])
})

test('what came for another account, or not at all, is told and replaces nothing', async () => {
  const { download, downloads, account, told, content } = await setUp()
  // The target keeps generation 1, so the session check throws after the bytes are read and before
  // they are written.
  account.generation = 2
  await download('价目.csv')
  await downloads.saved(null)
  expect(await content()).toBe('old')
  expect(told).toEqual(['登录账号已变化', '文件保存失败，请重试'])
})
