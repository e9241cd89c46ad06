/*
 * Runs the growth store against real files in a temporary folder and checks both what its methods
 * answer and what lies on disk. Every test begins with setUp, which gives it a folder of its own,
 * a store, and `again` for a second store over the same files that shares no memory with the
 * first. A save names the revision it builds on, so the tests carry `revisionId` from one answer
 * into the next call. Several tests write, move or damage the files between two calls, and the
 * store has to notice that by itself.
 */
import { mkdir, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { ArticleBlock } from '#common/articles/blocks.ts'
import { createGrowthStore, ownerFolder } from './index.ts'

async function setUp() {
  const root = await mkdtemp(join(tmpdir(), 'articles-'))
  // Registered right after the folder is made, so that it is removed even when a later step or the
  // test itself fails.
  onTestFinished(() => rm(root, { recursive: true, force: true }))
  const folder = ownerFolder(root, 'ann')
  const file = join(folder, 'content-v1.json')
  // `again` is a function because the moment matters: a store made after files were moved or
  // rewritten starts without anything remembered from before.
  return { folder, file, store: createGrowthStore(root, 'ann'), again: () => createGrowthStore(root, 'ann') }
}

const paragraph = (text: string): ArticleBlock => ({ tag: 'p', children: [{ text }] })
/**
 * The bytes aren't a real PNG; pictures are filed by media type and Base64 alone. Encoding with
 * Buffer matters, because text that doesn't come back identical after decoding would stay in the
 * JSON. Equal content gives equal bytes and so the same file name.
 */
const dataUrl = (content: string) => `data:image/png;base64,${Buffer.from(content.repeat(500)).toString('base64')}`
const picture = (content: string): ArticleBlock => ({ tag: 'img', src: dataUrl(content), alt: '' })

test('a change of the content makes a revision and a history row, a change of the settings neither', async () => {
  const { store } = await setUp()
  const made = await store.createArticle()
  const blocks = [paragraph('早上好')]
  const written = await store.saveArticle(made.articleId, made.revisionId, { blocks, title: '早', theme: 21 })
  // The three words are the three characters of 早上好; the title isn't counted. The history row
  // carries the revision that this save replaced.
  expect(written).toMatchObject({ title: '早', theme: 6, words: 3, history: [{ revisionId: made.revisionId }] })

  // The style isn't kept, so these blocks equal the stored ones, and only the writing setting
  // differs.
  const styled = [{ ...blocks[0], style: { position: 'fixed' } }]
  const same = await store.saveArticle(made.articleId, written.revisionId, {
    blocks: styled,
    writing: { tab: '自定义' },
  })
  // Equality with `written` covers `revisionId` and `history` too, which proves that neither
  // moved.
  expect(same).toEqual({ ...written, writing: { tab: '自定义' } })
  // Even an empty patch is refused when it names a revision that is no longer the present one.
  await expect(store.saveArticle(made.articleId, made.revisionId, {})).rejects.toThrow('文章已在其它页面更新')

  // Saving the settings made no new revision, so the one from `written` is still valid here.
  let { revisionId } = written
  for (let n = 1; n <= 20; n++) {
    const next = await store.saveArticle(made.articleId, revisionId, { title: `第${n}稿` })
    revisionId = next.revisionId
  }
  const [stored] = (await store.read()).articles
  // Before the last save come 21 states: the empty article, 早 and 第1稿 to 第19稿. Twenty fit, so the
  // empty one has gone, and 第20稿 is the article itself.
  expect(stored?.history.map(({ title }) => title)).toEqual([
    '早',
    ...Array.from({ length: 19 }, (_, n) => `第${n + 1}稿`),
  ])
  expect(stored?.writing).toEqual({ tab: '自定义' })
})

test('states of typing leave the history first, oldest first, and the newest state always stays', async () => {
  const { store } = await setUp()
  let { articleId, revisionId, history } = await store.createArticle()
  // The fourth argument tells the kinds of saves apart: without it the save counts as typing, with
  // a list, even an empty one, as a replacement. It marks the state being replaced, not the one
  // being saved.
  async function change(times: number, title: string, replaced: boolean) {
    for (let n = 0; n < times; n++)
      ({ revisionId, history } = await store.saveArticle(
        articleId,
        revisionId,
        { title: title + n },
        replaced ? [] : undefined,
      ))
    return history.map(row => row.title)
  }
  await change(2, '写', false)
  await change(2, '换', true)
  const typed = await change(30, '又写', false)
  // 写1 and 换0 survive because a replacing save followed each of them. 换1 was followed by typing,
  // so it leaves along with 又写0 to 又写10; 又写11 to 又写28 fill the other 18 places.
  expect(typed).toEqual(['写1', '换0', ...Array.from({ length: 18 }, (_, n) => `又写${n + 11}`)])
  await change(30, '又换', true)
  // 又换29 was followed by typing. It stays while it is the newest row, pushing out 又换9, and leaves
  // as soon as 再写0 comes after it.
  expect(await change(2, '再写', false)).toEqual([...Array.from({ length: 19 }, (_, n) => `又换${n + 10}`), '再写0'])
})

test.each([
  [{ writing: { customLength: 0 } }, '写作设置无效'],
  [{ writing: { 立场: 'yes' } }, '写作设置无效'],
  [{ writing: { font: 'x' } }, '写作设置无效'],
  [{ title: 'x'.repeat(201) }, '标题过长'],
  [{ blocks: [{ tag: 'script' }] }, '文章包含不支持的格式'],
])('%o is refused whole', async (patch, sentence) => {
  const { store, file } = await setUp()
  const { articleId, revisionId } = await store.createArticle()
  const before = await readFile(file, 'utf8')
  // The valid theme goes along with each faulty patch, so a store that applied the good part would
  // change the file.
  await expect(store.saveArticle(articleId, revisionId, { theme: 3, ...patch })).rejects.toThrow(sentence)
  expect(await readFile(file, 'utf8')).toBe(before)
})

test('a creation id makes one article, however often it is asked for', async () => {
  const { store } = await setUp()
  // 36 letters from a to f pass as a key, although this is no real UUID.
  const id = 'a'.repeat(36)
  const first = await store.createArticle(null, 'article', id)
  expect(await store.createArticle(null, 'article', id)).toEqual(first)
  // The same id with another kind of article is a conflict, not a repeated request.
  await expect(store.createArticle(null, 'deai', id)).rejects.toThrow('原文章已变更，请从文章管理打开')
  await expect(store.createArticle('nobody')).rejects.toThrow('公众号不存在')
})

test('a picture lies in one file, whoever names it, and the records show it whole', async () => {
  const { store, folder, file, again } = await setUp()
  const { articleId, revisionId } = await store.createArticle()
  const both = [picture('a'), { tag: 'section', children: [picture('a'), picture('b')] } as ArticleBlock]
  const saved = await store.saveArticle(articleId, revisionId, { blocks: both })
  // Changing only the title puts the earlier state into the history, so the same pictures are now
  // referred to from there as well.
  await store.saveArticle(articleId, saved.revisionId, { title: '改了标题' })
  const task = { key: 'k', articleId, status: 'succeeded', imageRefs: { 'https://x.invalid/a': dataUrl('a') } }
  // Object.assign lets a task with only a few members past the type check.
  await store.update(({ tasks }) => void Object.assign(tasks, { k: task }))

  // Picture a occurs twice in the blocks, again in the history and in the task, yet has one file;
  // b has the other.
  expect(await readdir(join(folder, 'pictures'))).toHaveLength(2)
  expect(await readFile(file, 'utf8')).not.toContain('data:image')
  // A new store has no pictures in memory, so these must come from the files.
  const { articles, tasks } = await again().read()
  expect(articles[0]?.blocks).toEqual(both)
  expect(articles[0]?.history.at(-1)?.blocks).toEqual(both)
  expect(tasks.k?.imageRefs).toEqual({ 'https://x.invalid/a': dataUrl('a') })
})

test('a save may name the pictures of its revision by their places', async () => {
  const { store } = await setUp()
  const { articleId, revisionId } = await store.createArticle()
  const first = await store.saveArticle(articleId, revisionId, { blocks: [picture('a'), picture('b')] })
  // Places count from 0 in the order of the named revision: `stored:0` is a and `stored:1` is b.
  const named = (place: number): ArticleBlock => ({ tag: 'img', src: `stored:${place}`, alt: '' })
  const blocks = [{ tag: 'section', children: [named(1)] }, picture('c'), named(0)]
  const next = await store.saveArticle(articleId, first.revisionId, { blocks })
  expect(next.blocks).toEqual([{ tag: 'section', children: [picture('b')] }, picture('c'), picture('a')])
  // The new revision has three pictures, at places 0 to 2, so 3 points at nothing.
  await expect(store.saveArticle(articleId, next.revisionId, { blocks: [named(3)] })).rejects.toThrow('图片格式无效')
})

test('a lost file costs its picture only, which is back with its file whatever was saved meanwhile', async () => {
  // Reading a missing picture file warns on the console, which is expected here.
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  onTestFinished(() => warn.mockRestore())
  const { store, folder, again } = await setUp()
  const { articleId, revisionId } = await store.createArticle()
  await store.saveArticle(articleId, revisionId, { blocks: [picture('a'), paragraph('字')] })
  const [name = ''] = await readdir(join(folder, 'pictures'))
  await rename(join(folder, 'pictures', name), join(folder, name))

  // The first store could still answer the picture from memory; only a new one has to look for the
  // file.
  const next = again()
  const [article] = (await next.read()).articles
  // The round trip through JSON turns the lazy getters into plain strings, so the placeholder URL
  // itself is sent back with the save.
  const blocks = JSON.parse(JSON.stringify(article?.blocks))
  expect(blocks).toEqual([{ tag: 'img', src: expect.stringMatching(/^https:.*\.invalid\//), alt: '' }, paragraph('字')])
  await next.saveArticle(articleId, article?.revisionId ?? '', { blocks: [...blocks, paragraph('又一段')] })
  await rename(join(folder, name), join(folder, 'pictures', name))
  // The placeholder ends in the file name, from which the save recovers the reference. A failed
  // read isn't remembered, so the next one finds the returned file.
  expect((await next.read()).articles[0]?.blocks[0]).toEqual(picture('a'))
})

test('records that were answered never change, and a change that fails changes none', async () => {
  const { store, again } = await setUp()
  const { articleId, revisionId } = await store.createArticle()
  await store.saveArticle(articleId, revisionId, { blocks: [picture('a'), paragraph('字')] })
  // One reader has made the records itself, the other loads them from disk; both must answer
  // frozen ones.
  for (const reader of [store, again()]) {
    const { articles } = await reader.read()
    const whole = JSON.stringify(articles)
    expect(() => Object.assign(articles[0] ?? {}, { title: '别的' })).toThrow(TypeError)
    expect(() => articles[0]?.blocks.push(paragraph('多的'))).toThrow(TypeError)
    const failing = reader.update(data => {
      // Inside an update the article can be written into. Were it frozen, this would throw a
      // TypeError instead of the error expected below.
      Object.assign(data.articles[0] ?? {}, { title: '别的' })
      data.articles.length = 0
      throw new Error('磁盘已满')
    })
    await expect(failing).rejects.toThrow('磁盘已满')
    await reader.createArticle()
    // The new article comes first, so the rest must be exactly the earlier list.
    expect(JSON.stringify((await reader.read()).articles.slice(1))).toBe(whole)
    expect(JSON.stringify(articles)).toBe(whole)
  }
})

test('what another process has written is read before the next change', async () => {
  const { store, again } = await setUp()
  const { articleId, revisionId } = await store.createArticle()
  const other = again()
  const saved = await other.saveArticle(articleId, revisionId, { title: '另一处的标题' })
  expect((await store.read()).articles).toMatchObject([{ title: '另一处的标题' }])
  await other.createArticle()
  // Had the store gone on from what it knew, this write would have lost the article that the other
  // one has just created.
  await store.saveArticle(articleId, saved.revisionId, { title: '这里的标题' })
  expect((await other.read()).articles).toMatchObject([{}, { title: '这里的标题' }])
})

test('what the program doesn’t know in a stored file is written back with it', async () => {
  const { store, file } = await setUp()
  await store.createArticle()
  const { articles, ...rest } = JSON.parse(await readFile(file, 'utf8'))
  // Unknown members at the top and in an account, and an article row without any member, must
  // neither be refused nor filled in.
  const odd = { ...rest, articles: [...articles, {}], accounts: [{ accountId: 'a', later: [1] }], later: {} }
  await writeFile(file, JSON.stringify(odd))
  // `gone` disappears because JSON has no undefined; the key made of a quotation mark checks that
  // keys are escaped.
  await store.update(({ tasks }) => void Object.assign(tasks, { a: { key: 'a' }, gone: undefined, '"': { key: '"' } }))
  expect(JSON.parse(await readFile(file, 'utf8'))).toEqual({ ...odd, tasks: { a: { key: 'a' }, '"': { key: '"' } } })
})

test('pictures that an earlier store holds in its text load, and move out of it', async () => {
  const { store, file } = await setUp()
  await store.createArticle()
  const data = JSON.parse(await readFile(file, 'utf8'))
  data.articles[0].blocks = [picture('old')]
  data.articles[0].cover = { src: dataUrl('cover'), sourceSrc: dataUrl('large') }
  await writeFile(file, JSON.stringify(data))
  expect((await store.read()).articles[0]?.blocks).toEqual([picture('old')])
  // An update that changes nothing is still enough to move the pictures into files.
  await store.update(() => {})
  expect(await readFile(file, 'utf8')).not.toContain('data:image')
  expect((await store.read()).articles[0]).toMatchObject({ blocks: [picture('old')], cover: { src: dataUrl('cover') } })
  expect((await store.read()).articles[0]?.cover).not.toHaveProperty('sourceSrc')
})

test('a damaged or missing store goes on from its backup; one that can’t be read right now is not replaced', async () => {
  const { store, folder, file } = await setUp()
  await store.createArticle()
  await store.createArticle()
  // The file now holds two articles and the backup one, as it is a change behind.
  const whole = await readFile(file, 'utf8')
  const count = async () => (await store.read()).articles.length

  await writeFile(file, whole.slice(0, 50))
  expect(await count()).toBe(1)
  await store.createArticle()
  expect(await count()).toBe(2)
  expect(await readFile(`${file}.damaged`, 'utf8')).toBe(whole.slice(0, 50))
  // The damaged text was set aside and didn't overwrite the backup, which holds the state that the
  // store went on from.
  expect(JSON.parse(await readFile(`${file}.bak`, 'utf8')).articles).toHaveLength(1)

  // A folder in place of the file makes reading fail on every system.
  await rename(file, join(folder, 'good'))
  await mkdir(file)
  await expect(count()).rejects.toThrow('文章目录读取失败，请保留本地文件并重试')
  await expect(store.createArticle()).rejects.toThrow('文章目录读取失败，请保留本地文件并重试')
  await rm(file, { recursive: true })
  await rename(join(folder, 'good'), file)
  expect(await count()).toBe(2)

  await rm(file)
  expect(await count()).toBe(1)
  await store.createArticle()
  expect(await count()).toBe(2)

  // Both files are valid JSON but no store, so there is nothing to go on from, and an empty store
  // must not be made up.
  await Promise.all([writeFile(file, '{}'), writeFile(`${file}.bak`, '{}')])
  await expect(store.read()).rejects.toThrow('文章目录读取失败，请保留本地文件并重试')
})

test('a task that has just been ordered outlives a damaged file', async () => {
  const { store, file } = await setUp()
  await store.createArticle()
  await store.update(({ tasks }) => void Object.assign(tasks, { ordered: { key: 'ordered' } }))
  await writeFile(file, '{')
  // Here the backup can't be a change behind as it is after creating an article: it must already
  // contain the new task.
  expect(await store.read()).toMatchObject({ tasks: { ordered: { key: 'ordered' } }, articles: [{}] })
})
