/*
 * Checks the article engine from its outer entrance: what reaches the clipboard, what is written
 * to a file and how failures are worded. The store is real and sits in a temporary folder, while
 * clipboard and saving are mocks. Every set-up creates and saves one article first, so the tests
 * begin with a title and two paragraphs.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { GrowthArticle } from '#common/articles/records.ts'
import { type ArticleGrowthOptions, createArticleGrowth } from './index.ts'

async function setUp() {
  const root = await mkdtemp(join(tmpdir(), 'articles-'))
  onTestFinished(() => rm(root, { recursive: true, force: true }))
  const account = { generation: 1, user: { id: 'ann' } }
  const copy = vi.fn(async () => {})
  // The save mock hands out this very object, so a test changes the user's next answer by changing
  // it. Its generation matches the account's until then.
  const target = { canceled: false, filePath: '/saved.md', generation: 1 }
  const saving = {
    saveTarget: vi.fn(async () => target),
    checkDownloadSession: vi.fn(),
    writeSavedMedia: vi.fn(async () => {}),
    addOpenedPath: vi.fn(),
  }
  // Only what these tests touch is supplied, hence the cast.
  const engine = createArticleGrowth({
    root,
    saving,
    shell: { copy },
    snapshot: () => ({ ...account }),
    request: async () => ({}),
  } as unknown as ArticleGrowthOptions)
  const run = (operation: string, fields: object = {}) => engine.execute({ operation, ...fields })
  const { articleId, revisionId } = (await run('create')) as GrowthArticle
  const blocks = [
    { tag: 'p', children: [{ text: '早' }] },
    { tag: 'p', children: [{ text: '晚' }] },
  ]
  await run('save', { articleId, revisionId, patch: { title: '一天', blocks } })
  // The returned run is bound to the prepared article, unlike the one used above.
  return { run: (operation: string) => run(operation, { articleId }), account, copy, target, saving }
}

test('an article is copied as text and as it looks, in one item', async () => {
  const { run, copy } = await setUp()
  expect(await run('copy')).toEqual({ copied: true })
  // The s flag lets the dots cross line breaks in the HTML.
  expect(copy).toHaveBeenCalledExactlyOnceWith({
    text: '一天\n\n早\n\n晚',
    html: expect.stringMatching(/<section.*一天.*早/s),
  })
})

test('an export is written where the user says, unless they cancel or somebody else is signed in by then', async () => {
  const { run, target, saving } = await setUp()
  expect(await run('export')).toEqual({ canceled: false, path: '/saved.md' })
  expect(saving.saveTarget).toHaveBeenCalledWith({ suggestedName: '一天.md' })
  // The exact bytes matter: the title as a heading, blank lines between the paragraphs and a line
  // break at the end.
  expect(saving.writeSavedMedia).toHaveBeenCalledExactlyOnceWith('/saved.md', Buffer.from('# 一天\n\n早\n\n晚\n'))
  target.canceled = true
  expect(await run('export')).toEqual({ canceled: true })
  // Generation 2 from the dialog against 1 at the start means that somebody else signed in. The
  // count of one write below is still that of the first export.
  Object.assign(target, { canceled: false, generation: 2 })
  await expect(run('export')).rejects.toThrow('登录账号已变化，请重新导出')
  expect(saving.writeSavedMedia).toHaveBeenCalledOnce()
})

test('what the system says in its own language is told in the user’s', async () => {
  const { run, copy } = await setUp()
  // The message is replaced but the code is kept, so callers can still tell the failures apart.
  copy.mockRejectedValue(Object.assign(new Error('connect ECONNREFUSED'), { code: 'ECONNREFUSED' }))
  await expect(run('copy')).rejects.toMatchObject({
    message: '操作未完成，请检查网络和磁盘空间后重试',
    code: 'ECONNREFUSED',
  })
})

test('a folder that refuses the file is told in words that the user understands', async () => {
  const { run, saving } = await setUp()
  saving.writeSavedMedia.mockRejectedValue(Object.assign(new Error('EACCES: open'), { code: 'EACCES' }))
  await expect(run('export')).rejects.toThrow('保存位置无写入权限，请选择其他位置')
  // A file that was never written must not be listed as opened.
  expect(saving.addOpenedPath).not.toHaveBeenCalled()
})

test('an engine that could not be loaded holds up neither an update nor the end of the program', async () => {
  // Without a folder, shell or saving the engine can't be built. Requests fail, but waiting for it
  // to become idle must still end.
  const broken = createArticleGrowth({ snapshot: () => null } as unknown as ArticleGrowthOptions)
  await expect(broken.execute({ operation: 'state' })).rejects.toThrow()
  await expect(broken.whenIdle()).resolves.toBeUndefined()
})
