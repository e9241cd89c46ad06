/*
 * Runs the launcher against a fake agent host and a real temporary folder, so the receipts file is
 * truly written and read back. The start helper builds both and hands out the live rows, marks,
 * answers and account, which a test changes to steer the next host call. A second launcher from
 * make shares the folder and the host but no memory, which stands for a restart of the program.
 * Counting the recorded calls shows whether a prompt went out more than once.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { Persona } from '#common/phone/calls.ts'
import { titleOf } from './history.ts'
import { createMobileLauncher, validateLaunch } from './index.ts'
import { fingerprintOf } from './input.ts'

type Row = { sessionId: string; preset: string; updatedAt?: number; parentSessionId?: string; title?: string }

const request = (key: string, more: object = {}) => ({ key, persona: 'helper', text: '写文案', ...more })
/**
 * The fingerprint is that of request() with its default text and no sessionId, so a stored key and
 * a fresh default request count as the same request. The accepted phase is settled and is answered
 * without a lookup.
 */
const stored = (key: string, more: object = {}) => ({
  key,
  fingerprint: fingerprintOf({ persona: 'helper', text: '写文案' }),
  phase: 'accepted',
  created: true,
  sessionId: 'earlier',
  createdAt: 1,
  ...more,
})

/** A launcher with a fake agent host that records its calls. `answers` overrides the host's answers. */
async function start(rows: Row[] = [], file?: unknown) {
  const root = await mkdtemp(join(tmpdir(), 'phone-launcher-'))
  // Registered as soon as the folder exists, so a failing test is cleaned up too. The force option
  // tolerates a folder that the test has already removed.
  onTestFinished(() => rm(root, { recursive: true, force: true }))
  const path = join(root, 'mobile-launch-receipts.json')
  // A string is written as it is, which lets a test supply broken JSON.
  if (file !== undefined) await writeFile(path, typeof file === 'string' ? file : JSON.stringify(file))
  const calls: string[] = []
  const marks = { archivedSessionIds: [] as string[], pinnedSessionIds: [] as string[] }
  const answers: Record<string, () => unknown> = {}
  const account = { isCurrent: true }

  const own: Record<string, (input: { sessionId: string; agentPreset: string }) => unknown> = {
    'session/list': () => ({
      items: rows.map(({ preset: agentPreset, title, updatedAt = 1, ...row }) => {
        return { ...row, updatedAt, running: false, projections: { values: { agentPreset, title } } }
      }),
    }),
    'session/projections': ({ sessionId }) => {
      const row = rows.find(each => each.sessionId === sessionId)
      return row ? { values: { agentPreset: row.preset, title: row.title, inbox: {} }, asOfSeq: 0 } : null
    },
    'session/page': () => ({ records: [], hasMore: false }),
    'workspace/initializeDefault': () => ({ workspace: { workspaceId: 'default' } }),
    'session/create': ({ sessionId, agentPreset }) => {
      // The new conversation joins the rows, so later lists and projections know it and a
      // following task can reuse it.
      rows.push({ sessionId, preset: agentPreset })
      return { sessionId, agentPreset }
    },
    'session/prompt': () => ({ accepted: true }),
    'morviaMobileConversations/read': () => marks,
  }
  const make = () =>
    createMobileLauncher({
      root,
      current: () => account.isCurrent,
      // Time advances by one with each host call: after three calls the clock reads 1003. This
      // keeps createdAt repeatable.
      clock: () => 1000 + calls.length,
      manageConversations: true,
      async rpc(method, args) {
        calls.push(method)
        // Answering in a later turn of the event loop lets simultaneous launches overlap, as they
        // would over a connection.
        await new Promise(resolve => setImmediate(resolve))
        const { request: input = {} } = args as { request?: object }
        // An override that returns undefined or null falls through to the default answer, so an
        // override can step in for some calls only.
        return answers[method]?.() ?? own[method]?.(input as never)
      },
    })
  const count = (method: string) => calls.filter(each => each === method).length
  const saved = async () => JSON.parse(await readFile(path, 'utf8'))
  return { root, path, rows, marks, answers, account, make, launcher: make(), count, saved }
}

test('requests at the same moment send one prompt a key into one shared conversation', async () => {
  const { launcher, make, count, saved } = await start()
  const all = [request('phone-0001'), request('phone-0001'), request('phone-0002')].map(launcher.launch)
  // Issued before the three launches are awaited: a key is bound to its fingerprint while its
  // launch is still running, not just once it has finished.
  await expect(launcher.launch(request('phone-0001', { text: '别的' }))).rejects.toMatchObject({ status: 422 })
  const [first, repeated, second] = await Promise.all(all)
  expect(repeated).toEqual(first)
  expect(second?.sessionId).toBe(first?.sessionId)
  // Three launches with two keys make two prompts, because the repeated key receives the promise
  // of the launch under way. Choosing the conversation is queued, so the second key finds the one
  // made for the first.
  expect([count('session/create'), count('session/prompt')]).toEqual([1, 2])
  // Text of only white space trims to nothing, so the request is stored as ready and no prompt
  // follows.
  expect(await launcher.launch(request('phone-0003', { text: ' \n' }))).toMatchObject({ status: 'ready' })
  expect(count('session/prompt')).toBe(2)

  const { schema, shared, records } = await saved()
  expect([schema, shared.helper.initialized]).toEqual([2, true])
  expect(records.map((record: { phase: string }) => record.phase)).toEqual(['accepted', 'accepted', 'ready'])
  // The new launcher knows the key only from the file. The text is unchanged here, but sessionId
  // is part of the fingerprint, so the request counts as a different one.
  const again = make()
  await expect(again.launch(request('phone-0001', { sessionId: 'other' }))).rejects.toThrow('原请求内容已变化')
  await expect(again.status('phone-0009')).rejects.toMatchObject({ status: 404, message: '原请求不存在' })
})

// The first two codes are among those that prove the prompt was not accepted. Any other code, or
// none, leaves the stored phase at sending, which is shown as unknown.
test.each([
  ['session/agent-busy', 'failed'],
  ['gateway/bad-request', 'failed'],
  ['session/closing', 'unknown'],
  [undefined, 'unknown'],
])('a prompt that fails with %s is %s, and is not sent again', async (remoteCode, status) => {
  const { launcher, answers, count } = await start()
  answers['session/prompt'] = () => {
    throw Object.assign(new Error(), { remoteCode })
  }
  const receipt = await launcher.launch(request('phone-0001'))
  expect([receipt.status, receipt.message]).toEqual([
    status,
    status === 'failed' ? '请求未发送，请调整后重试' : undefined,
  ])
  // The repeat takes the lookup path. For the unknown cases the fake history is empty, so the
  // prompt counts as missing and the receipt stays as it was.
  expect(await launcher.launch(request('phone-0001'))).toEqual(receipt)
  expect(count('session/prompt')).toBe(1)
})

test.each(['damaged', 'gone'])('a shared conversation that is %s gives way to a new one', async how => {
  const { launcher, rows, answers } = await start()
  const first = await launcher.launch(request('phone-0001'))
  // Emptying the rows makes the fake host answer null for the first conversation, which is the
  // gone case; the damaged case puts the row back.
  const own = rows.splice(0)
  if (how === 'damaged') {
    rows.push(...own)
    // While the damaged conversation is the only row, reading it is refused. Once the replacement
    // has been created there are two rows, and the undefined result hands over to the default
    // answer.
    answers['session/projections'] = () => {
      // The host has no data about the new conversation.
      if (rows.length > 1) return undefined
      throw Object.assign(new Error('这段对话的记录已损坏'), { remoteCode: 'session/damaged' })
    }
  }
  const second = await launcher.launch(request('phone-0002'))
  expect([second.status, second.sessionId === first.sessionId]).toEqual(['accepted', false])
  // The third task shows that the replacement has become the shared conversation and is not made
  // anew for each task.
  expect((await launcher.launch(request('phone-0003'))).sessionId).toBe(second.sessionId)
})

test('the message is found behind many pages; an unreadable history leaves the outcome open', async () => {
  const { launcher, answers } = await start([{ sessionId: 'earlier', preset: 'standard' }], {
    schema: 2,
    records: [stored('phone-0001', { phase: 'sending', persona: 'helper' })],
    shared: {},
  })
  // A failed page read is treated like a conversation that is gone: the record is left untouched
  // and can be looked up again later.
  answers['session/page'] = () => {
    throw new Error('offline')
  }
  expect(await launcher.status('phone-0001')).toMatchObject({ status: 'unknown' })
  let page = 0
  answers['session/page'] = () => {
    // The prompt sits on the eighth page, the last one that a lookup reads. The seq values fall
    // from 99 to 92, since each page must end before the first event of the page read previously.
    const source = { kind: 'user', rpcId: ++page === 8 ? 'phone-0001' : 'other' }
    return { records: [{ event: { type: 'user/message', seq: 100 - page, data: { source } } }], hasMore: true }
  }
  expect(await launcher.status('phone-0001')).toMatchObject({ status: 'accepted' })
})

test('nothing is sent that the disk does not know of, and its key stays free', async () => {
  const { root, launcher, count } = await start([{ sessionId: 'talk', preset: 'standard' }])
  const task = request('phone-0001', { sessionId: 'talk' })
  // Loads the receipts while the folder is still in place.
  await launcher.history()
  // A file in place of the folder makes writing fail.
  await rm(root, { recursive: true })
  await writeFile(root, '')
  // The phase is saved before the prompt is sent, so the failed write stops the launch. The record
  // is also taken out of memory, which is why the same key can start afresh below.
  await expect(launcher.launch(task)).rejects.toThrow()
  expect(count('session/prompt')).toBe(0)
  await rm(root)
  expect(await launcher.launch(task)).toMatchObject({ status: 'accepted' })
})

test('receipts of the first form lead to their conversation and are kept in the new one', async () => {
  const rows = [
    { sessionId: 'theirs', preset: 'morvia-corvane' },
    { sessionId: 'earlier', preset: 'standard' },
  ]
  // The second record is newer, but its conversation has the preset of another persona. The
  // helper's next task must therefore go to the older conversation.
  const records = [stored('phone-0001'), stored('phone-0002', { sessionId: 'theirs', createdAt: 2 })]
  const { launcher, saved } = await start(rows, { schema: 1, records })
  expect(await launcher.launch(request('phone-0003'))).toMatchObject({ sessionId: 'earlier' })
  expect(await saved()).toMatchObject({ schema: 2, shared: { helper: { sessionId: 'earlier', initialized: true } } })
})

// In order: unreadable JSON, a newer schema, a key stored twice, an unknown phase, the second
// schema without its shared part, and a shared entry for an unknown persona.
test.each([
  ['{', '帮手请求记录暂不可用'],
  [{ schema: 3, records: [] }, '手机任务的记录由更高版本的程序保存，请更新程序后再使用'],
  [{ schema: 1, records: [stored('phone-0001'), stored('phone-0001')] }, '帮手请求记录无效'],
  [{ schema: 2, records: [stored('phone-0001', { phase: 'sent' })], shared: {} }, '帮手请求记录无效'],
  [{ schema: 2, records: [] }, '共享会话记录无效'],
  [{ schema: 2, records: [], shared: { mentor: { sessionId: 'a', initialized: true } } }, '共享会话记录无效'],
])('damaged receipts stop every request and stay as they are: %j', async (file, message) => {
  const { launcher, path, count } = await start([], file)
  const before = await readFile(path, 'utf8')
  await expect(launcher.launch(request('phone-0002'))).rejects.toThrow(message)
  await expect(launcher.history()).rejects.toThrow(message)
  // The file must be identical afterwards, because saving over it would lose the records that
  // could not be read.
  expect([count('session/prompt'), await readFile(path, 'utf8')]).toEqual([0, before])
})

test('full receipts refuse new keys and still answer for the old ones', async () => {
  // The keys run from phone-10000 to phone-14999, so the last one is looked up below.
  const records = Array.from({ length: 5000 }, (_, at) => stored(`phone-${10_000 + at}`))
  const { launcher } = await start([], { schema: 2, records, shared: {} })
  await expect(launcher.launch(request('phone-0001'))).rejects.toThrow('帮手请求记录已满，请先处理现有请求')
  expect(await launcher.status('phone-14999')).toMatchObject({ status: 'accepted' })
})

// In order: a conversation the host does not list, one with a parent, one with another persona's
// preset, and an archived one.
test.each([
  ['gone', '请从最近对话中选择普通会话'],
  ['part', '请从最近对话中选择普通会话'],
  ['adviser', '请打开与该会话相同的帮手'],
  ['removed', '此对话已从列表移除，请选择其它对话'],
])('a task for the conversation %s is refused', async (sessionId, message) => {
  const { launcher, marks } = await start([
    { sessionId: 'part', preset: 'standard', parentSessionId: 'whole' },
    { sessionId: 'adviser', preset: 'morvia-corvane' },
    { sessionId: 'removed', preset: 'standard' },
  ])
  marks.archivedSessionIds.push('removed')
  await expect(launcher.launch(request('phone-0001', { sessionId }))).rejects.toMatchObject({ status: 422, message })
  // The target is chosen before anything is stored, so a refused task leaves no record and its key
  // is not used up.
  await expect(launcher.status('phone-0001')).rejects.toMatchObject({ status: 404 })
})

test('a change of account ends everything, and a task that was being sent is found later', async () => {
  const { launcher, make, account, answers, saved } = await start()
  // The account changes while the prompt is under way. The check after the call then discards the
  // answer, although it says accepted, and the phase stays at sending.
  answers['session/prompt'] = () => {
    account.isCurrent = false
    return { accepted: true }
  }
  await expect(launcher.launch(request('phone-0001'))).rejects.toThrow('登录已变化')
  await expect(launcher.history()).rejects.toThrow('登录已变化')
  expect((await saved()).records[0].phase).toBe('sending')
  account.isCurrent = true
  const source = { kind: 'user', rpcId: 'phone-0001' }
  answers['session/page'] = () => ({
    records: [{ event: { type: 'agent/inbox/spliced', seq: 1, data: { inserted: [{ source }] } } }],
    hasMore: false,
  })
  const next = make()
  // The repeat finds the prompt in the history. A second prompt would run the override above,
  // switch the account off and fail the launch.
  expect(await next.launch(request('phone-0001'))).toMatchObject({ status: 'accepted' })
  next.close()
  // The account is current here, so the refusal comes from close alone.
  await expect(next.status('phone-0001')).rejects.toThrow('登录已变化')
})

test('the list has pinned conversations first and none of other kinds', async () => {
  const row = (sessionId: string, updatedAt: number, more: object = {}) => ({
    sessionId,
    updatedAt,
    preset: 'standard',
    ...more,
  })
  // This row is the newest, yet it is left out because its preset belongs to none of the phone's
  // personas.
  const mentor = row('mentor', 9, { preset: 'morvia-ip-mentor' })
  const { launcher, marks } = await start([row('old', 1), row('new', 3), mentor, row('pinned', 2), row('removed', 4)])
  // Pinned conversations keep the order of this array, not that of their times: old was updated
  // before pinned and still comes first.
  marks.pinnedSessionIds.push('old', 'pinned')
  marks.archivedSessionIds.push('removed')
  const { conversations } = await launcher.history()
  expect(conversations.map(({ sessionId, pinned }) => [sessionId, pinned])).toEqual([
    ['old', true],
    ['pinned', true],
    ['new', false],
  ])
})

test('only whole requests pass, and their fingerprint keeps its form', () => {
  const persona: Persona = 'corvane'
  // Each emoji takes two UTF-16 units, so this text has 16,000 code points in 32,000 units and
  // meets both length limits exactly. One more letter is too much.
  const whole = { key: 'phone-0001', persona, text: '😀'.repeat(16_000) }
  expect(validateLaunch(whole)).toBe(whole)
  const broken = [
    { text: `${whole.text}a` },
    { key: 'phone-1' },
    { persona: 'mentor' },
    { sessionId: 'a.b' },
    { more: 1 },
  ]
  for (const change of broken) expect(() => validateLaunch({ ...whole, ...change })).toThrow('帮手请求无效')
  // Receipts on users' disks contain these hashes.
  expect(fingerprintOf({ persona, text: '写"文案"\n' })).toBe(
    'ae2174f2f4c73cf49c7c6f22c385c10ea7d344379d5e89cb355cce9ebd6dbc3d',
  )
  // A missing sessionId is dropped by JSON.stringify, so the hash above covers persona and text
  // only, while this one covers all three fields.
  expect(fingerprintOf({ persona, text: '写"文案"\n', sessionId: 'one' })).toBe(
    '22728fdcf103e1d83947318b1e552a1d827c04d22dff7d8ea3df08b959c19783',
  )
})

// In order: a control character becomes a space, 81 emoji are cut to 80 whole ones, two forms of
// path are hidden, and an empty or absent title gives null.
test.each([
  ['端午\t礼盒', '端午 礼盒'],
  ['😀'.repeat(81), '😀'.repeat(80)],
  ['C:\\店铺\\价目.xlsx', null],
  ['~/店铺', null],
  ['', null],
  [undefined, null],
])('a conversation named %j is shown as %j', (title, shown) => expect(titleOf(title)).toBe(shown))
