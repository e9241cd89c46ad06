/*
 * Runs whole article tasks against a fake agent host and checks the stored task, the stored
 * article and the requests that the host was asked. A test gives the host its answers in advance,
 * in the order of the stages, or leaves a request open and answers it later by its key. Polling
 * then moves the task on, one step at a time. The article is read back at the end, because a task
 * that fails, stops or meets a newer edit must leave it as it was.
 */
import { expect, test } from 'vitest'
import type { GrowthHostReceipt } from '#common/agent/article-request.ts'
import { type GrowthTaskRequest, readingLabel } from '#common/articles/tasks.ts'
import { Failure } from '#common/failure.ts'
import { incompleteStreamError } from '../../../helper/model-relay.ts'
import { fakeHost, paragraph, picture, reviewed, setUpTasks, written } from '../fixture.ts'

/**
 * The six paragraphs all have different texts, so a comparison of blocks shows which version an
 * article ended up with.
 */
const first = [paragraph('一'), paragraph('二'), paragraph('三')]
const better = [paragraph('甲'), paragraph('乙'), paragraph('丙')]

test('an article goes through all its stages, each asked once, and back to the writer once', async () => {
  const plan = JSON.stringify({ outline: ['开头'], sources: [{ title: '来源', url: 'https://a.example/' }] })
  // The answers follow the order of the stages: the plan, the first text, a review that objects to
  // the facts, a review that passes with the better text, and the layout, which only wraps that
  // text in a section.
  const host = fakeHost([
    plan,
    written('初稿', first),
    reviewed('初稿', first, ['facts']),
    reviewed('终稿', better),
    written('终稿', [{ tag: 'section', variant: 'lead', children: better }]),
  ])
  const { made, article } = await setUpTasks(host, { blocks: first })
  const constraints = { engine: '深度', mode: '原生', aiLayout: true, allowSearch: true }
  expect(await made({ constraints })).toMatchObject({ status: 'succeeded', message: '', preview: null })

  const { asked } = host
  expect(asked.map(({ resultSpec }) => resultSpec?.phase)).toEqual(['plan', 'compose', 'review', 'review', 'layout'])
  // A stage is polled by its own key. Five different keys for five requests show that no stage was
  // sent twice, and that the second review doesn't pick up the receipt of the first.
  expect(new Set(asked.map(({ key }) => key)).size).toBe(5)
  expect(new Set(asked.map(({ sessionId }) => sessionId)).size).toBe(5)
  // The constraints allow searching for the whole task, but only the planning request may use it.
  // The later stages work with the sources that the plan brought.
  expect(asked.map(({ allowSearch }) => allowSearch)).toEqual([true, false, false, false, false])
  // Index 3 is the second review. Its instruction must carry this remark about the facts, so that
  // it is more than a repetition of the first one.
  expect(asked[3]?.instruction).toContain('facts已核对')
  expect(await article()).toMatchObject({
    title: '终稿',
    blocks: [{ tag: 'section' }],
    messages: [{ role: 'user' }, { content: '终稿' }],
  })
})

// These constraints ask for neither search nor layout, so the first answer is already the text.
// The second review objects again, this time to the brand, and there is no third round: the task
// fails without a result to take over.
test('an article that doesn’t pass its second review leaves the old one', async () => {
  const host = fakeHost([written('稿', better), reviewed('稿', better, ['facts']), reviewed('稿', better, ['brand'])])
  const { made, article } = await setUpTasks(host, { blocks: first })
  const task = await made({ constraints: { mode: '原生' } })
  expect(task).toMatchObject({ status: 'failed', message: '修订后仍有内容问题，原稿已保留', result: null })
  expect(task.stages).toContainEqual(expect.objectContaining({ label: '品牌契合', state: 'failed' }))
  expect((await article()).title).toBe('原题')
})

/**
 * Each case holds the end of the test's name, the answers that come before the task ends, and
 * whether the text written by then may still be used.
 */
const halves: [string, string[], boolean][] = [
  ['that is being checked can be used', [written('稿', better)], true],
  ['that is being laid out can be used', [written('稿', first), reviewed('稿', better)], true],
  ['that a review has objected to can’t', [written('稿', better), reviewed('稿', better, ['facts'])], false],
]
test.each(halves)('when a task ends early, a text %s', async (_, answers, isKept) => {
  for (const end of ['stopped', 'refused']) {
    // Both ways of ending need all the answers, so each round gives its host a copy of the list.
    const host = fakeHost([...answers])
    const { generate, run, article, ask } = await setUpTasks(host, { blocks: first })
    const { key } = await generate({ constraints: { mode: '原生', aiLayout: true } })
    // One poll for each answer leaves the request after it open. After one answer that is the
    // first review; after two it is the layout, or the second review if the first one objected.
    for (const _ of answers) await run('task', { key })
    const message = '余额不足，请充值后再生成'
    // The latest request is the one still open. Refusing it makes the next poll fail the task,
    // while the other round cancels the task without any answer.
    if (end === 'refused') host.tell(host.asked.at(-1)?.key ?? '', { status: 'failed', message })
    const task = await run(end === 'refused' ? 'task' : 'cancel', { key })
    expect(task).toMatchObject(end === 'refused' ? { status: 'failed', message } : { status: 'cancelled' })
    const { title, messages } = await article()
    // The title stays the old one in every case. A usable text adds two messages, the user's and
    // the answer, and marks the task as withdrawn; the text enters the article only when it is
    // accepted.
    expect([title, messages.length, task.withdrawn ?? false]).toEqual(['原题', isKept ? 2 : 0, isKept])
    const use = ask('accept', { key })
    if (isKept) expect(await use).toMatchObject({ title: '稿', blocks: better })
    else await expect(use).rejects.toThrow('生成结果不存在')
  }
})

/**
 * The picture stands between the paragraphs, so it is block-1 and the second paragraph is block-2.
 */
const mixed = [paragraph('一'), picture('a'), paragraph('二')]
const outside = { tag: 'img', src: 'https://pictures.example/%E9%97%A8.png' } as const

/**
 * The expected sentence, the host's answer, and what the request changes from the fixture's own.
 */
type Refusal = [string, string, Partial<GrowthTaskRequest>]
/**
 * Each answer meets a different check. The one that is too long has three visible characters where
 * two are allowed; it also lacks the picture of the old article, yet the length is what must be
 * reported. The layout case differs from the article by a single exclamation mark.
 */
const refusals: Refusal[] = [
  ['生成内容格式不完整，请保留当前稿件后重试', '好的，文章如下', {}],
  ['文章包含不支持的格式', written('题', [{ tag: 'script' } as never]), {}],
  ['生成内容超过设置的字数，请缩短要求后重试', written('题', first), { constraints: { maxVisibleChars: 2 } }],
  ['生成结果未保留原有图片，原稿已保留', written('题', first), {}],
  ['来源不明的图片', written('题', [...first, outside]), { constraints: { imagePolicy: 'search_or_generate' } }],
  ['排版改变了正文内容，原稿已保留', written('原题', [paragraph('一!'), paragraph('二')]), { workflow: 'layout' }],
  [
    '局部修改改变了段落数量，原稿已保留',
    written('题', first.slice(0, 2)),
    { constraints: { editScope: 'block_ids', blockIds: ['block-0'] } },
  ],
]
test.each(refusals)('%s: the article stays as it was, free for the next try', async (sentence, answer, task) => {
  const { made, article, generate } = await setUpTasks(fakeHost([answer]), { blocks: mixed })
  const before = await article()
  const failed = await made(task)
  expect(failed).toMatchObject({ status: 'failed', result: null })
  expect(failed.message).toContain(sentence)
  expect(await article()).toEqual(before)
  // A new task can start at once, so the failed one no longer occupies the article.
  expect(await generate()).toMatchObject({ status: 'pending' })
})

test('a picture that the user’s own request names comes into the article', async () => {
  const { made, article } = await setUpTasks(fakeHost([written('题', [...first, outside])]), { blocks: first })
  // The request writes the character that the picture's address has percent-encoded, and a Chinese
  // comma follows directly. Both spellings must count as one address that ends before the comma,
  // or the picture would be refused as one of unknown origin.
  expect(await made({ instruction: `最后放这张图：https://pictures.example/门.png，别的不变` })).toMatchObject({
    status: 'succeeded',
  })
  expect((await article()).blocks.at(-1)).toMatchObject(outside)
})

test('only the chosen paragraph changes, and pictures come back in their places', async () => {
  const host = fakeHost()
  const { generate, toEnd, article } = await setUpTasks(host, { blocks: mixed })
  const change = (id: string) => generate({ constraints: { editScope: 'block_ids', blockIds: [id] } })
  // Three blocks end at block-2. The refusal comes before anything is sent, which is why the
  // request for block-2 is the first one in host.asked below.
  await expect(change('block-3')).rejects.toThrow('请选择需要修改的段落')
  const { key } = await change('block-2')
  // The context is prose with the article's JSON at its end. Its second block shows how the model
  // sees the picture, without the image data, and the answers below must give it back in that
  // form.
  const seen = JSON.parse(/\{\n {2}"account[\s\S]*$/.exec(host.asked[0]?.context ?? '')?.[0] ?? '')
  const { blocks } = seen.article
  expect(host.asked[0]?.context).not.toContain('data:image')
  // The answer also changes the title and the first paragraph, which nobody chose. Only the last
  // paragraph may be taken from it.
  host.tell(key, { status: 'succeeded', answer: written('新题', [paragraph('变'), blocks[1], paragraph('新')]) })
  await toEnd(key)
  expect(await article()).toMatchObject({ title: '原题', blocks: [paragraph('一'), picture('a'), paragraph('新')] })

  const wordsOnly = await generate({
    instruction: '这段重写，不要配图',
    constraints: { editScope: 'block_ids', blockIds: ['block-0'] },
  })
  // The picture comes back twice, once inside the chosen paragraph. Only the text of that
  // paragraph is taken, and the picture between the blocks stays, although the instruction asks
  // for none: it lies outside the chosen block.
  const first = { ...paragraph('头'), children: [{ text: '头' }, blocks[1]] }
  host.tell(wordsOnly.key, { status: 'succeeded', answer: written('原题', [first, blocks[1], paragraph('新')]) })
  await toEnd(wordsOnly.key)
  expect((await article()).blocks).toMatchObject([paragraph('头'), picture('a'), paragraph('新')])
})

test('the writing is shown as it comes, and what isn’t whole yet does no harm', async () => {
  const host = fakeHost()
  const { generate, run } = await setUpTasks(host, { blocks: first })
  const { key } = await generate()
  host.tell(key, { status: 'pending', preview: { title: '新', blocks: [paragraph('甲')] } })
  expect(await run('task', { key })).toMatchObject({ preview: { title: '新', blocks: [paragraph('甲')] } })
  // The tag breaks off in the middle, as it can while an answer is still being written. The poll
  // must neither fail nor lose the title.
  host.tell(key, { status: 'pending', preview: { title: '新', blocks: [{ tag: 'im' } as never] } })
  expect(await run('task', { key })).toMatchObject({ status: 'pending', preview: { title: '新' } })
})

test('the article can be changed while a page is captured for it, and the change stays', async () => {
  // The edit happens inside the capture, after the answer has come and before the result is
  // stored. That is the moment in which a careless write would lose the user's change.
  const capture = async (url: string) => {
    await edit('我的题')
    return { ...picture('a'), alt: '参考资料页面', sourceUrl: url }
  }
  const { made, edit, article } = await setUpTasks(fakeHost([written('新题', better)]), { capture })
  const task = await made({ referenceUrl: 'https://a.test/', constraints: { screenshot: true, imagePolicy: 'off' } })
  expect(task).toMatchObject({ status: 'review', message: '文章已更新，生成结果已保留' })
  // Three paragraphs and the captured page.
  expect(task.result?.blocks).toHaveLength(4)
  expect((await article()).title).toBe('我的题')
})

test('an article keeps only sources that were given or found, and no other page is opened for its screenshot', async () => {
  // None of these was given or found. Some differ from a known page only by their query, some add
  // text behind a known address, and some leave out or turn round the slashes, which URL parsers
  // still read as a host.
  const made = [
    ...['https://b.cn/139', 'https://a.cn/found?of=139', 'https://a.cn/wish|139', 'https://a.cn/wish 139'],
    ...['https:b.cn/139', 'https:\\\\b.cn\\139', 'https://a.cn/noted?of=139'],
  ]
  // The second is a found page without its query and the third has an extra slash at its end; both
  // still count as known. The last one stands in the user's instruction.
  const known = ['https://a.cn/found?of=1', 'https://a.cn/found', 'https://a.cn/read/', 'https://a.cn/wish']
  const sources = [...made, ...known].map(url => ({ title: '资料', url }))
  // An address that the model has written into its own outline or text doesn't become known by
  // that, so one made-up address is placed here and the draft's paragraph lists them all.
  const outline = ['https://a.cn/noted?of=139', '据https://a.cn/found?of=1显示']
  const pages = ['https://a.cn/found?of=1', 'https://a.cn/read']
  const draft = written('新题', [paragraph(made.join('\n'))], { sources })
  const opened: string[] = []
  const capture = async (url: string) => {
    opened.push(url)
    return { ...picture('a'), alt: '', sourceUrl: url }
  }
  // Only the plan's receipt names the pages that were found. The later answers repeat all the
  // sources without them, so the task itself has to remember what is known.
  const host = fakeHost([{ status: 'succeeded', answer: JSON.stringify({ outline, sources }), pages }, draft])
  host.answers.push(reviewed('新题', [paragraph('一')]).replace('"sources":[]', `"sources":${JSON.stringify(sources)}`))
  const { made: write, article } = await setUpTasks(host, { capture })
  const constraints = { engine: '深度', mode: '原生', allowSearch: true, screenshot: true, imagePolicy: 'off' } as const
  expect(await write({ instruction: '参考https://a.cn/wish，写一篇', constraints })).toMatchObject({
    status: 'succeeded',
  })
  expect((await article()).sourceRefs?.map(({ url }) => url)).toEqual(known)
  // The made-up addresses come first in every list, so opening the first source before sorting
  // them out would show up here.
  expect(opened).toEqual(known.slice(0, 1))
})

test('a request whose answer got lost is looked up by its key, and never sent again', async () => {
  const host = fakeHost([written('新题', better)])
  const { generate, run, toEnd } = await setUpTasks(host, { blocks: first })
  const lost = new Failure('文章连接中断，请查询原任务')
  // The host takes the request and only its reply is lost, so the work exists under its key and
  // sending it again would order it twice.
  const taken = host.agent
  host.agent = async request => {
    await taken(request)
    throw lost
  }
  const { key, ...task } = await generate()
  expect(task).toMatchObject({ status: 'unknown', message: '连接已中断，请查询本次生成结果' })
  await expect(run('task', { key })).rejects.toThrow('文章连接中断')
  host.agent = taken
  expect(await toEnd(key)).toMatchObject({ status: 'succeeded' })
  expect(host.asked).toHaveLength(1)

  // Now the request fails before the host has it, while looking it up still works. The host
  // doesn't know the key, so the task ends as not submitted and the user may try again.
  host.before = async ({ operation }) => {
    if (operation === 'ask') throw lost
  }
  const never = await generate()
  expect(await toEnd(never.key)).toMatchObject({ status: 'failed', message: '生成请求未提交，请重试' })
})

test('a connection that ends in the middle is told without conversations that nobody sees here', async () => {
  // The message comes from the relay itself, so new wording there can't go unnoticed here.
  const { message } = incompleteStreamError
  const { generate, toEnd } = await setUpTasks(fakeHost([{ status: 'failed', message }]), { blocks: first })
  const { key } = await generate()
  expect(await toEnd(key)).toMatchObject({
    status: 'failed',
    message: expect.stringMatching(/^连接中途断开.*原稿已保留/),
  })
})

test('an imitation says when its original couldn’t be read', async () => {
  // The state also serves as the id, which keeps the two readings of the second case apart.
  const reading = (state: 'succeeded' | 'failed') => ({ id: state, label: readingLabel, state })
  const remixed = async (states: ('succeeded' | 'failed')[]) => {
    const answer: GrowthHostReceipt = {
      status: 'succeeded',
      answer: written('新题', better),
      stages: states.map(reading),
    }
    const host = fakeHost([answer, reviewed('新题', better)])
    const { generate, toEnd } = await setUpTasks(host)
    const { key } = await generate({ workflow: 'remix', inputMode: 'remix_url', referenceUrl: 'https://a.test/' })
    return toEnd(key)
  }
  expect(await remixed(['failed'])).toMatchObject({ status: 'succeeded', message: expect.stringMatching('没有读到') })
  // One successful reading is enough: the failed one before it is no longer mentioned.
  expect(await remixed(['failed', 'succeeded'])).toMatchObject({ status: 'succeeded', message: '' })
})
