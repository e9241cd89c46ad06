/*
 * Exercises the calendar store through its one method, on real files in a temporary folder for
 * each test. `setUp` returns two stores on the same folder to act as two writers, and can seed the
 * file with topics. The tests follow topics, batches, creation links, outputs and diagnoses
 * through their changes, then turn to competing writes, left-over locks and damaged files. Both
 * stores share the module's cached state, so a test that needs a foreign write changes the file
 * directly.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises'
import { tmpdir, uptime } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createCompanionStore } from '../store.ts'

const day = '2026-12-28'
/**
 * Has no version, so saving it over a stored topic is refused as outdated unless the test adds
 * one.
 */
const topic = (id: string, more = {}) => ({ id, title: `选题${id}`, date: day, targets: ['copy'], ...more })
const ten = (batch: string) => Array.from({ length: 10 }, (_, n) => topic(`${batch}:${n}`))
/**
 * Names no variant, which for copy means 'original'.
 */
const link = { topicId: 'a', target: 'copy', projectId: 'p1' }
const output = (id: string) => ({ id, target: 'copy', status: 'succeeded' })

async function setUp({ topics = 0 } = {}) {
  const home = await mkdtemp(join(tmpdir(), 'companion-'))
  onTestFinished(() => rm(home, { recursive: true, force: true }))
  const folder = join(home, 'ip-companion')
  const file = join(folder, 'state-v1.json')
  const lock = join(folder, 'write.lock')
  const store = createCompanionStore(home)
  // These rows reach the file without passing through `save_topic`, so they bring the outputs and
  // version that it would have filled in.
  const seeded = Array.from({ length: topics }, (_, n) => topic(`seed${n}`, { outputs: [], version: 0 }))
  if (topics) {
    const state = { ...(await store.execute('read')), topics: seeded }
    // Reading doesn't create the folder, so the seeding has to.
    await mkdir(folder)
    await writeFile(file, JSON.stringify(state))
  }
  return { home, folder, file, lock, run: store.execute, another: createCompanionStore(home).execute }
}

test('a topic is stored whole, and only over the version that was read', async () => {
  const { home, folder, run } = await setUp()
  expect(await run('read')).toMatchObject({ revision: 0, topics: [], pending: null })
  // Merely looking at an empty calendar leaves nothing on the disk.
  expect(await readdir(home)).toEqual([])

  // Holds a repeated target, an unsupported source, a piece of evidence that isn't text and an
  // unknown field; the stored topic below shows what becomes of each.
  const given = topic('a', {
    targets: ['copy', 'copy', 'digital'],
    source: 'web',
    copy: '原文',
    evidence: ['一', 2],
    x: 1,
  })
  const { revision, topics } = await run('save_topic', { topic: given })
  expect([revision, await readdir(folder)]).toEqual([1, ['state-v1.json', 'state-v1.json.bak']])
  expect(topics[0]).toEqual({
    ...topic('a', { targets: ['copy', 'digital'], source: 'manual', copy: '原文', sourceContent: '原文' }),
    referenceText: '',
    angle: '',
    prompt: '',
    goal: '',
    rationale: '',
    evidence: ['一'],
    sourceRefs: [],
    contextOrigin: 'desktop-my-context',
    version: 0,
    status: 'idea',
    outputs: [],
    scheduled: true,
  })

  await run('reserve_creation', link)
  await run('record_outputs', { ...link, outputs: [output('made')] })
  // Version 0 is still the latest here: reserving and recording outputs raise the revision, not
  // the version of the topic.
  const edited = await run('save_topic', { topic: topic('a', { title: '改过', version: 0 }) })
  expect(edited.topics).toMatchObject([{ title: '改过', version: 1, status: 'generated', outputs: [{ id: 'made' }] }])
  // The topic is at version 1 by now, and without `before` there is nothing to merge from.
  await expect(run('save_topic', { topic: topic('a', { version: 0 }) })).rejects.toThrow('选题已被更新，请刷新')
  // Four writes went through: save, reserve, record and edit. The refused one didn't count, so
  // revision 4 is expected. The date exists because 2028 is a leap year.
  const moved = await run('schedule', { items: [{ id: 'a', date: '2028-02-29' }], expectedRevision: 4 })
  expect(moved.topics).toMatchObject([{ date: '2028-02-29', version: 2, title: '改过' }])
})

test('two changes of one topic both stand, unless they meet', async () => {
  const { run, another } = await setUp()
  const first = topic('a', { angle: '讲价格', copy: '原文', version: 0 })
  await run('save_topic', { topic: first })
  // This save takes the topic to version 1 and the move below to version 2, while `mine` still
  // says 0.
  await another('save_topic', { topic: { ...first, copy: '导师写的' } })
  await another('schedule', { items: [{ id: 'a', date: '2027-01-01' }] })

  const mine = { ...first, title: '改过', angle: '讲时间' }
  // `before` lists just the edited fields with their old values; the rest of the opened topic is
  // taken from `mine`.
  const save = () => run('save_topic', { topic: mine, before: { title: first.title, angle: '讲价格' } })
  const both = { title: '改过', angle: '讲时间', copy: '导师写的', date: '2027-01-01', version: 3 }
  expect((await save()).topics).toMatchObject([both])

  // `both` brings version 3, which is the latest, so this save passes without a merge and makes
  // version 4.
  await another('save_topic', { topic: { ...first, ...both, angle: '讲服务' } })
  // The angle was 讲价格 when opened, is 讲时间 here and 讲服务 in the store: both sides changed it, so
  // neither wins.
  await expect(save()).rejects.toThrow('选题已被更新，请刷新')
  expect((await run('read')).topics).toMatchObject([{ ...both, angle: '讲服务', version: 4 }])
})

const request = { requestId: 'ask', contract: 'any' }
// Each row holds the expected sentence, the action and its input. The long note makes 11 + 599,990
// = 600,001 characters of JSON. `toString` exists on every plain object, so looking it up in the
// table of changes would find a function. The outdated revision is tried with an unknown topic,
// which shows that the revision is checked first.
test.each<[string, string, object]>([
  ['陪跑请求无效', 'read', []],
  ['陪跑请求无效', 'read', { note: 'x'.repeat(600_000 - '{"note":""}'.length + 1) }],
  ['不支持的陪跑操作', 'toString', {}],
  ['内容已被更新，请刷新后再操作', 'remove_topic', { id: 'none', expectedRevision: 0 }],
  ['请填写有效选题、日期和创作类型', 'save_topic', {}],
  ['请填写有效选题、日期和创作类型', 'save_topic', { topic: topic('b', { date: '2026-02-29' }) }],
  ['请填写有效选题、日期和创作类型', 'save_topic', { topic: topic('选题') }],
  ['请填写有效选题、日期和创作类型', 'save_topic', { topic: topic('b', { targets: ['film'] }) }],
  ['选题内容格式无效', 'save_topic', { topic: topic('b', { copy: null }) }],
  ['选题不存在', 'remove_topic', { id: 'b' }],
  ['排期无效', 'schedule', { items: [] }],
  [
    '排期无效',
    'schedule',
    {
      items: [
        { id: 'a', date: day },
        { id: 'b', date: day },
      ],
    },
  ],
  ['原请求身份已变化', 'pending', { request: null, id: 'other' }],
  ['候选请求无效', 'pending', { request: { ...request, note: 'x'.repeat(100_000) } }],
  ['请先查询原候选请求', 'pending', { request: { ...request, requestId: 'other' } }],
  ['候选批次须包含十条选题', 'save_batch', { id: 'b', topics: ten('b').slice(1) }],
  ['候选重复', 'save_batch', { id: 'b', topics: [...ten('b').slice(1), topic('b:0', { title: ' 选题b:1 ' })] }],
  ['批次身份已用于另一份结果', 'save_batch', { id: 'kept', topics: [topic('kept:x'), ...ten('kept').slice(1)] }],
  ['请选择有效批次和选题', 'adopt', { batchId: 'b', topics: ten('b') }],
  ['选题重复', 'adopt', { batchId: 'kept', topics: [topic('kept:1'), topic('kept:1')] }],
  ['选题不属于本批次', 'adopt', { batchId: 'kept', topics: [topic('a')] }],
  ['成果关联无效', 'record_outputs', { ...link, projectId: 'p2', outputs: [] }],
  ['成果关联无效', 'record_outputs', { ...link, outputs: [{ ...output('made'), target: 'store' }] }],
  ['请选择真实成果再记录发布状态', 'mark_published', { topicId: 'a', outputId: 'made', published: true }],
  ['创作关联无效', 'reserve_creation', { ...link, projectId: '../p' }],
  ['创作方式无效', 'link_creation', { ...link, variant: 'other' }],
  ['该类型已有草稿，请继续原工程', 'link_creation', { ...link, projectId: 'p2' }],
  ['诊断数据无效', 'save_diagnosis', { id: 'd', platform: 'douyin', account: { id: '' }, works: [], insights: [] }],
])('refused, and nothing written: %s (%s)', async (sentence, action, input) => {
  const { run, file } = await setUp()
  // The rows rely on what is set up here: topic a, the batch kept, project p1 linked to the copy
  // of a, and a pending request.
  await run('save_topic', { topic: topic('a') })
  await run('save_batch', { id: 'kept', topics: ten('kept') })
  await run('reserve_creation', link)
  await run('pending', { request })
  const before = await readFile(file, 'utf8')
  await expect(run(action, input)).rejects.toThrow(sentence)
  // The revision is part of the file, so equal text also proves that it didn't rise.
  expect(await readFile(file, 'utf8')).toBe(before)
})

test('the ten topics of a request are kept once, and go into the calendar once', async () => {
  const { run } = await setUp()
  await run('pending', { request })
  // A batch under another id leaves the pending request alone.
  expect((await run('save_batch', { id: 'other', topics: ten('other') })).pending).toEqual(request)
  const batch = { id: 'ask', topics: ten('ask') }
  expect((await run('save_batch', batch)).pending).toBeNull()
  // Two batches are other and ask; the repeated save added none.
  expect((await run('save_batch', batch)).batches).toHaveLength(2)

  // Puts one of the ten into the calendar beforehand, under a title of its own, which adopting
  // must not overwrite.
  await run('save_topic', { topic: topic('ask:1', { title: '早就在' }) })
  const chosen = [topic('ask:0', { date: '2027-01-01' }), topic('ask:1'), topic('ask:2')]
  const { topics, batches } = await run('adopt', { batchId: 'ask', topics: chosen })
  expect(topics.map(({ title, date }) => `${title} ${date}`)).toEqual([
    `早就在 ${day}`,
    '选题ask:0 2027-01-01',
    `选题ask:2 ${day}`,
  ])
  // ask:1 is missing because it was in the calendar already. The batch comes second, after other.
  expect(batches[1]?.adopted).toEqual(['ask:0', 'ask:2'])
})

test('the calendar takes 5000 topics and no more', async () => {
  const { run } = await setUp({ topics: 4999 })
  await run('save_batch', { id: 'b', topics: ten('b') })
  const adopt = (topics: object[]) => run('adopt', { batchId: 'b', topics })
  // 4999 + 2 is over the limit, and neither of the two is taken.
  await expect(adopt([topic('b:0'), topic('b:1')])).rejects.toThrow('日历选题数量已达上限')
  await adopt([topic('b:0')])
  // The topic is in the calendar already, so nothing is added and the full calendar doesn't
  // matter.
  await adopt([topic('b:0')])
  await expect(run('save_topic', { topic: topic('a') })).rejects.toThrow('日历选题数量已达上限')
})

test('one project for each way of making something; what it has finished follows it', async () => {
  const { run } = await setUp()
  await run('save_topic', { topic: topic('a') })
  await run('reserve_creation', link)
  // Loses to p1 without an error, and p2 gets no link for this variant.
  await run('reserve_creation', { ...link, projectId: 'p2' })
  await run('reserve_creation', { ...link, projectId: 'p2', variant: 'rewrite', version: 3 })
  // The variant is ignored for a target other than copy, hence 'default' below.
  await run('reserve_creation', { ...link, projectId: 'p3', target: 'digital', variant: 'rewrite' })
  const { creationLinks } = await run('link_creation', link)
  expect(creationLinks.map(({ variant, projectId, phase, version }) => [variant, projectId, phase, version])).toEqual([
    ['original', 'p1', 'ready', 0],
    ['rewrite', 'p2', 'prepared', 3],
    ['default', 'p3', 'prepared', 0],
  ])

  const record = async (...ids: string[]) =>
    (await run('record_outputs', { ...link, outputs: ids.map(output) })).topics[0]
  const publish = async (published: boolean) =>
    (await run('mark_published', { topicId: 'a', outputId: 'one', published })).topics[0]
  await record('one')
  expect(await publish(true)).toMatchObject({ status: 'published', outputs: [{ publicationSource: 'user-recorded' }] })
  // The new list replaces the old one, but `one` keeps its published mark although the input
  // doesn't mention it.
  expect(await record('two', 'one')).toMatchObject({
    status: 'published',
    outputs: [{ id: 'two' }, { published: true }],
  })
  expect(await publish(false)).toMatchObject({ status: 'generated' })
  // An empty list takes the project's outputs away, and the status falls back with them.
  expect(await record()).toMatchObject({ status: 'idea', outputs: [] })

  // The first of two windows that find the project deleted links the next one.
  await run('reserve_creation', { ...link, projectId: 'p4', replaces: 'p1' })
  // p4 is the current project by now, so replacing p1 no longer applies and p5 is not linked.
  await run('reserve_creation', { ...link, projectId: 'p5', replaces: 'p1' })
  const next = await run('link_creation', { ...link, projectId: 'p4' })
  expect(next.creationLinks.map(({ projectId, phase }) => `${projectId} ${phase}`)).toEqual([
    ...['p1 ready', 'p2 prepared', 'p3 prepared', 'p4 ready'],
  ])
  // The link of the replaced project remains, so its results can still be recorded.
  expect(await record('one')).toMatchObject({ outputs: [{ projectId: 'p1' }] })
})

test('what lies in the file is what was answered', async () => {
  const { run, file } = await setUp()
  // Goes to the file itself, since the store may answer a read from its cache.
  const stored = async () => JSON.parse(await readFile(file, 'utf8'))
  await run('save_topic', { topic: topic('a') })
  expect(await stored()).toEqual(await run('read'))
  // Multi-byte characters and a line break go through the store's own way of joining the JSON from
  // pieces.
  await run('save_topic', { topic: topic('b', { copy: '“原文”\n第二行' }) })
  await run('save_batch', { id: 'kept', topics: ten('kept') })
  await run('reserve_creation', link)
  await run('pending', { request })
  await run('save_diagnosis', { id: 'd', platform: 'douyin', account: { id: 'shop' }, works: [{}], insights: [] })
  // Changes one row, while the JSON of the others can come from the cache.
  const moved = await run('schedule', { items: [{ id: 'a', date: '2027-01-01' }] })
  expect(await stored()).toEqual(moved)
})

test('a diagnosis is replaced by its id, an account by its platform and id', async () => {
  const { run } = await setUp()
  const diagnosis = { id: 'd', platform: 'douyin', account: { id: 'shop' }, works: [], insights: [] }
  await run('save_diagnosis', diagnosis)
  await run('save_diagnosis', { ...diagnosis, id: 'e', platform: 'xiaohongshu' })
  // Has the id of the first diagnosis, so that one is replaced. `expectedRevision` must not turn
  // up in what is stored.
  const state = await run('save_diagnosis', { ...diagnosis, insights: [1], capturedAt: 5, expectedRevision: 2 })
  expect(state.diagnoses[0]).toEqual({ ...diagnosis, insights: [1], capturedAt: 5 })
  // The precision of -2 allows a difference of less than 50 seconds.
  expect(state.diagnoses[1]?.capturedAt).toBeCloseTo(Date.now() / 1000, -2)
  // The douyin account was saved again last, so it moved behind the other.
  expect(state.accounts.map(({ platform }) => platform)).toEqual(['xiaohongshu', 'douyin'])
})

test('of writes from two sides none is lost', async () => {
  const { run, another, folder, file } = await setUp()
  // Started without waiting for one another, so that the two stores compete for the lock.
  const writes = Array.from({ length: 20 }, (_, n) => (n % 2 ? run : another)('save_topic', { topic: topic(`t${n}`) }))
  await Promise.all(writes)
  expect(await run('read')).toMatchObject({ revision: 20, topics: { length: 20 } })
  // Neither a lock nor a temporary file is left over.
  expect(await readdir(folder)).toEqual(['state-v1.json', 'state-v1.json.bak'])

  // Written by another process, with the same length.
  await writeFile(file, (await readFile(file, 'utf8')).replace('选题t1', '选题X1'))
  // The text replaced may belong to t1 or to one of t10 to t19, whichever got the lock first, so
  // just the X is looked for.
  expect((await run('save_topic', { topic: topic('last') })).topics).toContainEqual(
    expect.objectContaining({ title: expect.stringContaining('X') }),
  )
})

test('a lock goes with its process or with the computer’s power; one that may still be held stays', async () => {
  const { run, folder, lock } = await setUp()
  await mkdir(folder)
  // Leaves a lock file that seems to have been written `ageMs` ago.
  const leave = async (text: string, ageMs: number) => {
    const time = new Date(Date.now() - ageMs)
    await writeFile(lock, text)
    await utimes(lock, time, time)
  }
  // Past the two seconds during which a new lock is spared, so now the process id decides.
  const sinceStart = 3000
  // A minute before the computer started, so whoever wrote the lock can't be running any more.
  const beforeStart = (uptime() + 60) * 1000
  const own = JSON.stringify({ pid: process.pid })
  // No system assigns this process id.
  await leave(JSON.stringify({ pid: 2 ** 31 - 2, nonce: 'gone' }), sinceStart)
  await run('save_topic', { topic: topic('a') })
  // A power cut leaves an empty file, or the id of a process that is another one by now.
  for (const text of ['', own]) {
    await leave(text, beforeStart)
    await run('save_topic', { topic: topic(`after${text.length}`) })
  }

  // Only the timers are simulated. File access and the clock stay real, so the age of the lock is
  // judged as usual.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  // The first names a process that is running, this one; the second names none, which is no proof
  // that its holder has ended.
  for (const held of [own, '']) {
    await leave(held, sinceStart)
    const refused = vi.fn()
    run('save_topic', { topic: topic('b') }).catch(refused)
    // Each round lets one pause of 20 ms pass, then gives the real file operations a turn before
    // the next.
    while (!refused.mock.calls.length) {
      await vi.advanceTimersByTimeAsync(20)
      await new Promise(setImmediate)
    }
    expect(refused.mock.calls[0]).toMatchObject([{ message: '陪跑数据正在保存，请稍后重试' }])
    // A writer that gives up must not remove a lock it didn't create.
    expect(await readFile(lock, 'utf8')).toBe(held)
  }
})

test('the key of a request that is being paid for outlives a damaged file', async () => {
  const { run, another, file } = await setUp()
  await run('save_topic', { topic: topic('a') })
  await run('pending', { request })
  // Cuts the file short. The request was saved last, so it can only come back if the copy beside
  // the file has it as well.
  await writeFile(file, '{"schema":1,')
  expect(await another('read')).toMatchObject({ pending: request, topics: [{ id: 'a' }] })
})

// The contents are JSON cut short, a state without most of its lists, and a later schema. The last
// lacks lists too, but gets its own sentence because the schema is checked first.
test.each([
  ['{"schema":1,', '陪跑数据读取失败，请保留原文件后重试'],
  ['{"schema":1,"revision":1,"topics":[]}', '陪跑数据版本无效'],
  ['{"schema":2,"revision":1,"topics":[]}', '内容日历由更高版本的程序保存，请更新程序后再使用'],
])('a file that can’t be read is never written over: %s', async (content, sentence) => {
  const { run, folder, file } = await setUp()
  await mkdir(folder)
  await writeFile(file, content)
  await expect(run('read')).rejects.toThrow(sentence)
  await expect(run('save_topic', { topic: topic('a') })).rejects.toThrow(sentence)
  // Neither attempt changed the file, and the folder holds no copy and no lock.
  expect([await readFile(file, 'utf8'), await readdir(folder)]).toEqual([content, ['state-v1.json']])
})
