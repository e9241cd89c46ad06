/*
 * Runs the real page and generation code against the in-memory service, with the clock and the
 * browser globals replaced. `open` builds that setup; a test then starts a task, ends it with
 * `finish` or `fake.advance`, and calls `generation.ask` to let the page notice. What happens
 * between those last two steps is the point of most cases: edits made there are unsaved while the
 * service already holds a newer revision. Results are checked on both sides, in the page's own
 * article and in the stored one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ArticleBlock } from '#common/articles/blocks.ts'
import type { PublicTask } from '#common/articles/tasks.ts'
import { pause } from '#common/waiting.ts'
import { dismissAllToasts, toastStore } from '#ui/kit/notices/toasts.ts'
import { createFakeGrowth } from './fake-growth.ts'
import { createGeneration } from './generation.ts'
import { createGrowthPage, type GrowthPage } from './page.ts'
import { isWaiting, livePreview } from './tasks.ts'

const text = (words: string): ArticleBlock[] => [{ tag: 'p', children: [{ text: words }] }]
/**
 * The toast store is shared by the whole module, so tests read it here and clear it between
 * checks.
 */
const told = () => toastStore.read().map(toast => toast.text)

/**
 * The functions that leave the pages still shown; `comeBack` swaps its page's entry for a new one.
 */
const pages: (() => void)[] = []
beforeEach(() => {
  // From here on time passes only when a test advances it, so autosaves and polls happen at known
  // moments.
  vi.useFakeTimers()
  dismissAllToasts()
})
afterEach(() => {
  // Pages are left while the fake clock and the stubbed globals are still in place. `splice(0)`
  // also empties the list for the next test.
  for (const leave of pages.splice(0)) leave()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** Opens an article in the write view, with a fake service whose task the test controls. */
async function open() {
  const fake = createFakeGrowth()
  // An `EventTarget` gives the stub working event listeners, and the bridge leads straight to the
  // fake.
  vi.stubGlobal('window', Object.assign(new EventTarget(), { dovrelDesktop: { wechatGrowth: fake.answer } }))
  const { articleId } = (await fake.answer({ operation: 'create' })) as { articleId: string }
  const page = createGrowthPage({ view: 'write', article: articleId, account: '' })
  /** Where the user is: in a text, or in a dialog of the editor, which isn't in the page's state. */
  const user = { at: '' }
  // Answers two questions about the screen: whether a dialog is open, be it the page's own or one
  // of the editor's, and whether the caret is in a text field.
  vi.stubGlobal('document', {
    querySelector: () => (user.at === 'dialog' ? user.at : page.store.read().dialog),
    activeElement: { matches: () => user.at === 'text' },
  })
  pages.push(page.show())
  // Lets the opening requests finish before a test edits anything.
  await vi.advanceTimersByTimeAsync(1000)
  const generation = createGeneration(page)
  /** Ends the task in the article service, before the page's next poll. */
  function finish(result: PublicTask['result'], change: Parameters<typeof fake.revise>[1]) {
    // The new revision comes first, as the text is already in the article when the task reports
    // success. The page still holds the older revision until it asks.
    fake.revise(articleId, change)
    fake.advance({ status: 'succeeded', message: '好了', result })
  }
  const stored = () => fake.articles.get(articleId)
  const article = () => page.saving.store.read().article
  /** Leaves the article and opens it again. */
  async function comeBack() {
    // The old page is left first, and the new one meets the same fake, so what it shows has to
    // come from the service.
    pages.pop()?.()
    const again = createGrowthPage({ view: 'write', article: articleId, account: '' })
    pages.push(again.show())
    await vi.advanceTimersByTimeAsync(1000)
    return again
  }
  return { fake, page, generation, finish, stored, article, comeBack, user, saving: page.saving }
}

/** The article's task with this index, as the conversation shows it. */
function shownTask({ store }: GrowthPage, at: number): PublicTask {
  const { task, growth } = store.read()
  const listed = growth.tasks[at]
  if (!listed) throw new Error(`There is no task ${at}`)
  // The page's current task can be ahead of the list, so it wins when both have the same key.
  // Index 0 is the task that was started first.
  return task?.key === listed.key ? task : listed
}

const written = { title: '新文章', blocks: text('写好的正文') }

test('the next instruction is typed while the article is written, and both stay', async () => {
  const { page, generation, finish, stored, article, saving } = await open()
  saving.editArticle({ writing: { ...article()?.writing, composer: '写早餐' } })
  await generation.send()
  // Typed after sending, so it differs from the instruction that was carried out and mustn't be
  // cleared with it.
  saving.editArticle({ writing: { ...article()?.writing, composer: '再短一点' } })
  finish({ ...written, sources: [] }, written)
  // The autosave runs before the next poll and is refused because of the new revision.
  await vi.advanceTimersByTimeAsync(700)
  await generation.ask()
  expect(article()).toMatchObject({ ...written, writing: { composer: '再短一点' } })
  await vi.advanceTimersByTimeAsync(1000)
  expect(stored()).toMatchObject({ ...written, writing: { composer: '再短一点' } })
  expect(page.store.read().task?.status).toBe('succeeded')
})

test('an instruction that was done leaves its field; one that failed stays to be sent again', async () => {
  const { fake, generation, finish, article, saving } = await open()
  const composer = () => article()?.writing?.composer
  saving.editArticle({ writing: { ...article()?.writing, composer: '写早餐' } })
  await generation.send()
  fake.advance({ status: 'failed', message: '没写成' })
  await generation.ask()
  expect([composer(), told()]).toEqual(['写早餐', ['没写成']])
  // The field still holds the failed instruction, so sending again needs no typing.
  await generation.send()
  finish({ ...written, sources: [] }, written)
  await generation.ask()
  expect(composer()).toBe('')
})

test.each([
  ['写早餐', ''],
  ['再短一点', '再短一点'],
])(
  '%# an instruction that was done while the user was elsewhere isn’t done again at the next press',
  async (next, left) => {
    const { generation, finish, article, comeBack, saving } = await open()
    saving.editArticle({ writing: { ...article()?.writing, title: '早餐', composer: '写早餐' } })
    await generation.send()
    saving.editArticle({ writing: { ...article()?.writing, composer: next } })
    // Time for the autosave to store the field. A save of `writing` alone keeps the revision, so
    // it doesn't disturb the task.
    await vi.advanceTimersByTimeAsync(1000)
    // The first page doesn't ask again after this. The page opened next has to see that the
    // instruction is done: a field that still holds 写早餐 is emptied, while 再短一点 stays.
    finish({ ...written, sources: [] }, written)
    expect((await comeBack()).saving.store.read().article).toMatchObject({ ...written, writing: { composer: left } })
  },
)

test('an instruction that was sent on a slow line is followed in the article that was opened again meanwhile', async () => {
  const { fake, generation, comeBack } = await open()
  // Leaves a finished task behind, so that the reopened page first finds an older task that needs
  // no following.
  await generation.start('title', { instruction: '标题' })
  fake.advance({ status: 'succeeded' })
  await generation.ask()
  const slowly = async (input: { operation: string }) => {
    if (input.operation === 'generate') await pause(5000)
    return fake.answer(input)
  }
  Object.assign(window, { dovrelDesktop: { wechatGrowth: slowly } })
  // Not awaited: the answer takes 5000 ms of a clock that stands still until the lines below move
  // it.
  void generation.start('write', { instruction: '写早餐' })
  // Coming back takes 1000 ms, so the request is still under way when the new page has loaded. The
  // task exists only after the next 5000 ms.
  const again = await comeBack()
  await vi.advanceTimersByTimeAsync(5000)
  expect(again.store.read().task).toMatchObject({ workflow: 'write', status: 'pending' })
})

test('an instruction about selected text changes that part, or nothing: never the whole article', async () => {
  const { fake, page, generation, article, saving } = await open()
  // Collects the edit scope of every request so far. An empty list after each attempt shows that
  // none of the earlier ones got through either.
  const scopes = () => fake.asked.flatMap(({ task }) => task?.constraints?.editScope ?? [])
  saving.editArticle({ blocks: text('原来的正文') })
  const parts = [
    '选中的这一段',
    '选中的文字',
    '选中的内容',
    '选中的段落',
    '选中的部分',
    '选中的这几段',
    '选中段落',
    '选中的这句话',
  ]
  for (const composer of parts.map(part => `把${part}改得更轻松`)) {
    saving.editArticle({ writing: { ...article()?.writing, composer } })
    // The same wording has to be caught by each way to start: from the field by `send`, from the
    // field by `start`, and when passed along as an instruction.
    const ways = [
      () => generation.send(),
      () => generation.start('write'),
      () => generation.start('remix', { instruction: composer }),
    ]
    for (const way of ways) {
      await way()
      expect([told(), scopes(), article()?.writing?.composer]).toEqual([['请先在正文里选中要修改的段落'], [], composer])
      dismissAllToasts()
    }
  }
  // The field still holds the last wording of the loop. With a selection it goes through, as the
  // single scoped request.
  page.set({ selectedBlocks: () => ['block-0'] })
  await generation.send()
  expect([told(), scopes()]).toEqual([[], ['block_ids']])
})

test('an instruction that only sounds like a part runs on the whole article', async () => {
  const { fake, generation, article, saving } = await open()
  // Near misses on purpose: 选中的内容 occurs in the title and not in the instruction, and 这段 alone
  // doesn't refer to a selection.
  const writing = { ...article()?.writing, title: '选中的内容为什么火', composer: '把这段写得更具体' }
  saving.editArticle({ blocks: text('原来的正文'), writing })
  await generation.send()
  // One more request follows the generation, so it is the last but one.
  expect(fake.asked.at(-2)?.task).toMatchObject({ workflow: 'rewrite', constraints: { editScope: 'full' } })
})

test('new suggestions drop a topic that was chosen from earlier ones, and keep what was typed', async () => {
  const { fake, page, generation, article, saving } = await open()
  // The suggested title is the topic with a question mark, which lets the rows below tell a chosen
  // topic from one of its titles.
  const topic = (title: string, angle = '') => ({ title, angle, titles: [`${title}？`], emotion: '', genre: '' })
  const suggest = async (...topics: ReturnType<typeof topic>[]) => {
    await generation.start('topic', { instruction: '选题' })
    fake.advance({ status: 'succeeded', result: { topics: topics.map(each => ({ ...each, relevance: 1, score: 1 })) } })
    await generation.ask()
  }
  const write = (title: string) => saving.editArticle({ writing: { ...article()?.writing, title } })
  const title = () => article()?.writing?.title
  await suggest(topic('可颂'), topic('吐司', '旧的'))
  generation.takeTopics()
  // What the title field holds, and what is left after new suggestions. 可颂 was in the first batch
  // only, so the second row, which follows a batch without it, shows that older batches count too.
  // 吐司 is suggested again and stays.
  for (const [given, left] of [
    ['可颂', ''],
    ['可颂？', ''],
    ['我的可颂', '我的可颂'],
    ['吐司', '吐司'],
  ] as const) {
    write(given)
    // Chooses 吐司 from the first batch, with its old angle. If the title still matches, the topic
    // must take the angle of the new batch; otherwise it is dropped.
    page.set({ topic: page.store.read().growth.tasks[0]?.result?.topics?.[1] })
    await suggest(topic('贝果'), topic('吐司', '新的'))
    generation.takeTopics()
    expect([title(), page.store.read().topic?.angle]).toEqual([left, given === '吐司' ? '新的' : undefined])
  }
  // No new suggestions have come since, so taking them again must not clear the title.
  write('可颂')
  generation.takeTopics()
  expect(title()).toBe('可颂')
})

test('text that isn’t saved when a result lands stays, and the result can still be taken', async () => {
  const { page, generation, finish, stored, saving, comeBack } = await open()
  await generation.start('write', { instruction: '写' })
  finish({ ...written, sources: [] }, written)
  // Edited after the service got its new revision, so the next save is bound to be refused.
  saving.editArticle({ blocks: text('我自己的') })
  // An autosave that is refused before the next poll shows no error.
  await vi.advanceTimersByTimeAsync(700)
  expect([told(), page.store.read().error]).toEqual([[], ''])
  await generation.ask()
  expect(stored()?.blocks).toEqual(text('我自己的'))
  // The page has set the result aside itself: the service had reported success, and the message is
  // the one that `setAside` gives.
  expect(page.store.read().task).toMatchObject({ status: 'review', message: '文章已更新，生成结果已保留' })
  expect(await page.saveOrExplain()).toBe('')

  // The result outlives the view.
  const again = await comeBack()
  expect(again.saving.store.read().article?.blocks).toEqual(text('我自己的'))
  // A new generation object on a new page: accepting relies on the stored task, not on anything
  // remembered from before.
  await createGeneration(again).accept(shownTask(again, 0))
  expect(again.saving.store.read().article).toMatchObject(written)
  expect(await again.saveOrExplain()).toBe('')
  expect(stored()).toMatchObject(written)
  expect(again.store.read().task).toMatchObject({ status: 'succeeded', message: '' })

  // It has replaced the user's text, which comes back in turn.
  await createGeneration(again).restore(shownTask(again, 0))
  expect(again.saving.store.read().article?.blocks).toEqual(text('我自己的'))
})

test.each([
  ['ended', '我自己的', 'review'],
  ['cancelled', '', 'succeeded'],
])('a result waits until the word that is being composed is %s', async (_, own, status) => {
  const { page, generation, finish, article, saving } = await open()
  await generation.start('write', { instruction: '写' })
  saving.compose(true)
  finish({ ...written, sources: [] }, written)
  await generation.ask()
  // The result has been asked for but isn't applied, since replacing the text would break the
  // composition.
  expect(article()?.blocks).toEqual([])
  // An ended composition leaves text of the user's own, so the result goes to review. A cancelled
  // one leaves nothing, so the result is applied.
  if (own) saving.editArticle({ blocks: text(own) })
  saving.compose(false)
  await generation.ask()
  expect([article()?.blocks, page.store.read().task?.status]).toEqual([text(own || '写好的正文'), status])
})

test('every result that waits can still be taken after later generations', async () => {
  const { fake, page, generation, finish, article, saving } = await open()
  const write = async (title: string, end: (result: typeof written & { sources: [] }) => void) => {
    await generation.start('write', { instruction: title })
    end({ ...written, title, sources: [] })
    await generation.ask()
  }
  // Set aside by the page, because the user's edit comes between the result and the question.
  await write('搁下的', result => {
    finish(result, { title: '搁下的', blocks: written.blocks })
    saving.editArticle({ title: '我的', blocks: text('我自己的') })
  })
  await write('待确认的', result => fake.advance({ status: 'review', message: '请对比', result }))
  // Cancelled, yet it carries a result and is marked as withdrawn, so it counts as waiting.
  await write('停下的', result => fake.advance({ status: 'cancelled', withdrawn: true, result }))
  expect(article()?.messages.map(({ content }) => content)).toEqual(['搁下的', '待确认的', '停下的'])
  await write('没写成的', () => fake.advance({ status: 'failed', message: '没写成' }))

  expect([0, 1, 2, 3].map(at => isWaiting(shownTask(page, at)))).toEqual([true, true, true, false])
  // Taken out of order, the later one first. Each acceptance makes a new revision, which the next
  // has to name.
  for (const at of [1, 0]) {
    await generation.accept(shownTask(page, at))
    expect(article()?.title).toBe(['搁下的', '待确认的'][at])
    expect(isWaiting(shownTask(page, at))).toBe(false)
  }
  // Accepting older results leaves the latest task as the page's current one.
  expect(page.store.read().task?.message).toBe('没写成')
})

test.each([
  ['a title that was generated goes with its text', {}, { title: '我的标题', theme: 6 }],
  ['a title and a theme that were chosen later stay', { title: '新标题', theme: 4 }, { title: '新标题', theme: 4 }],
])('the text before a rewrite comes back: %s', async (_, later, expected) => {
  const { generation, finish, saving, stored, page, fake } = await open()
  saving.editArticle({ title: '我的标题', blocks: text('我的正文') })
  await generation.start('rewrite', { instruction: '改得更轻松' })
  // Read after the start, when the user's text has been stored, and before `finish` makes another
  // revision.
  const replacedRevisionId = stored()?.revisionId
  finish(written, written)
  await generation.ask()
  saving.editArticle(later)
  // The fake fills in `replacedRevisionId` only on acceptance, so a task that succeeded directly
  // gets it here.
  const task = { ...shownTask(page, 0), replacedRevisionId }
  await generation.restore(task)
  await saving.flushArticle()
  expect(stored()).toMatchObject({ ...expected, blocks: text('我的正文') })

  // The service's refusal is replaced by a message that tells the user why the text can't come
  // back.
  fake.refusals.restore = '历史版本不存在'
  await expect(generation.restore(task)).rejects.toThrow('生成前的正文已不在最近二十个版本中')
})

test('a theme that is chosen while a text is written is that text’s, which stays in sight', async () => {
  const { fake, page, generation, finish, stored, saving } = await open()
  await generation.start('write', { instruction: '写' })
  fake.advance({ preview: { ...written, phase: 'compose' } })
  await generation.ask()
  // Between two polls the page alone knows what was saved.
  for (const [change, isShown] of [
    [{ theme: 3 }, true],
    [{ theme: 5 }, true],
    [{ title: '我的' }, false],
  ] as const) {
    // The changes add up, so the title comes last. Each save makes a new revision while the task
    // keeps its base; the preview survives this for a theme but not for a title.
    saving.editArticle(change)
    await saving.flushArticle()
    expect(livePreview(page.store.read().task, saving.store.read()) !== null).toBe(isShown)
  }
  finish({ ...written, sources: [] }, written)
  // Unsaved when the result lands, like the text in the earlier test, but a theme doesn't send the
  // result to review.
  saving.editArticle({ theme: 4 })
  await generation.ask()
  await saving.flushArticle()
  expect(stored()).toMatchObject({ ...written, theme: 4 })
})

test('a new cover leaves the text that is being written alone', async () => {
  const { generation, finish, stored, saving } = await open()
  await generation.start('cover', { instruction: '画' })
  const cover = { src: 'data:,', assetId: '', model: '', alt: '', width: 1, height: 1 }
  finish({ prompt: '', alt: '' }, { cover: { ...cover, textPolicy: 'none', rendition: 'native-wide-v3' } })
  // The title is unsaved when the cover lands. Both must reach the service: the cover from the
  // task, the title from the autosave.
  saving.editArticle({ title: '我的标题' })
  await generation.ask()
  await vi.advanceTimersByTimeAsync(700)
  expect(stored()).toMatchObject({ title: '我的标题', cover: { alt: '' } })
})

test.each(['title', 'cover'] as const)(
  'a finished %s shows itself, but takes neither an open dialog’s place nor the caret',
  async workflow => {
    const { page, generation, finish, user } = await open()
    const own = workflow === 'title' ? 'titles' : 'cover'
    // For each row, the dialog open when the result lands, the one expected afterwards, and where
    // the user is. The last two rows can't be told from the page's state, only from the document.
    for (const [opened, shown, at] of [
      [null, own, ''],
      ['themes', 'themes', ''],
      [own, own, ''],
      [null, null, 'dialog'],
      [null, null, 'text'],
    ] as const) {
      page.set({ dialog: null })
      await generation.start(workflow, { instruction: '做' })
      // Set after the start, because a start that succeeds closes the dialog.
      page.set({ dialog: opened })
      user.at = at
      finish(workflow === 'title' ? { titles: [] } : { prompt: '' }, {})
      await generation.ask()
      expect(page.store.read().dialog).toBe(shown)
    }
  },
)

test('a result that could not be read comes with the next question, and is told once', async () => {
  const { fake, page, generation, finish, article } = await open()
  await generation.start('write', { instruction: '写' })
  finish({ ...written, sources: [] }, written)
  // The task can still be asked for, but the article that holds its result can't be read.
  fake.refusals.read = '磁盘忙'
  await generation.ask()
  expect([page.store.read().error, article()?.title]).toEqual(['磁盘忙', '未命名文章'])
  delete fake.refusals.read
  await generation.ask()
  // The toast waits until the text has arrived, so two questions give one 好了.
  expect([page.store.read().error, article()?.title, told()]).toEqual(['', '新文章', ['好了']])
})

test('one press begins one generation; what can’t begin is told and leaves the dialog', async () => {
  const { fake, page, generation } = await open()
  page.set({ dialog: 'length' })
  fake.refusals.generate = '请先等待本次生成结束'
  await generation.start('write', { instruction: '写' })
  expect([told(), page.store.read().dialog]).toEqual([['请先等待本次生成结束'], 'length'])
  delete fake.refusals.generate
  // Two starts at the same moment, then a third while the first task is pending. The earlier
  // refusal created no task, so a count of 1 means that just one of these began.
  await Promise.all([
    generation.start('write', { instruction: '写' }),
    generation.start('title', { instruction: '写' }),
  ])
  await generation.start('write', { instruction: '写' })
  expect([fake.tasks.size, page.store.read().dialog]).toEqual([1, null])
})
