/*
 * Checks that a generation, once paid for, is neither lost nor sent twice: across a restart, a
 * silent host, a change of account, edits and restored texts. Most tests set up an article with
 * the text 一, let the fake host answer with 甲 under a new title, and then compare the article with
 * the state of its task. Results leave the article by `save` or `restore` and return by `accept`.
 * The two tests about timers replace the clock, while the others advance tasks by polling.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { hostNotStarted } from '#common/agent/article-request.ts'
import { plainText } from '#common/articles/blocks.ts'
import type { GrowthArticle, GrowthState } from '#common/articles/records.ts'
import type { PublicTask } from '#common/articles/tasks.ts'
import { SMART_THEME } from '#common/articles/themes/palettes.ts'
import { Failure } from '#common/failure.ts'
import { fakeHost, paragraph, setUpTasks, written } from './fixture.ts'

const blocks = [paragraph('一')]
const answer = written('新题', [paragraph('甲')])

/**
 * Only these two functions are faked. File access and `setImmediate` stay real, and `until` relies
 * on that.
 */
function fakeTime() {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
}

/** Unlike `vi.waitUntil` this doesn't advance the fake clock. */
async function until(holds: () => boolean) {
  // Each round gives the event loop a turn, in which real file operations can finish.
  while (!holds()) await new Promise(resolve => setImmediate(resolve))
}

test('an unfinished task goes on after a restart, once somebody looks, and is not sent again', async () => {
  fakeTime()
  const host = fakeHost([{ status: 'pending' }])
  const { generate, start, whenIdle } = await setUpTasks(host, { blocks, autoAdvance: true })
  const { key, articleId } = await generate()
  await whenIdle()
  // The host finishes while nobody polls, so the result waits there under the task's key.
  host.tell(key, { status: 'succeeded', answer })

  const { run } = start()
  const title = async () => (await run<GrowthArticle>('read', { articleId })).title
  // Time alone changes nothing in the new controller; the `state` call below is what sets the task
  // going again.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await title()).toBe('原题')
  await run('state')
  await vi.advanceTimersByTimeAsync(2000)
  await vi.waitFor(async () => expect(await title()).toBe('新题'))
  // The second controller fetched the answer by key, without a second paid request.
  expect(host.asked).toHaveLength(1)
  const { tasks } = await run<GrowthState<PublicTask>>('state')
  expect(tasks).toMatchObject([{ key, status: 'succeeded', result: { title: '新题' } }])
})

test('a host that doesn’t answer is asked less and less often', async () => {
  fakeTime()
  const host = fakeHost()
  const { generate } = await setUpTasks(host, { blocks, autoAdvance: true })
  await generate()
  let asked = 0
  // Set after `generate`, so the ask itself has arrived and only the later queries fail.
  host.before = async () => {
    asked++
    throw new Error('文章连接中断，请查询原任务')
  }
  // Each row holds the wait since the previous attempt and the number of attempts after it. The
  // wait doubles from 2 to 16 seconds and then stays at 30.
  for (const [seconds, times] of [
    [2, 1],
    [4, 2],
    [8, 3],
    [16, 4],
    [30, 5],
    [30, 6],
  ] as const) {
    // Stops one millisecond early to pin the exact delay: after 1999 ms there is no query yet, at
    // 2000 ms the first.
    await vi.advanceTimersByTimeAsync(seconds * 1000 - 1)
    expect(asked).toBe(times - 1)
    await vi.advanceTimersByTimeAsync(1)
    await until(() => asked === times)
    // The next timer is armed after the store has been read.
    await until(() => vi.getTimerCount() > 0)
  }
})

test('work of one account ends at the next one’s sign-in, and goes on when it is back', async () => {
  const host = fakeHost([answer])
  const { generate, run, account, article, toEnd } = await setUpTasks(host, { blocks })
  const { key } = await generate()
  // The user changes while the request is on its way. That poll is refused because the account is
  // no longer the one it began with; the next one runs as bob, who has no such task.
  host.before = async () => void Object.assign(account.user, { id: 'bob' })
  await expect(run('task', { key })).rejects.toThrow('账号已变化，请重新打开文章')
  await expect(run('task', { key })).rejects.toThrow('生成任务不存在')
  host.before = async () => {}
  account.user.id = 'ann'
  // The refused poll used nothing up: the receipt is still at the host, and ann's task fetches it.
  expect(await toEnd(key)).toMatchObject({ status: 'succeeded' })
  expect((await article()).title).toBe('新题')
})

test('a text that is written takes its place though the theme was changed, or a word typed and deleted', async () => {
  const host = fakeHost()
  const { generate, run, ask, article, toEnd } = await setUpTasks(host, { blocks })
  const { key } = await generate()
  // `task` reports the article's present revision as its base only while title and blocks equal
  // those the task began with.
  const isPresent = async () => (await run('task', { key })).baseRevisionId === (await article()).revisionId
  await ask('save', { patch: { theme: 3, blocks: [paragraph('一二')] } })
  expect(await isPresent()).toBe(false)
  // The save makes yet another revision, but its text equals the base again, so the result may be
  // applied without asking. The changed theme doesn't count.
  await ask('save', { patch: { blocks } })
  expect(await isPresent()).toBe(true)
  host.tell(key, { status: 'succeeded', answer })
  expect(await toEnd(key)).toMatchObject({ status: 'succeeded', message: '' })
  expect(await article()).toMatchObject({ title: '新题', theme: 3 })
})

test('the text that a result has replaced can be had again, and then the result', async () => {
  const host = fakeHost([answer, answer, written('又一题', [paragraph('乙')])])
  const { made, generate, edit, run, toEnd, ask } = await setUpTasks(host, { blocks })
  const restore = ({ replacedRevisionId: historyId }: PublicTask) => ask('restore', { historyId })
  const first = await made()
  // The row with the replaced text must outlast these 25 newer revisions.
  for (let n = 0; n < 25; n++) await edit(`第${n}稿`)
  expect(await restore(first)).toMatchObject({ title: '原题', blocks })

  const accept = (key: string) => ask('accept', { key })
  const { key } = await generate()
  // The new title differs from the one the task began with, so the result waits for consent
  // instead of being applied.
  await edit('改了')
  expect(await toEnd(key)).toMatchObject({ status: 'review' })
  await accept(key)
  const last = await made()
  // Accepting has moved `replacedRevisionId` to the text present at that moment, which is the one
  // titled 改了.
  expect(await restore(await run('task', { key }))).toMatchObject({ title: '改了', blocks })

  // Both results were paid for, and both have left the article.
  for (let n = 0; n < 20; n++) await edit(`第${n}稿`)
  expect(await accept(last.key)).toMatchObject({ title: '又一题', blocks: [paragraph('乙')] })
  expect(await accept(key)).toMatchObject({ title: '新题', blocks: [paragraph('甲')] })
  // Accepting `key` left `last.key` in the article's results, so that result counts as present and
  // isn't offered again. `setAside` takes it out and puts the task back to `review`, which
  // `accept` allows.
  await expect(accept(last.key)).rejects.toThrow('这份结果不能应用或已处理')
  expect(await run('setAside', { key: last.key })).toMatchObject({ status: 'review' })
  expect(await accept(last.key)).toMatchObject({ title: '又一题' })
})

test('what was written before and after a result comes back with each of the two texts', async () => {
  const own = '可颂要折叠二十七层。一个只要19.9元。'
  const generated = '可颂要折叠二十七层，口感酥脆。每天清晨六点出炉。一个只要19.9元。'
  // More like the own text than like the generated one.
  const corrected = '可颂要折叠二十七层。每天出炉。一个只要22.9元。'
  const host = fakeHost([written('新题', [paragraph(generated)])])
  const { made, run, ask, store } = await setUpTasks(host, { blocks: [paragraph(own)] })
  const { key } = await made()
  const write = (text: string) => ask('save', { patch: { blocks: [paragraph(text)] } })
  const textAfter = async (answer: Promise<GrowthArticle>) => plainText((await answer).blocks)
  const use = () => textAfter(ask('accept', { key }))
  const restore = async () => textAfter(ask('restore', { historyId: (await run('task', { key })).replacedRevisionId }))

  await write(corrected)
  // Restoring replaces the corrected text, which is kept in the history under the result's key.
  // `accept` looks for that row.
  expect(await restore()).toBe(own)
  await write(`${own}周末半价。`)
  // The second round shows that the two texts can be exchanged repeatedly without either falling
  // back to an older state.
  for (const _ of [1, 2]) {
    expect(await use()).toBe(corrected)
    expect(await restore()).toBe(`${own}周末半价。`)
  }
  // Without history there is no corrected text to find, so `accept` uses the result stored in the
  // task.
  await store.update(({ articles }) => void Object.assign(articles[0] ?? {}, { history: [] }))
  expect(await use()).toBe(generated)

  // An undo in the editor takes the result out, too, and what is written after it isn't lost.
  await write(`${own}周末半价。`)
  for (let n = 0; n < 25; n++) await write(`欢迎${n}`)
  expect(await use()).toBe(generated)
  // The loop ends at 24, so this is the last text written before the result took its place.
  expect(await restore()).toBe('欢迎24')

  // An undo of that brings the result in again, and the own text can still be had.
  await write(generated)
  expect(await restore()).toBe('欢迎24')
})

// The answer repeats the article's title and text, so only the design tells the revisions before
// and after it apart.
test('colours that were paid for come back over the same text', async () => {
  const design = { accent: '#15803d', secondary: '#166534', treatment: 'cards' }
  const { made, ask, article } = await setUpTasks(fakeHost([written('原题', blocks, { design })]), { blocks })
  await ask('save', { patch: { theme: SMART_THEME } })
  const { key, replacedRevisionId: historyId } = await made()
  const green = await article()
  expect(green.design).toMatchObject(design)
  expect(await ask('restore', { historyId })).toMatchObject({ blocks, design: null })
  expect(await ask('accept', { key })).toMatchObject({ blocks, design: green.design })
})

test.each([
  ['emptied', blocks, []],
  ['typed over', blocks, [paragraph('字')]],
  ['written into an empty article and deleted', [], []],
])('a paid text that was %s comes back whole', async (_, own, left) => {
  const generated = [paragraph('可颂要折叠二十七层。')]
  const { made, ask } = await setUpTasks(fakeHost([written('新题', generated)]), { blocks: own })
  const { key, replacedRevisionId: historyId } = await made()
  await ask('save', { patch: { blocks: left } })
  // An article that was empty had no text to replace, so its task names no revision to restore.
  if (historyId) expect(await ask('restore', { historyId })).toMatchObject({ blocks: own })
  expect(await ask('accept', { key })).toMatchObject({ blocks: generated })
})

// `known` is the number of history rows that keep their list of results; the rows after them lose
// it.
test.each([
  ['this program', 3],
  ['an earlier version', 0],
  ['this program and then, after a failed update, an earlier version', 2],
])('each text comes back with the results that are in it, when they were stored by %s', async (_, known) => {
  const host = fakeHost([answer, written('又一题', [paragraph('乙')])])
  const { made, ask, run, store } = await setUpTasks(host, { blocks })
  const [one, other] = [(await made()).key, (await made()).key]
  await store.update(({ articles: [article] }) => {
    const { history = [] } = article ?? {}
    // Three changes were made since the creation: the save in the set-up and the two results.
    expect(history).toHaveLength(3)
    // Earlier versions keep the article's list as it was, and add rows without any.
    const results = known < 3 ? history[known - 1]?.results : article?.results
    const rows = history.map((row, at) => (at < known ? row : { ...row, results: undefined }))
    Object.assign(article ?? {}, { results, history: rows })
  })
  // Lists the results that are in neither the present text nor its list, and so can be accepted
  // again.
  async function offered() {
    const { tasks } = await run<GrowthState<PublicTask>>('state')
    return tasks.flatMap(({ key, withdrawn }) => (withdrawn ? [key] : []))
  }
  // Each row has a text to save and the results missing from it. 乙 was written after 甲 had been
  // applied, so it contains both; 甲 contains only the first; 一 contains none.
  for (const [text, gone] of [
    ['甲', [other]],
    ['一', [one, other]],
    ['乙', []],
    ['一', [one, other]],
  ] as const) {
    await ask('save', { patch: { blocks: [paragraph(text)] } })
    expect(await offered(), text).toEqual(gone)
  }
  await ask('accept', { key: one })
  expect(await offered()).toEqual([other])
  expect(await ask('accept', { key: other })).toMatchObject({ blocks: [paragraph('乙')] })
  expect(await offered()).toEqual([])
})

test('an article has one generation at a time, and a key one task', async () => {
  const host = fakeHost()
  const { generate, run, edit, articleId } = await setUpTasks(host, { blocks })
  const key = crypto.randomUUID()
  // Sent together, but admissions run one after the other, so the second already finds the first
  // one's task in the store.
  const [one, other] = await Promise.allSettled([generate({}, key), generate()])
  expect(one).toMatchObject({ value: { status: 'pending' } })
  expect(other).toMatchObject({ reason: { message: '请先等待本次生成结束' } })
  // The same key with the same task returns the existing task. With another instruction the
  // fingerprint differs, and the key is refused.
  expect(await generate({}, key)).toMatchObject({ key })
  await expect(generate({ instruction: '别的' }, key)).rejects.toThrow('请求标识已用于另一任务')
  await expect(run('delete', { articleId })).rejects.toThrow('请先结束当前生成任务')
  expect(host.asked).toHaveLength(1)

  expect(await run('cancel', { key })).toMatchObject({ status: 'cancelled', message: '已停止生成' })
  expect(host.cancelled).toEqual([key])
  // A cancelled task is no longer active, so the next may start, and the article can be renamed
  // while that one runs.
  await generate()
  await edit('改了')
})

test('an agent host that doesn’t start leaves the article free', async () => {
  const host = fakeHost()
  const { generate, run } = await setUpTasks(host, { blocks })
  const { key } = await generate()
  // Set after the first ask, so the task is pending when the host turns out not to run. Cancelling
  // must still end it.
  host.before = async () => {
    throw new Failure('生意帮手运行时启动失败', { code: hostNotStarted })
  }
  expect(await run('cancel', { key })).toMatchObject({ status: 'cancelled' })
  // The second round shows that a task which failed to start doesn't block its successor.
  for (const _ of [1, 2])
    expect(await generate()).toMatchObject({ status: 'failed', message: '生意帮手运行时启动失败' })
})

test('an edit during the admission keeps it from starting', async () => {
  const host = fakeHost()
  // Runs while the context is being read: after the admission has noted the article's revision,
  // before it stores the task.
  let during = async () => {}
  const myContext = {
    async read() {
      await during()
      return { categories: [] }
    },
  }
  const { generate, edit, store } = await setUpTasks(host, { blocks, myContext })
  during = async () => void (await edit('改了'))
  await expect(generate()).rejects.toThrow('文章已更新，请重新生成')
  // The revision is compared inside the store update, before the task is written, so a refused
  // admission leaves no trace.
  expect((await store.read()).tasks).toEqual({})
  during = async () => Promise.reject(new Error('offline'))
  await expect(generate()).rejects.toThrow('本次上下文暂时无法读取，请重试；已有稿件仍保留')
  expect(host.asked).toEqual([])
})

test('a finished task is light, and an account that was detached doesn’t stop the next one', async () => {
  const host = fakeHost([answer])
  const { made, store, article } = await setUpTasks(host, { blocks })
  // The id matches no account in the list. The task is then prepared without an account, while the
  // article keeps its id.
  await store.update(({ articles }) => void Object.assign(articles[0] ?? {}, { accountId: 'gone' }))
  expect(await made()).toMatchObject({ status: 'succeeded' })
  const [task = {}] = Object.values((await store.read()).tasks)
  expect(Object.keys(task)).not.toEqual(expect.arrayContaining(['context']))
  expect((await article()).accountId).toBe('gone')
})
