/*
 * Runs the article controller against a real store in a temporary folder, with the platform faked
 * where a test needs it. Operations go through execute as a caller would send them. A second store
 * on the same folder and user plants records that no operation here creates, such as a running
 * task or an authorised account, and reads back what was saved. Changing the shared account object
 * plays a sign-in by somebody else.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { GrowthArticle, GrowthState } from '#common/articles/records.ts'
import { createGrowthController } from './controller.ts'
import type { WechatPlatform } from './platform/index.ts'
import { createGrowthStore } from './store/index.ts'

const wx = (letter: string) => `wx${letter.repeat(16)}:wx${letter.repeat(16)}`

async function setUp(platform: Partial<WechatPlatform> = {}) {
  const root = await mkdtemp(join(tmpdir(), 'articles-'))
  // Registered as soon as the folder exists, so it is removed even when the rest of the set-up or
  // the test fails.
  onTestFinished(() => rm(root, { recursive: true, force: true }))
  const account = { generation: 1, user: { id: 'ann' } }
  const { execute } = createGrowthController({
    root,
    // Each call copies the generation as it is at that moment, so a later increment shows up as a
    // change. The user object stays shared, and setting account.user.id signs another person in or
    // out.
    snapshot: () => ({ ...account }),
    platform: platform as WechatPlatform,
    myContext: { read: async () => ({ categories: [] }) },
  })
  // The type parameter is a cast for the test's convenience; nothing checks the answer against it.
  const run = <Answer = GrowthArticle>(operation: string, fields: object = {}) =>
    execute({ operation, ...fields }) as Promise<Answer>
  // This user must match account.user.id, since each user has a store of their own.
  return { run, execute, account, store: createGrowthStore(root, 'ann') }
}

const id = crypto.randomUUID()
/**
 * Makes the request exactly 9,000,000 characters as JSON. The wrapping with an empty url takes 36,
 * which leaves 8,999,964 for the url. One more character is refused in the table below, and this
 * length passes in the test after it.
 */
const longestUrl = 'x'.repeat(9_000_000 - JSON.stringify({ operation: 'imageImport', url: '' }).length)

// Covers a name inherited by every object (toString), a field that the operation doesn't take, a
// missing id and an id in the wrong case.
test.each([
  [null],
  [[]],
  [{ operation: 'drop' }],
  [{ operation: 'toString' }],
  [{ operation: 'state', articleId: id }],
  [{ operation: 'read' }],
  [{ operation: 'read', articleId: id.toUpperCase() }],
  [{ operation: 'imageImport', url: `${longestUrl}x` }],
])('input %# is refused before anything is read', async input => {
  const { execute } = await setUp()
  await expect(execute(input)).rejects.toThrow('文章操作参数无效')
})

test('the longest input passes, and nobody signed in is told so', async () => {
  const { run, account } = await setUp()
  // No importer was given in setUp, so this sentence comes from the operation itself and proves
  // that the input got past the size check.
  await expect(run('imageImport', { url: longestUrl })).rejects.toThrow('图片读取服务连接失败，请重试')
  account.user.id = ''
  await expect(run('state')).rejects.toThrow('请先登录Morvia账号')
})

test('an article goes through its life, and the list shows what is there', async () => {
  const { run, store } = await setUp()
  const older = await run('create')
  const draft = await run('create', { kind: 'deai' })
  // The creationId becomes the articleId, as the list below shows by starting with it.
  const { articleId, revisionId } = await run('create', { creationId: id })
  await run('save', { articleId, revisionId, patch: { blocks: [{ tag: 'p', children: [{ text: '你好 吗' }] }] } })
  const shown = async () => (await run<GrowthState>('state')).articles.map(article => article.articleId)
  expect(await shown()).toEqual([id, older.articleId])
  // "你好 吗" counts as 3 words: one for each character, none for the space. The deai draft is
  // missing from the list and comes as toolDraft instead.
  expect(await run('state')).toMatchObject({ articles: [{ words: 3 }, { words: 0 }], toolDraft: draft })
  expect(draft).not.toHaveProperty('ownerId')

  // A pending task planted straight in the store is enough to block the deletion. Clearing the
  // tasks afterwards lets the same call through.
  const task = { key: 'k', articleId, status: 'pending' }
  await store.update(({ tasks }) => void Object.assign(tasks, { k: task }))
  await expect(run('delete', { articleId })).rejects.toThrow('请先结束当前生成任务')
  await store.update(data => void Object.assign(data, { tasks: {} }))
  await run('delete', { articleId })
  expect(await shown()).toEqual([older.articleId])
  await expect(run('read', { articleId })).rejects.toThrow('文章不存在')
  expect(await run('restoreDeleted', { articleId })).toMatchObject({ blocks: [{ tag: 'p' }] })

  // Read again for the current revision, because the revisionId from creation went stale with the
  // first save. The rename further down uses that stale one on purpose.
  const changed = await run('read', { articleId })
  const [first] = await run<{ revisionId: string }[]>('history', { articleId })
  const back = { articleId, revisionId: changed.revisionId, historyId: first?.revisionId }
  expect(await run('restore', back)).toMatchObject({ blocks: [] })
  await expect(run('rename', { articleId, revisionId, title: '新' })).rejects.toThrow('文章已在其它页面更新')
  // This revision is just as stale as the one in the rename, yet the answer is about the
  // parameters: the patch is checked before the revision.
  const design = { articleId, revisionId, patch: { design: null } }
  await expect(run('save', design)).rejects.toThrow('文章修改参数无效')
})

test('exports carry a name that any system takes, and a cover only when it is fit for one', async () => {
  const { run, store } = await setUp()
  const { articleId, revisionId } = await run('create')
  await run('rename', { articleId, revisionId, title: '早/晚: "好"' })
  // The slash, the colon and both quotation marks each become an underscore, while the space
  // stays.
  expect(await run('export', { articleId })).toMatchObject({ name: '早_晚_ _好_.md' })
  await expect(run('imageExport', { articleId })).rejects.toThrow('请先生成封面')
  const cover = { src: 'data:image/jpeg;base64,AAAA', textPolicy: 'some', rendition: 'old' }
  // The cover starts with both faults, and the text policy is reported first. Once that is mended,
  // the rendition is what stops the export.
  for (const [change, sentence] of [
    [{}, '请先重新生成无字封面'],
    [{ textPolicy: 'none' }, '请先重新生成横版封面'],
  ] as const) {
    await store.update(({ articles }) => void Object.assign(articles[0] ?? {}, { cover: { ...cover, ...change } }))
    await expect(run('imageExport', { articleId })).rejects.toThrow(sentence)
  }
})

/**
 * The reads are text here; a test below finds them stored as the number 12.
 */
const row = { title: '旧文', publishedAt: '2026-01-05', reads: '12' }

// None and 101 stand just outside the allowed 1 to 100. A well-formed id that the account doesn't
// have and a malformed one get different sentences.
test.each([
  [[], '请填写1至100篇文章'],
  [Array(101).fill(row), '请填写1至100篇文章'],
  [[{ ...row, title: ' ' }], '请填写有效的文章标题、摘要与作者'],
  [[{ ...row, url: 'http://a.example' }], '文章链接须为HTTPS地址'],
  [[{ ...row, reads: ' ' }], '请填写阅读量'],
  [[{ ...row, likes: -1 }], '文章数据须为非负整数'],
  [[{ ...row, publishedAt: '昨天' }], '请填写有效发布时间'],
  [[{ ...row, id }], '文章不属于当前公众号'],
  [[{ ...row, id: 'x' }], '文章条目重复或无效'],
])('past articles %# are refused', async (entries, sentence) => {
  const { run, store } = await setUp()
  await store.update(({ accounts }) => void accounts.push({ accountId: 'own' }))
  await expect(run('manual', { accountId: 'own', entries })).rejects.toThrow(sentence)
})

test('past articles replace the list; rows that were in it keep their id', async () => {
  const { run, store } = await setUp()
  await store.update(({ accounts }) => void accounts.push({ accountId: 'own' }))
  const entries = async () => (await store.read()).accounts[0]?.manualArticles ?? []
  // Two equal rows without an id are both kept, so rows aren't merged by their content.
  expect(await run('manual', { accountId: 'own', entries: [row, row] })).toEqual({ saved: 2 })
  const [kept] = await entries()
  await run('manual', { accountId: 'own', entries: [{ ...kept, likes: '3' }] })
  // Matching an array also compares its length, so this proves that the second row is gone. The
  // likes sent as "3" have become a number.
  expect(await entries()).toMatchObject([{ id: kept?.id, reads: 12, likes: 3, watching: null, source: 'manual' }])
  await expect(run('account', { accountId: 'own', patch: { ownerId: 'bob' } })).rejects.toThrow('公众号设置无效')
})

test('the platform’s accounts come with what the user has set here; those that it no longer has go', async () => {
  const listed = [{ accountId: wx('a'), name: '禾田烘焙', officialState: 'authorized' }]
  const state = async () => ({ accounts: listed, authorizations: [], syncs: [] })
  const { run, store } = await setUp({ state })
  // One account made here, one that the platform lists too, and one that it no longer lists. The
  // first stays, the second keeps its own name and gains the official state, the third goes.
  const local = [{ accountId: 'own' }, { accountId: wx('a'), name: '我的店', audience: '街坊' }, { accountId: wx('b') }]
  await store.update(data => void Object.assign(data, { accounts: local }))
  await run('connections')
  expect((await run<GrowthState>('state')).accounts).toEqual([
    { accountId: 'own' },
    { accountId: wx('a'), name: '我的店', audience: '街坊', officialState: 'authorized' },
  ])
})

test('a sync moves the article to its account, unless the article has changed meanwhile', async () => {
  // The fake sync calls whatever this holds at the time, which lets a test change the article
  // while a sync is under way.
  let during = async () => {}
  const sync = (async () => during()) as unknown as WechatPlatform['sync']
  const { run, store } = await setUp({ sync })
  const accounts = [{ accountId: wx('a'), officialState: 'authorized' }, { accountId: wx('b') }]
  await store.update(data => void Object.assign(data, { accounts }))
  const { articleId, revisionId } = await run('create')
  const to = (accountId: string) => run('syncTo', { articleId, revisionId, accountId, intent: 'sync' })
  const account = async () => (await run('read', { articleId })).accountId

  await expect(to(wx('b'))).rejects.toThrow('请选择已授权的公众号')
  // The rename lands inside the sync and gives the article a new revision, so the account isn't
  // written to it. The next attempt still sends the old revision and is refused.
  during = async () => void (await run('rename', { articleId, revisionId, title: '改了' }))
  await to(wx('a'))
  expect(await account()).toBeNull()
  await expect(to(wx('a'))).rejects.toThrow('文章已更新，请保存后重新同步')
})

test('another account that signs in during an operation gets nothing of it', async () => {
  const { run, account } = await setUp()
  // Deliberately not awaited: execute notes the account before its first pause, so the increment
  // on the next line falls in the middle of the operation.
  const answer = run('create')
  account.generation++
  await expect(answer).rejects.toThrow('账号已变化，请重新打开文章')
  account.user.id = 'bob'
  expect(await run('state')).toMatchObject({ articles: [] })
})
