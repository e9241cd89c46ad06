/*
 * Tests the article service on a running host with a scripted model. A request is made under a key
 * and polled until it ends; then its receipt, the stored index and the model's requests are
 * compared. A kill is imitated by starting a second host on a copy of the home. That host has a
 * model of its own, so its request count shows whether anything was asked again.
 */
import { cp, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { EXPRESSION_POLICY } from '#common/articles/method/index.ts'
import { scriptedModel } from '#platform/agent/testing/scripted-model.ts'
import { pretendInternet } from '#platform/node/fixture.ts'
import { article, askFor, keyOf, newHome, removeHome, startGrowthHost, submit } from './host.ts'

const ends: (() => unknown)[] = []
beforeEach(() => {
  // The host logs failing turns.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(async () => {
  // Reverse order stops a host before its model closes and its home is removed. The splice empties
  // the list, so the next test doesn't repeat these steps.
  for (const end of ends.splice(0).reverse()) await end()
  vi.restoreAllMocks()
})

/**
 * Takes over the given home and removes it after the test, so pass a copy or one that nobody needs
 * later.
 */
async function start({ home, look }: { home?: string; look?(): Promise<void> } = {}) {
  const folder = home ?? (await newHome())
  ends.push(() => removeHome(folder))
  // The pause lets the host read each piece before the look at what it has.
  const model = await scriptedModel(look ? 3 : 0, look)
  ends.push(model.close)
  const growth = await startGrowthHost(folder, model.url)
  // Some tests stop the host themselves, so this may be its second stop.
  ends.push(growth.host.stop)
  return { ...growth, model, home: folder }
}

/** Starts a host on a copy of the home, as if the first had been killed now. */
async function afterKill(home: string) {
  const copy = await newHome()
  // The first host may still be writing. A .tmp file can vanish between being listed and being
  // copied, and cp would fail on it.
  await cp(home, copy, { recursive: true, filter: path => !path.endsWith('.tmp') })
  return start({ home: copy })
}

/**
 * The reply to the model's second request. After a submission the model is called once more, so a
 * plain success takes two replies.
 */
const done = { text: '完成' }
const indexFile = 'wechat-growth-host-v1.json'

test('a stage is asked of the model once, and its article grows while it is written', async () => {
  // A set, since several looks can meet the same state. An entry is the title and the number of
  // blocks so far, such as 桂花开了2.
  const seen = new Set<string>()
  // Runs only while the model writes, and by then `execute` and `ask` below have been set.
  const look = async () => {
    const { preview } = await execute({ operation: 'request', key: ask.key })
    if (preview) seen.add(`${preview.title}${preview.blocks.length}`)
  }
  const { execute, ended, model, home } = await start({ look })
  const ask = askFor(1)
  model.say(submit(article), done)
  expect(await execute(ask)).toEqual({ status: 'pending' })
  const index = () => readFile(join(home, indexFile), 'utf8')
  expect(await index()).toContain(ask.context)

  const receipt = await ended(ask.key)
  expect([...seen]).toEqual(['桂花开了1', '桂花开了2', '桂花开了3'])
  expect(receipt).toMatchObject({
    status: 'succeeded',
    answer: JSON.stringify(article),
    stages: [{ label: '校验并提交内容', state: 'succeeded' }],
    preview: { blocks: article.blocks },
  })
  // The material is removed at the end, or the index would grow with every article.
  expect(await index()).not.toContain(ask.context)
  // Asking again under the same key gives the same receipt, and a changed context is still noticed
  // although the index no longer contains the first one. Neither reaches the model, so its
  // requests stay at two.
  expect(await execute(ask)).toEqual(receipt)
  await expect(execute({ ...ask, context: '别的店' })).rejects.toThrow('请求标识已用于其他文章任务')
  expect(model.requests).toHaveLength(2)
  const [first] = model.requests
  expect(String(first?.system)).toMatch(/^你是Morvia公众号内容创作助手(.|\n)*店名：半日咖啡/)
  expect(first?.tools).toHaveLength(4)
})

test('what is wrong with an answer is told to the model, and it can’t search against the user’s wish', async () => {
  const { execute, ended, model, host } = await start()
  // The request itself names this address, so the ban on searching doesn't stop it. It is refused
  // further on, because it isn't public.
  const ask = askFor(1, { referenceUrl: 'https://192.168.0.1/a' })
  const open = (url: string) => ({ name: 'web_fetch', input: { url } })
  const looks = {
    calls: [{ name: 'web_search', input: { query: '桂花' } }, open('https://a.example/'), open(ask.referenceUrl)],
  }
  const textless = submit({ ...article, blocks: [] })
  // `textless` is sent twice because both refusals go back to the model within the same turn, and
  // the third submission can still succeed.
  model.say(looks, textless, textless, submit(article), done)
  await execute(ask)
  const { status, stages } = await ended(ask.key)
  expect(status).toBe('succeeded')
  // One entry for each tool call, in order: three looks, two refused submissions and the accepted
  // one. Failed stages don't make the request fail.
  expect(stages?.map(({ state, url }) => [state, url])).toEqual([
    ['failed', undefined],
    ['failed', 'https://a.example/'],
    ['failed', ask.referenceUrl],
    ['failed', undefined],
    ['failed', undefined],
    ['succeeded', undefined],
  ])
  const results = (await host.settled(ask.sessionId)).flatMap(event =>
    event.type === 'tool/result' ? JSON.stringify(event.data.message.content) : [],
  )
  expect(results).toEqual([
    expect.stringContaining('本轮不联网查资料'),
    expect.stringContaining('本轮不联网查资料'),
    expect.stringContaining('公开'),
    expect.stringContaining('未生成正文'),
    expect.stringContaining('未生成正文'),
    expect.stringContaining('已收到'),
  ])
})

/**
 * Has text, but only in a heading. The constant of the same name in the test above has no blocks
 * at all, and is refused for another reason.
 */
const textless = { ...article, blocks: [{ tag: 'h2', text: '桂花' }] }
test.each([
  [
    textless,
    '多次没有通过，先到这里。',
    { status: 'failed', message: '生成内容有文字不在段落中，请保留当前稿件后重试' },
  ],
  [{ title: '' }, '多次没有通过，先到这里。', { status: 'failed', message: '文章生成结果不完整' }],
  [textless, JSON.stringify(article), { status: 'succeeded', answer: JSON.stringify(article) }],
])('after three refusals %j the closing words %j are the answer or give way to the reason', async (last, text, end) => {
  const { execute, ended, model } = await start()
  // `submit('桂花')` sends a JSON string where an article object is needed. `last` is the third
  // refusal, so its reason is the one reported, unless the closing words are themselves a complete
  // article.
  model.say(submit('桂花'), submit('桂花'), submit(last), { text })
  await execute(askFor(1))
  expect(await ended(keyOf(1))).toMatchObject(end)
})

test('a stage that may search opens only addresses of its request and its searches, compared whole', async () => {
  const { execute, ended, model, host } = await start()
  // A private address, so even a permitted page fails, but at the network and with another
  // sentence. The sentence thus tells which check refused it.
  const page = (path: string) => `https://192.168.0.1/${path}`
  const secret = page('collect?d=13900000000')
  // The first three are close to permitted addresses or were merely searched for.
  // `found?of=1&d=13900000000` begins with the found address `found?of=1`, yet is refused, because
  // a matching beginning isn't enough.
  const results: Record<string, string> = {
    [secret]: '只能打开资料中给出的网址',
    [page('found?of=1&d=13900000000')]: '只能打开资料中给出的网址',
    [page('shop?d=13900000000')]: '只能打开资料中给出的网址',
    // These are tried: only the network refuses them here.
    [page('found?of=1')]: '不在公开的网络上',
    [page('shop')]: '不在公开的网络上',
    [page('wish')]: '不在公开的网络上',
    [page('reference')]: '不在公开的网络上',
  }
  // The text repeats the query, which here is an address itself. Only the address in `sources` may
  // be opened afterwards.
  const search = async (query: string) => ({
    text: `没有找到 ${query}`,
    sources: [{ title: '桂花', url: page('found?of=1') }],
  })
  host.ctx.provide('webSearch', () => ({ search }))
  // The one host name that resolves to a public address, so that one fetch can succeed.
  const { network } = await pretendInternet({ 'shop.example': ['8.8.8.8'] }, (_, response) => {
    response.setHeader('Content-Type', 'text/plain; charset=utf-8').end('桂花')
  })
  host.ctx.provide('publicNetwork', () => network)
  const read = 'https://shop.example/'
  // Permitted addresses come from the instruction, the context, the reference and the search. In
  // the instruction 和 and ， follow an address without a space, so the address has to end right
  // before them.
  const ask = askFor(1, {
    allowSearch: true,
    instruction: `参考${read}和${page('wish')}，写一篇关于桂花拿铁的文章`,
    context: JSON.stringify({ phone: '13900000000', site: page('shop') }),
    referenceUrl: page('reference'),
  })
  const open = (url: string) => ({ name: 'web_fetch', input: { url } })
  // The search comes first, since `found?of=1` is permitted only through its result. The keys keep
  // their order of insertion, and the answers are compared by position.
  const looks = [{ name: 'web_search', input: { query: secret } }, ...Object.keys(results).map(open)]
  model.say({ calls: [open(read)] }, { calls: looks }, submit(article), done)
  await execute(ask)
  // Holds the search's source and the page that was read. The reference, `shop` and `wish` were
  // permitted but couldn't be opened, so they are missing.
  expect(await ended(ask.key)).toMatchObject({ status: 'succeeded', pages: [page('found?of=1'), read] })
  const told = (await host.settled(ask.sessionId)).flatMap(event =>
    event.type === 'tool/result' ? JSON.stringify(event.data.message.content) : [],
  )
  const sentences = [read, '没有找到', ...Object.values(results), '已收到']
  expect(told).toEqual(sentences.map(sentence => expect.stringContaining(sentence)))
})

test('a stopped request ends as such, and its conversation takes the next one', async () => {
  const { execute, ended, model, home } = await start()
  const ask = askFor(1)
  model.say({ text: '我想想', halt: true })
  await execute(ask)
  // From here the halted reply keeps the turn open, so the conversation is busy for the next
  // request.
  await vi.waitFor(() => expect(model.requests).toHaveLength(1))
  const next = askFor(2, { sessionId: ask.sessionId })
  await expect(execute(next)).rejects.toThrow('请等待当前文章任务结束')
  await execute({ operation: 'cancel', key: ask.key })
  // The material is removed on cancelling, even if the outcome is never polled.
  expect(await readFile(join(home, indexFile), 'utf8')).not.toContain(ask.context)
  const stopped = await ended(ask.key)
  expect(stopped).toEqual({ status: 'cancelled', message: '已停止生成', stages: [] })

  model.say(submit(article), done)
  // The same request that was refused above. The refusal hasn't used up its key.
  await execute(next)
  expect(await ended(next.key)).toMatchObject({ status: 'succeeded' })
  // The second turn doesn't change the first request's outcome.
  expect(await ended(ask.key)).toEqual(stopped)
  // Cancelling an unknown key is an error, while polling one is an ordinary answer.
  await expect(execute({ operation: 'cancel', key: keyOf(9) })).rejects.toThrow('文章任务不存在')
  expect(await ended(keyOf(9))).toEqual({ status: 'not_found' })
})

type Model = Awaited<ReturnType<typeof scriptedModel>>
const halted = { text: '完', halt: true } as const

/** What becomes of the model's last call, once its answer was accepted. */
test.each<[string, (model: Model) => unknown, ('close' | 'kill')?]>([
  ['isn’t paid any more', model => model.fail(2, 402)],
  ['is cut off', model => model.fail(2, 'cut')],
  ['brings nothing', model => model.say({})],
  ['brings an empty text', model => model.say({ text: '' })],
  ['is refused', model => model.say({ text: '我', stop: 'refusal' })],
  ['is too long', model => model.say({ text: '完', stop: 'max_tokens' })],
  ['is running as the program closes', model => model.say(halted), 'close'],
  ['is running as the program is killed', model => model.say(halted), 'kill'],
])('an accepted article is there, though the closing call %s', async (_, meet, end) => {
  const first = await start()
  const ask = askFor(1)
  first.model.say(submit(article))
  // Queued after the submission, so it decides what the second request meets: an error, a reply
  // that is empty or cut short, or one that stays open.
  meet(first.model)
  await first.execute(ask)
  // The second request shows that the article was accepted and the turn is still open. Ending the
  // host earlier would test a different case.
  if (end) await vi.waitFor(() => expect(first.model.requests).toHaveLength(2))
  if (end === 'close') await first.host.stop()
  // A closed host is continued on a copy as well. Without an `end` the first host simply goes on.
  const { ended, execute, model } = end ? await afterKill(first.home) : first

  const receipt = await ended(ask.key)
  expect(receipt).toMatchObject({ status: 'succeeded', answer: JSON.stringify(article) })
  expect(await execute(ask)).toEqual(receipt)
  expect(first.model.requests).toHaveLength(2)
  // The second host's model counts for itself, and 0 means that the stored article was enough.
  // Without an `end` this is the first model with its two requests.
  expect(model.requests).toHaveLength(end ? 0 : 2)
})

test('an accepted article that the user has stopped stays stopped', async () => {
  const { execute, ended, model } = await start()
  model.say(submit(article), halted)
  await execute(askFor(1))
  // Waits until the article is accepted, so that the stop comes after it and has to outweigh it.
  await vi.waitFor(() => expect(model.requests).toHaveLength(2))
  await execute({ operation: 'cancel', key: keyOf(1) })
  expect(await ended(keyOf(1))).toMatchObject({ status: 'cancelled', message: '已停止生成' })
})

test.each(['an orderly end', 'a kill'])(
  '%s while the model writes fails the stage, and nobody asks again',
  async how => {
    const first = await start()
    const ask = askFor(1)
    first.model.say({ text: '我想想', halt: true })
    await first.execute(ask)
    await vi.waitFor(() => expect(first.model.requests).toHaveLength(1))
    // A kill needs no step here, because the copy is made while the first host is still running.
    if (how !== 'a kill') await first.host.stop()

    const { ended, execute, model } = await afterKill(first.home)
    const { status, message } = await ended(ask.key)
    expect([status, message]).toEqual(['failed', expect.stringContaining('没有完成')])
    // The same key reports the failure and doesn't start the stage anew.
    expect(await execute(ask)).toMatchObject({ status })
    expect(model.requests).toHaveLength(0)
  },
)

test.each(['damaged', 'gone'])('a stage whose log is %s has failed, and can be stopped', async how => {
  const first = await start()
  const ask = askFor(1)
  first.model.say(submit(article), done)
  await first.execute(ask)
  await first.ended(ask.key)
  // Stopped first, so that the host can't write to the log after it has been changed.
  await first.host.stop()
  const log = join(first.home, 'conversations/log', `${ask.sessionId}.jsonl`)
  // The index keeps the request in both cases. Asking, polling and cancelling then all report the
  // loss, and none of them throws or turns to the model.
  if (how === 'gone') await rm(log)
  else await writeFile(log, Buffer.alloc(1000))

  const { execute, model } = await afterKill(first.home)
  const lost = { status: 'failed', message: '本次生成的记录已损坏，无法取回结果，原稿已保留。请重新生成' }
  expect(await execute({ operation: 'request', key: ask.key })).toEqual(lost)
  expect(await execute({ operation: 'cancel', key: ask.key })).toEqual(lost)
  expect(await execute(ask)).toEqual(lost)
  expect(model.requests).toHaveLength(0)
})

test('a check stops at its second refused answer', async () => {
  const { execute, ended, model } = await start()
  const documents = { A: { title: '', blocks: [{ blockId: 'block-0', text: '赋能小店。' }] } }
  const expression = { kind: 'detect' as const, policy: EXPRESSION_POLICY, documents }
  const ask = askFor(1, { resultSpec: { phase: 'detect_input', workflow: 'detect', expression } })
  const issue = { ruleId: 'abstract_claim', blockId: 'block-0', severity: 'mild', reason: '空泛', suggestion: '写具体' }
  // A quote must occur in the block it names: 没有这句 isn't in 赋能小店。, but 赋能小店 is.
  const check = (quote: string) => submit({ issues: [{ ...issue, quote }], summary: '写具体些' }, 'submit_expression')

  model.say(check('没有这句'), check('赋能小店'), done)
  await execute(ask)
  const { status, answer } = await ended(ask.key)
  expect([status, JSON.parse(answer ?? '').issues[0].quote]).toEqual(['succeeded', '赋能小店'])

  const again = askFor(2, { resultSpec: ask.resultSpec })
  // The second answer uses `submit_content`, which isn't the tool of a check, and counts as
  // refused too. The third reply stays open, so it is the check's limit that ends the request and
  // not the model.
  model.say(check('没有这句'), submit(article), { text: '再想想', halt: true })
  await execute(again)
  // The poll that meets the end says 连续未通过, a later one only 未通过. Compare the status if the
  // wording doesn't matter.
  expect(await ended(again.key)).toEqual({ status: 'failed', message: '内容检查连续未通过，本次已停止，原稿已保留' })
  expect(await ended(again.key)).toEqual({ status: 'failed', message: '内容检查未通过，本次已停止，原稿已保留' })
})

test('a prompt that breaks off is asked again neither when it arrived nor when it didn’t', async () => {
  const { host, execute, ended, model } = await start()
  const controller = host.ctx.use('sessionController')
  const broken = new Error('broken')
  const prompts = vi.fn<typeof controller.prompt>()
  // The other methods stay those of the real controller. The mock has no default behaviour, so
  // each expected call is given its own below.
  host.ctx.provide('sessionController', () => ({ ...controller, prompt: prompts }))

  prompts.mockRejectedValueOnce(broken)
  const lost = { status: 'failed', message: '生成请求未提交，请重试' }
  expect(await execute(askFor(1))).toEqual(lost)
  // Answered from the first outcome, without a second prompt.
  expect(await execute(askFor(1))).toMatchObject(lost)

  // The outcome is unknown until the conversation can be read again.
  const query = host.ctx.use('sessionQuery')
  // The failing prompt takes the reading of sessions with it, so the service can't find out
  // whether the prompt arrived.
  prompts.mockImplementationOnce(async () => {
    host.ctx.provide('sessionQuery', () => ({ ...query, readSession: () => Promise.reject(broken) }))
    throw broken
  })
  expect(await execute(askFor(3))).toMatchObject({ status: 'unknown' })
  host.ctx.provide('sessionQuery', () => query)
  // The session can be read again and holds no such prompt, so unknown turns into failed.
  expect(await execute(askFor(3))).toMatchObject(lost)

  // Here the prompt arrives and only its confirmation is lost. Reporting a failure would be wrong,
  // since the article is being written.
  prompts.mockImplementationOnce(async (...given) => {
    await controller.prompt(...given)
    throw broken
  })
  model.say(submit(article), done)
  expect(await execute(askFor(2))).toEqual({ status: 'unknown', message: '连接已中断，请查询本次生成结果' })
  expect(await ended(keyOf(2))).toMatchObject({ status: 'succeeded' })
  // One call for each of the three keys, although keys 1 and 3 were asked twice.
  expect(prompts).toHaveBeenCalledTimes(3)
})

test('after a kill right before the prompt the request has failed; a damaged index is left alone', async () => {
  const first = await start()
  first.model.say(submit(article), done)
  await first.execute(askFor(1))
  await first.ended(keyOf(1))
  const path = join(first.home, indexFile)
  const index = JSON.parse(await readFile(path, 'utf8'))
  // Everything but the key and the state is copied from the finished request. The entry looks like
  // one that was saved just before its prompt was sent.
  index.requests[keyOf(2)] = { ...index.requests[keyOf(1)], key: keyOf(2), state: 'prepared' }
  await writeFile(path, JSON.stringify(index))
  const { ended, home } = await afterKill(first.home)
  expect(await ended(keyOf(2))).toEqual({ status: 'failed', message: '生成请求未提交，请重试' })
  expect(await ended(keyOf(1))).toMatchObject({ status: 'succeeded', preview: { title: article.title } })

  // An index with a higher version is an error and isn't taken for an empty one.
  await writeFile(join(home, indexFile), '{"version":2}')
  const { execute } = await afterKill(home)
  await expect(execute(askFor(3))).rejects.toThrow('文章任务目录由更高版本的程序保存，请更新程序后再使用')
  // The arguments are checked even with an unusable index, so this error is about them.
  await expect(execute({ operation: 'ask' })).rejects.toThrow('文章任务参数无效')
})

test('a stage that finds its plugin switched off names the switch', async () => {
  const home = await newHome()
  ends.push(() => removeHome(home))
  // No model is started for this address: the stage has to fail on the missing plugin first.
  const { host, execute } = await startGrowthHost(home, 'http://127.0.0.1:1', { disabled: true })
  ends.push(host.stop)
  expect(await execute(askFor(1))).toMatchObject({ status: 'failed', message: expect.stringContaining('“插件”') })
})

test('a blank conversation of another agent becomes an article’s, a used one is refused', async () => {
  const { host, execute, ended, model } = await start()
  const [blank, used] = [askFor(1), askFor(2)]
  const controller = host.ctx.use('sessionController')
  // The workspace may have created the session with the default agent.
  await host.create(blank.sessionId)
  // Replies are taken in order, so the greeting in `used` must be settled before the article
  // starts, or it would take the submission.
  model.say({ text: '你好' }, submit(article), done)
  await host.create(used.sessionId)
  await host.say(used.sessionId, '你好')
  await host.settled(used.sessionId)
  await execute(blank)
  expect(await ended(blank.key)).toMatchObject({ status: 'succeeded' })
  await expect(execute(used)).rejects.toThrow('文章会话不匹配')
  // The blank conversation has left the general list by becoming an article's, while the refused
  // one stays there.
  expect((await controller.list({})).items.map(({ sessionId }) => sessionId)).toEqual([used.sessionId])
})
