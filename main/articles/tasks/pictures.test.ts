/*
 * Checks how picture tasks move from an order to the article, with a fake host that gives prepared
 * answers and fake media that records what was ordered. A test starts a task, polls it with
 * `run('task')` or drives it to its end, and changes the article in between to see whether the
 * result is applied or waits in `review`. The callback given to `fakeMedia` decides at each step
 * whether a picture fails, often through a flag that the test flips halfway. The length and
 * content of `orders` then show whether a retry, a stop or a lost connection would have been paid
 * for twice.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { type ArticleBlock, isText } from '#common/articles/blocks.ts'
import type { GrowthArticle, GrowthState } from '#common/articles/records.ts'
import type { PublicTask } from '#common/articles/tasks.ts'
import { SMART_THEME } from '#common/articles/themes/palettes.ts'
import { Failure } from '#common/failure.ts'
import { fakeHost, fakeMedia, paragraph, reviewed, setUpTasks, written } from './fixture.ts'

const text = ['一', '二', '三'].map(paragraph)
/**
 * One picture after each of the three paragraphs, so a finished article reads 文图0文图1文图2 and a gap
 * shows which picture is missing.
 */
const plan = [0, 1, 2].map(afterBlock => ({
  afterBlock,
  prompt: '晨光里的面包店，橱窗里是面包',
  alt: `图${afterBlock}`,
}))
const green = { accent: '#15803d', secondary: '#166534', treatment: 'cards' }
const looks = { mediaPlan: plan, design: green }
/**
 * The second answer needs the plan and the colours inside the review's own JSON object. `looks`
 * loses its closing brace, gets a comma and takes the place of the review's opening brace:
 * `{"a":1}` put into `{"b":2}` gives `{"a":1,"b":2}`.
 */
const answers = [
  written('新题', text, looks),
  reviewed('新题', text).replace(/^{/, `${JSON.stringify(looks).slice(0, -1)},`),
]
const described = JSON.stringify({ prompt: '一只刚出炉的面包，晨光', alt: '面包' })
const cover = { workflow: 'cover', instruction: '生成封面' } as const
const write = { workflow: 'write', constraints: { imagePolicy: 'search_or_generate' } } as const

/**
 * Shows the sequence of blocks as a string: a picture becomes its alt text and any other block 文.
 * 文图0文文图2 thus says that the second paragraph has no picture after it.
 */
const order = (blocks: ArticleBlock[]) =>
  blocks.map(block => (!isText(block) && block.tag === 'img' ? block.alt : '文')).join('')

test('a picture that fails holds up no other, and a retry makes only that one, whatever was changed beside the text', async () => {
  let isOff = true
  // `retryFresh` marks a final failure. `retryItems` then raises the item's attempt and clears its
  // state, so the retry goes out under a new key instead of asking again for a job that is dead.
  const spent = Object.assign(new Failure('图片生成未完成，请重试'), { retryFresh: true })
  const { media, orders } = fakeMedia(({ spec }) => (isOff && spec.alt === '图1' ? spent : undefined))
  const { made, article, toEnd, edit, ask, run, store } = await setUpTasks(fakeHost([...answers, described]), { media })
  await ask('save', { patch: { theme: SMART_THEME } })
  const task = await made(write)
  // The base revision shown is the one that the task itself created by applying its text, because
  // `mediaBaseRevisionId` takes precedence over the input's. A later retry is measured against
  // that text.
  expect(task).toMatchObject({ status: 'succeeded', mediaFailures: 1, baseRevisionId: (await article()).revisionId })
  expect(task.message).toBe('部分配图未完成，正文已保存，已完成的图片也已保留。')
  expect(order((await article()).blocks)).toBe('文图0文文图2')

  isOff = false
  expect(await made(cover)).toMatchObject({ status: 'succeeded' })
  const { blocks } = await article()
  // One added paragraph is enough to refuse the retry, since it would rebuild the blocks from the
  // task's own text and drop the addition. Saving the old blocks again lifts the refusal: the
  // blocks are compared by content, not by revision.
  await ask('save', { patch: { blocks: [...blocks, paragraph('字')] } })
  const again = () => ask('retryMedia', { key: task.key })
  await expect(again()).rejects.toThrow('文章已修改，请先保留当前稿件，再重新安排配图')
  await ask('save', { patch: { blocks } })
  // Title and colours are changed before the retry, which copies both from the article into its
  // result. Without that copy, finishing would bring back 新题 and the green design.
  await edit('我的题')
  // As a later generation does that only changes the colours.
  const blue = { ...green, accent: '#1d4ed8' }
  await store.update(({ articles }) => void Object.assign(articles[0] ?? {}, { design: blue }))
  await ask('save', { patch: { theme: 3 } })
  await again()
  // Listed last: a cover that had failed before it would show its failure again once the pictures are there.
  expect((await run<GrowthState<PublicTask>>('state')).tasks.at(-1)).toMatchObject({ key: task.key, status: 'pending' })
  // This change comes while the retry is pending. The task must still end as `succeeded` and not
  // in `review`, so a new theme doesn't count as a change to the text.
  await ask('save', { patch: { theme: 5 } })
  const whole = await toEnd(task.key)
  expect(whole).toMatchObject({ status: 'succeeded', message: '', mediaFailures: 0 })
  // The article was empty before, so there is no text to bring back.
  expect(whole.replacedRevisionId).toBeUndefined()
  const illustrated = await article()
  expect(illustrated).toMatchObject({ title: '我的题', theme: 5, design: blue })
  expect(order(illustrated.blocks)).toBe('文图0文图1文图2')
  // Three pictures in the first run and one new attempt for 图1 make four different keys. Had the
  // retry ordered 图0 or 图2 anew, there would be more.
  expect(new Set(orders).size).toBe(4)
  await expect(again()).rejects.toThrow('没有可重试的配图')
  await edit('改了')
  expect((await article()).messages).toHaveLength(4)
})

test.each([
  ['as it was generated takes its missing pictures', false],
  ['with corrections keeps them, and takes no more pictures', true],
])('a text that is used again %s', async (_, isCorrected) => {
  let isOff = true
  // This failure has no `retryFresh`, unlike the one in the test above, so a retry keeps the
  // item's attempt and state.
  const { media } = fakeMedia(({ spec }) =>
    isOff && spec.alt === '图1' ? new Failure('图片生成未完成，请重试') : undefined,
  )
  const { made, ask, edit, toEnd, article } = await setUpTasks(fakeHost([...answers]), {
    media,
    blocks: [paragraph('原文')],
  })
  const { key, replacedRevisionId: historyId } = await made(write)
  await edit('改过的题')
  const { blocks } = await article()
  const left = isCorrected ? [...blocks, paragraph('改过')] : blocks
  await ask('save', { patch: { blocks: left } })
  // Going back to the text from before the task and accepting the task again must return what the
  // user had left there, including a correction, and not the text as first generated.
  await ask('restore', { historyId })
  expect(await ask('accept', { key })).toMatchObject({ title: '改过的题', blocks: left })
  isOff = false
  const retried = ask('retryMedia', { key })
  if (isCorrected) return expect(retried).rejects.toThrow('文章已修改，请先保留当前稿件，再重新安排配图')
  await retried
  // An edit after the retry has begun makes the article differ from the revision that the retry
  // started from, so the result waits in `review`. The same edit before the retry would have been
  // taken over.
  await edit('改了')
  expect(await toEnd(key)).toMatchObject({ status: 'review' })
  // Accepting brings the text with the retried pictures, not the version from the history without them.
  const whole = '文图0文图1文图2'
  expect(order((await ask('accept', { key })).blocks)).toBe(whole)
  await ask('restore', { historyId: (await toEnd(key)).replacedRevisionId })
  expect(order((await ask('accept', { key })).blocks)).toBe(whole)
})

test.each(['at once', 'from a store where it waits'])(
  'a cover belongs to no text: it comes %s, and stays',
  async way => {
    const host = fakeHost([written('新题', [paragraph('甲')]), described])
    const { made, generate, edit, toEnd, ask, run, article, store } = await setUpTasks(host, {
      ...fakeMedia(),
      blocks: text,
    })
    const { key, replacedRevisionId: historyId } = await made()
    const { key: coverKey } = await generate(cover)
    await edit('改过的题')
    // The title changed while the cover was made, yet the cover is applied at once: `afterPicture`
    // doesn't compare revisions for covers, as they replace no text.
    expect(await toEnd(coverKey)).toMatchObject({ status: 'succeeded' })
    if (way !== 'at once') {
      // Puts the store into the state where a finished cover still waits for approval: the article
      // has none and the task is in `review`. Accepting it must lead to the same article as the
      // direct way.
      await store.update(({ articles: [open], tasks }) => {
        delete open?.cover
        Object.assign(tasks, { [coverKey]: { ...tasks[coverKey], status: 'review' } })
      })
      await ask('accept', { key: coverKey })
    }
    expect(await article()).toMatchObject({ title: '改过的题', cover: { alt: '面包' } })
    expect(await ask('restore', { historyId })).toMatchObject({ blocks: text, cover: { alt: '面包' } })
    const { tasks } = await run<GrowthState<PublicTask>>('state')
    // Restoring the earlier text withdraws the task that wrote the replaced one, but not the
    // cover's task. Accepting the text again below therefore finds the cover still in place.
    expect(tasks.filter(({ withdrawn }) => withdrawn)).toMatchObject([{ key }])
    const used = { title: '改过的题', blocks: [paragraph('甲')], cover: { alt: '面包' } }
    expect(await ask('accept', { key })).toMatchObject(used)
  },
)

test('a picture outlives a lost poll; after long trouble a retry finds the order that was paid', async () => {
  // Only `Date` is faked, so real timers and promises go on working while the test moves the
  // clock.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const lost = new Failure('云端连接中断', { status: 503 })
  let isAway = false
  // The connection is lost only for a picture that already has a job. The order itself gets
  // through, which is the case where money is spent but no picture has arrived.
  const { media, orders } = fakeMedia(({ state, spec }) =>
    isAway && state.jobId && spec.alt === '图0' ? lost : undefined,
  )
  const { generate, article, run, toEnd } = await setUpTasks(fakeHost([...answers]), { media })
  const { key } = await generate(write)
  while (orders.length === 0) await run('task', { key })
  isAway = true
  for (const _ of [1, 2]) await expect(run('task', { key })).rejects.toThrow('云端连接中断')
  expect(await run('state')).toMatchObject({ tasks: [{ status: 'pending' }] })

  // Until now a lost poll rejected and left the task pending. After two minutes of trouble the
  // picture counts as failed, so that the text and the other two pictures are applied without it.
  vi.advanceTimersByTime(120_000)
  expect(await toEnd(key)).toMatchObject({ status: 'succeeded', mediaFailures: 1 })
  expect(order((await article()).blocks)).toBe('文文图1文图2')
  isAway = false
  const { articleId, revisionId } = await article()
  // The lost connection carried no `retryFresh`, so the item keeps its job and its key. The retry
  // fetches the picture already ordered, and the count stays at three orders for three pictures.
  await run('retryMedia', { key, articleId, revisionId })
  expect(await toEnd(key)).toMatchObject({ status: 'succeeded', mediaFailures: 0 })
  expect(order((await article()).blocks)).toBe('文图0文图1文图2')
  expect(orders).toHaveLength(3)
})

test('stopping keeps the text and the pictures that are there', async () => {
  const { media } = fakeMedia()
  const { generate, article, run } = await setUpTasks(fakeHost([...answers]), { media })
  const { key } = await generate(write)
  let task = await run('task', { key })
  while (!task.preview || order(task.preview.blocks) === '文文文') task = await run('task', { key })
  // The text shows in the task's preview before it is in the article: `finishPictures` applies
  // both together. Stopping runs that same step early, with one picture done and two counted as
  // missing.
  expect(order((await article()).blocks)).toBe('')
  expect(await run('cancel', { key })).toMatchObject({
    status: 'succeeded',
    mediaFailures: 2,
    message: '已停止配图，正文已保存，已完成的图片也已保留。',
  })
  expect(order((await article()).blocks)).toBe('文图0文文')
})

test.each([
  ['a text', { ...write, constraints: { imagePolicy: 'off' } }],
  ['an illustrated text', write],
  ['a cover', cover],
] as const)('a stop of %s orders nothing more, though polls wait before it', async (_, wish) => {
  // Tries the stop after 0, 1, 2 and more polls, so that each stage of the task is hit once. The
  // loop ends when the first poll of the four calls already reports success.
  for (let polls = 0; ; polls++) {
    const host = fakeHost(wish === cover ? [described] : [...answers])
    const { media, orders } = fakeMedia()
    const { generate, run } = await setUpTasks(host, { media, blocks: text })
    const { key } = await generate(wish)
    for (let poll = 0; poll < polls; poll++) await run('task', { key })
    const before = [host.asked.length, orders.length]
    // Two polls are sent ahead of the stop without waiting for them. If either still did its work,
    // the host or the media would be asked once more and the counts would differ from `before`.
    // The second stop must do no harm either.
    const ended = await Promise.all(['task', 'task', 'cancel', 'cancel'].map(operation => run(operation, { key })))
    expect([host.asked.length, orders.length], `after ${polls} polls`).toEqual(before)
    expect(ended.at(-1)?.status).toMatch(/cancelled|succeeded/)
    if (ended[0]?.status === 'succeeded') break
  }
})

test('a cover that was stopped comes with the next order for the same, and is paid once', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const spent = Object.assign(new Failure('图片生成未完成，请重试'), { retryFresh: true })
  let failed: string | undefined
  const { media, orders } = fakeMedia(({ state }) => (failed && state.jobId === failed ? spent : undefined))
  const profile = { id: 'brand', title: '品牌', values: { content: '小满' } }
  const { generate, run, made, edit, store } = await setUpTasks(fakeHost(Array(20).fill(described)), {
    media,
    blocks: text,
    myContext: { read: async () => ({ categories: [profile], updated_at: 0 }) },
  })
  // The article needs an account here, because a later step changes that account's style and
  // expects a new order from it.
  await store.update(({ accounts, articles }) => {
    accounts.push({ accountId: 'own' })
    for (const article of articles) article.accountId = 'own'
  })
  async function stop(polls: number) {
    const { key } = await generate(cover)
    for (let poll = 0; poll < polls; poll++) await run('task', { key })
    expect(await run('cancel', { key })).toMatchObject({ status: 'cancelled' })
  }
  // Counts the orders that a finished cover adds. 0 means that it took over the picture of a
  // stopped task, 1 that it had to be paid anew.
  async function ordersOf(wish: object) {
    const before = orders.length
    expect(await made(wish)).toMatchObject({ status: 'succeeded', result: { image: { alt: '面包' } } })
    return orders.length - before
  }
  await stop(2)
  for (const _ of [1, 2]) await stop(0)
  // A day passes, yet the picture is still taken over. `lastStopped` measures from the first task
  // of the chain to the last stopped one, not to the present, and here those were created at
  // almost the same moment.
  vi.advanceTimersByTime(86_400_000)
  expect(await ordersOf(cover)).toBe(0)
  await stop(2)
  expect(await ordersOf({ ...cover, coverFeedback: '更亮一点' })).toBe(1)
  await stop(2)
  // The wish is the same, but the profile behind it has changed, so the stopped picture no longer
  // fits. The account's style and the article's title are tried in the same way below.
  profile.values.content = '和睦路'
  expect(await ordersOf(cover)).toBe(1)
  await stop(2)
  await run('account', { accountId: 'own', patch: { style: '活泼' } })
  expect(await ordersOf(cover)).toBe(1)
  await stop(2)
  await edit('另一个题目')
  expect(await ordersOf(cover)).toBe(1)
  await stop(2)
  // The stopped job now fails for good when it is continued. The cover must still succeed, with
  // exactly one fresh order in place of the dead job.
  failed = orders.at(-1)
  expect(await ordersOf(cover)).toBe(1)
  // A picture that never ends must not be continued for ever.
  await stop(2)
  // The next stopped task continues the first one and is created 900,000 ms after it. The limit is
  // exclusive, so 900,000 < 900,000 is false, `lastStopped` returns null and a new picture is
  // ordered.
  vi.advanceTimersByTime(900_000)
  await stop(0)
  expect(await ordersOf(cover)).toBe(1)
})

test('an article that was edited meanwhile is left alone until the result is accepted, which happens once', async () => {
  const { media } = fakeMedia()
  const { generate, article, run, toEnd, edit } = await setUpTasks(fakeHost([...answers]), { media })
  const { key } = await generate(write)
  await edit('我的题')
  expect(await toEnd(key)).toMatchObject({
    status: 'review',
    message: '文章已更新，正文和配图已保留，请确认后使用。',
  })
  const { articleId, revisionId, title } = await article()
  expect(title).toBe('我的题')
  const accept = (revision: string) => run<GrowthArticle>('accept', { articleId, revisionId: revision, key })
  const accepted = await accept(revisionId)
  expect(accepted.title).toBe('新题')
  expect(order(accepted.blocks)).toBe('文图0文图1文图2')
  // Accepting twice with the same old revision gives the same article, so a repeated request does
  // no harm. After a further edit the result counts as used and is refused, even with the current
  // revision.
  expect(await accept(revisionId)).toEqual(accepted)
  await edit('又改了')
  await expect(accept((await article()).revisionId)).rejects.toThrow('这份结果不能应用或已处理')
})

test('a cover whose session ends while it is made comes once its user is back, and is paid once', async () => {
  const refused = Object.assign(new Failure('登录已失效，请重新登录', { status: 401 }), { retryFresh: true })
  // Two polls in which the account changes: in the first the media answers normally, in the second
  // it refuses with a 401. `retryFresh` on that refusal would otherwise mean a final failure, but
  // the change of account has to win and leave the task as it was.
  const ends = [undefined, refused]
  const { media, orders } = fakeMedia(({ state }) => {
    if (!state.jobId || ends.length === 0) return undefined
    account.generation++
    return ends.shift()
  })
  const { generate, account, run, toEnd } = await setUpTasks(fakeHost([described]), { media, blocks: text })
  const { key } = await generate(cover)
  while (orders.length === 0) await run('task', { key })
  for (const _ of [1, 2]) await expect(run('task', { key })).rejects.toThrow('账号已变化，请重新打开文章')
  expect(await toEnd(key)).toMatchObject({ status: 'succeeded', result: { image: { alt: '面包' } } })
  expect(orders).toEqual([key])
})

// The marks on the error decide, not its text: trouble with the connection rejects the poll and
// keeps the task alive, while a refusal or a final failure ends it as `failed`.
test.each([
  ['503', { status: 503 }, true],
  ['408', { status: 408 }, true],
  ['a download that breaks off', { mediaTransferRetryable: true }, true],
  ['a refusal', { status: 422 }, false],
  ['a cover that could not be made', { retryFresh: true }, false],
])('a cover that was ordered survives a poll that ends in %s: %j %s', async (_, marks, survives) => {
  let trouble: Error | undefined
  const { media, orders } = fakeMedia(({ state }) => (state.jobId ? trouble : undefined))
  const { generate, article, run, toEnd } = await setUpTasks(fakeHost([described]), { media, blocks: text })
  const { key } = await generate(cover)
  // Two polls bring the cover to the point where it has a job. Before that `trouble` would have no
  // effect, as the fake looks at `state.jobId`.
  await run('task', { key })
  await run('task', { key })
  trouble = Object.assign(new Error('云端连接中断'), marks)
  const step = run('task', { key })
  if (!survives) return expect(await step).toMatchObject({ status: 'failed', message: '云端连接中断' })
  await expect(step).rejects.toThrow('云端连接中断')
  trouble = undefined
  expect(await toEnd(key)).toMatchObject({ status: 'succeeded', result: { image: { alt: '面包' } } })
  expect(await article()).toMatchObject({ title: '原题', cover: { alt: '面包' } })
  // The single entry is the task's own key, so the poll after the trouble went on with the first
  // order.
  expect(orders).toEqual([key])
})
