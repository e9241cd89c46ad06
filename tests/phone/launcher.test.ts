/*
 * Calls the helper's services over HTTP as a phone does, against a running host whose model gives
 * scripted answers. Model and home folder belong to the test and not to a host, so a second
 * start() finds what the first host left behind. Each start also yields a launcher and a plain
 * remote call, which share one way of losing answers. The tests cover launching tasks, arranging
 * conversations, the search switch, and a switch file that can't be read.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import * as brand from '#main/helper/host/plugins/brand/index.ts'
import { createMobileLauncher } from '#main/phone/launcher/index.ts'
import { startTestHost, type TestHost } from '#platform/agent/testing/host.ts'
import { type ModelRequest, type Said, testModel } from '#platform/agent/testing/model.ts'

/** The real agent runtime with the brand plugin's services, called as a phone does. */
async function modelAndHome(answer: (request: ModelRequest, call: number) => Said) {
  const [model, home] = [await testModel(answer), await mkdtemp(join(tmpdir(), 'phone-host-'))]
  // Vitest runs these handlers in reverse order, so the hosts that start() registers later are
  // stopped before their model closes and their folder is deleted.
  onTestFinished(async () => {
    model.close()
    await rm(home, { recursive: true, force: true })
  })
  const start = async () => {
    const host = await startTestHost({ modelUrl: model.url, home, plugins: [brand] })
    // A test may already have stopped its host by itself, so stop has to bear a second call.
    onTestFinished(host.stop)
    return { host, ...callsOf(host) }
  }
  return { model, home, start }
}

function callsOf(host: TestHost) {
  const losing = new Set<string>()
  async function rpc(method: string, args: unknown) {
    const body = JSON.stringify({ payload: { args } })
    const response = await fetch(`${host.origin}/api/${method}`, { method: 'POST', headers: host.headers, body })
    const { result } = (await response.json()) as {
      result: { ok: boolean; value: unknown; error: { code: string; message: string } }
    }
    // The response has been read by now, so the host has done its work and only the caller doesn't
    // learn of it. delete is true just once, so each add() loses a single answer, even one that
    // reports an error.
    if (losing.delete(method)) throw new Error('The answer was lost')
    if (result.ok) return result.value
    // A refusal arrives as a normal response with ok false. Its code is attached to the error so
    // that tests can compare it with the message.
    throw Object.assign(new Error(result.error.message), { remoteCode: result.error.code })
  }
  // Launcher and remote go through the same rpc, so a method put into losing also loses its answer
  // when the launcher calls it.
  const launcher = createMobileLauncher({ root: host.home, rpc, current: () => true, manageConversations: true })
  return { launcher, losing, remote: (method: string, request: object) => rpc(method, { request }) }
}

/**
 * The key identifies the task: the same key again means the same task, a new key a new one. A
 * sessionId in more aims at a certain conversation.
 */
const launch = (key: string, more: object = {}) => ({ key, persona: 'helper', text: '写一条朋友圈', ...more })

test('a task reaches the helper once, though answers get lost and the program starts anew', async () => {
  const { model, start } = await modelAndHome(() => '好的')
  const before = await start()
  // The prompt reaches the host but its answer doesn't come back, so the launcher can only report
  // an unknown outcome, together with the session to look in.
  before.losing.add('session/prompt')
  const lost = await before.launcher.launch(launch('phone-0001'))
  const sessionId = String(lost.sessionId)
  expect(lost).toEqual({
    id: 'phone-0001',
    status: 'unknown',
    sessionId: expect.stringMatching(/^morvia-shared-helper-[0-9a-f]{32}$/),
    path: `/v1/desktop-relay/helper/?morvia_session=${sessionId}`,
  })
  // The turn has to end before the host stops, so that the model has had its request and the
  // restart finds a complete conversation.
  await before.host.settled(sessionId)
  await before.host.stop()

  const { launcher, remote, host } = await start()
  // The new host knows nothing in memory. That the key leads to the same session, with still one
  // model request and one user message, shows that the task was recognised from what is stored.
  expect(await launcher.launch(launch('phone-0001'))).toMatchObject({ status: 'accepted', sessionId })
  expect(model.requests).toHaveLength(1)
  expect((await host.settled(sessionId)).filter(({ type }) => type === 'user/message')).toHaveLength(1)

  // After its removal from the list, the next task starts another conversation.
  await remote('morviaMobileConversations/remove', { sessionId })
  // Naming the removed conversation is refused, whereas the launch below, which names none, gets a
  // new one.
  await expect(launcher.launch(launch('phone-0002', { sessionId }))).rejects.toMatchObject({
    status: 422,
    message: '此对话已从列表移除，请选择其它对话',
  })
  const next = await launcher.launch(launch('phone-0003'))
  expect(next.sessionId).not.toBe(sessionId)
  const { conversations, shared } = await launcher.history()
  // The removed conversation is gone from the history, and the new one has taken its place as the
  // shared one.
  expect(conversations.map(each => each.sessionId)).toEqual([next.sessionId])
  expect(shared).toEqual({ helper: { sessionId: next.sessionId } })
})

test('the phone puts only the helper’s own conversations in order', async () => {
  const { start } = await modelAndHome(() => '好的')
  const { host, remote } = await start()
  // A second preset yields a conversation that exists but isn't the helper's, a case with a
  // message of its own, unlike an unknown id.
  host.ctx.use('agentPresets').register({ id: 'other', name: '别的', order: 9, description: '', plugins: [] })
  await host.create('talk')
  await host.create('foreign', 'other')
  // Exactly the longest title allowed. With a blank on either side it is still accepted, as the
  // blanks are cut off first; one more character makes 81 and is refused below.
  const title = '端'.repeat(80)
  const call = (name: string, request: object) => remote(`morviaMobileConversations/${name}`, request)
  expect(await call('rename', { sessionId: 'talk', title: ` ${title} ` })).toMatchObject({ title })
  const marks = { pinnedSessionIds: ['talk'], archivedSessionIds: [] }
  expect(await call('pin', { sessionId: 'talk', pinned: true })).toEqual(marks)

  // The row for the foreign conversation breaks two rules, since its title is empty as well; the
  // message shows that ownership is checked first.
  const refused: [string, object, string][] = [
    ['read', { all: true }, '对话查询参数无效'],
    ['rename', { sessionId: 'talk', title: `${title}午` }, '名称请输入 1–80 个字符'],
    ['rename', { sessionId: 'talk', title: '  ' }, '名称请输入 1–80 个字符'],
    ['rename', { sessionId: 'foreign', title: '' }, '此对话不属于生意帮手'],
    ['pin', { sessionId: 'talk', pinned: 'true' }, '置顶参数无效'],
    ['pin', { sessionId: '../talk', pinned: true }, '对话信息无效'],
    ['remove', { sessionId: 'gone' }, '请从对话与任务中选择普通对话'],
  ]
  for (const [name, request, message] of refused)
    await expect(call(name, request)).rejects.toMatchObject({ message, remoteCode: 'gateway/bad-request' })
  // The marks are as they were before the refused calls, so none of those has changed them
  // halfway.
  expect(await call('read', {})).toEqual(marks)
})

test('a conversation whose search is switched off stays off the web until it is on again', async () => {
  const search = { calls: [{ name: 'web_search', arguments: { query: '端午行情' } }] }
  // Calls count from 1: odd ones ask for a search, even ones answer, so each message takes two.
  // The first message makes calls 1 and 2, the second one 3 and 4. Only call 2 is held, until
  // model.release().
  const { model, start } = await modelAndHome((_, call) =>
    call % 2 ? search : { text: '好的', ...(call === 2 && { hold: true }) },
  )
  const { host, remote } = await start()
  await host.create('talk')
  const configure = (enabled: boolean) => remote('morviaMobileSearch/configure', { sessionId: 'talk', enabled })
  // In the second request of a turn the last message is the result of the search call, so this
  // reads what the tool told the model.
  const lastResult = () => JSON.stringify(model.requests.at(-1)?.messages.at(-1)?.content)
  expect(await remote('morviaMobileSearch/read', { sessionId: 'talk' })).toEqual({ enabled: true })
  expect(await configure(false)).toEqual({ enabled: false })

  await host.say('talk', '今年端午怎么样')
  // The second request means that the search call has been dealt with. Its answer is held, so the
  // turn is still running when configure(true) is tried below.
  await vi.waitFor(() => expect(model.requests).toHaveLength(2))
  // The switch acts in two places: the system prompt forbids the search, and a model that calls it
  // all the same gets a refusal as the result.
  expect(lastResult()).toContain('此对话已关闭智能搜索，请基于已有信息回答')
  expect(JSON.stringify(model.requests[0]?.system)).toContain('用户已关闭智能搜索。不要调用 web_search')
  await expect(configure(true)).rejects.toThrow('请在当前回复完成后切换搜索')
  model.release()
  await host.settled('talk')

  await configure(true)
  await host.say('talk', '再查一次')
  await host.settled('talk')
  // Looks at the fourth request: with the search on again, neither the result nor the system
  // prompt mentions the switch.
  expect(lastResult()).not.toContain('智能搜索')
  expect(JSON.stringify(model.requests.at(-1)?.system)).not.toContain('智能搜索')
  await expect(remote('morviaMobileSearch/read', { sessionId: 'gone' })).rejects.toThrow('这段对话不存在')
})

test('a file of search switches that can’t be read takes the switch away and never the helper', async () => {
  const errors = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => errors.mockRestore())
  const { home, start } = await modelAndHome(() => '好的')
  // Has to be there before the host starts. Its version is higher than the program can read, and
  // such a file is reported, not taken for an empty one.
  await writeFile(join(home, 'mobile-search-v1.json'), '{"version":2,"sessions":{}}')
  const { host, remote } = await start()
  await host.create('talk')
  await host.say('talk', '你好')
  expect((await host.settled('talk')).at(-1)).toMatchObject({ data: { reason: { kind: 'completed' } } })
  for (const [method, more] of [['read', {}] as const, ['configure', { enabled: false }] as const])
    await expect(remote(`morviaMobileSearch/${method}`, { sessionId: 'talk', ...more })).rejects.toThrow(
      '各对话的智能搜索开关由更高版本的程序保存，请更新程序后再使用',
    )
  // One report in all, for the turn and both refused calls together.
  expect(errors).toHaveBeenCalledOnce()
})
