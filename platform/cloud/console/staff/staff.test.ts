/*
 * Drives the console's routes for staff, tasks, knowledge, references, previews and the inbox, and
 * checks the outcome through the same routes. Before each test `beforeEach` signs in and calls
 * `/bootstrap`; the tests then look up records by name and depend on those being there. `pass`
 * moves the time on, and `order` stages what comes from outside, such as a customer's message or a
 * lost reply. Many calls send the version that was read before, so the order of reads and writes
 * within a test matters.
 */
import { beforeEach, expect, test } from 'vitest'
import type { ConsoleRecord } from '#common/console/records.ts'
import { sha256 } from '../../core/secrets.ts'
import { cloudForEachTest } from '../../fixture.ts'

const local = cloudForEachTest()
const { order, pass } = local
let token: string
/**
 * Counts on through all tests, so that each `post` has a key of its own and isn't taken for a
 * repetition of an earlier one.
 */
let keys = 0
beforeEach(async () => {
  token = local.signIn()
  await send('POST', '/bootstrap')
})

/**
 * `token` is read at each call, so signing in again within a test applies to the calls after it.
 */
const send = (method: string, path: string, body?: unknown, key?: string) =>
  local.ask(method, `/v1/private-customer${path}`, { token, body, key })
const post = async (path: string, body: unknown) => (await send('POST', path, body, `key-${++keys}-staff`)).value
const read = async (path: string) => (await send('GET', path)).value
/**
 * Looks through the first 100 records of the kind; a name that isn't there gives undefined.
 */
const named = async (kind: string, name: string): Promise<ConsoleRecord> =>
  (await read(`/records/${kind}?limit=100`)).items.find((row: ConsoleRecord) => row.name === name)
/**
 * Sends the whole data with the changes laid over it, and the version of the record passed in,
 * which should therefore be the one read last.
 */
const save = ({ kind, id, name, version, data }: ConsoleRecord, changes: object) =>
  send('PUT', `/records/${kind}/${id}`, { name, data: { ...data, ...changes }, expected_version: version })

test('a link has two sides and one truth', async () => {
  const staff = await named('staff', '小满课堂')
  const task = await named('smart_task', '怎么到店')
  const link = (action: string, version: number) =>
    send('PUT', `/staff/${staff.id}/public-tasks`, {
      action,
      staff_version: version,
      task_versions: { [task.id]: task.version },
    })
  // A wrong version of the staff member is refused and leaves the task alone: the next call
  // succeeds with the same task version.
  expect(await link('add', staff.version + 1)).toMatchObject({ status: 409 })
  const { value: linked } = await link('add', staff.version)
  // The link is stored in the task, yet the version of the staff member rises too.
  expect(linked).toMatchObject({ version: staff.version + 1, data: { task_ids: [task.id] } })
  expect((await read(`/smart-tasks?limit=100&staff_id=${staff.id}`)).items).toMatchObject([{ id: task.id }])
  // A save from an editor that was opened before the task existed must not unlink it.
  expect((await save(linked, { task_ids: [], opening: '好' })).value.data.task_ids).toEqual([task.id])
  const copy = await post('/records/staff', { name: '副本', data: linked.data })
  // `task_ids` isn't stored with the copy. It is back because creating the copy linked the public
  // task to it.
  expect(copy.data.task_ids).toEqual([task.id])

  const space = await named('knowledge_space', '价格与常见问题')
  const binding = await read(`/knowledge-spaces/${space.id}/staff`)
  const bind = { staff_ids: [copy.id], expected_revision: binding.revision }
  expect(await send('PUT', `/knowledge-spaces/${space.id}/staff`, bind)).toMatchObject({ status: 200 })
  // The same request fails the second time, since the first changed who is bound and with it the
  // revision.
  expect(await send('PUT', `/knowledge-spaces/${space.id}/staff`, bind)).toMatchObject({ status: 409 })
  // The request held the full list, so 小麦, who isn't in it, ends up without the space.
  expect((await named('staff', '小麦')).data.knowledge_ids).toEqual([])
  expect((await named('staff', '副本')).data.knowledge_ids).toEqual([space.id])

  await send('DELETE', `/records/knowledge_space/${space.id}?version=${space.version}`)
  // Read again, because deleting the space saved this staff member and the deletion below needs
  // the current version.
  const { version, data } = await named('staff', '副本')
  expect(data.knowledge_ids).toEqual([])
  await send('DELETE', `/records/staff/${copy.id}?version=${version}`)
  // The public task is still there and has only lost the id of the deleted copy.
  expect((await named('smart_task', '怎么到店')).data.staff_ids).not.toContain(copy.id)
})

test('a document comes back as it was, and goes with its space', async () => {
  const { id } = await post('/records/knowledge_space', { name: '新品', data: {} })
  // A byte order mark, a zero and a byte that is invalid in UTF-8: decoding them as text anywhere
  // on the way would change them.
  const bytes = Buffer.from([0xef, 0xbb, 0xbf, 0, 255, 10])
  const document = { filename: '新品.PDF', content_base64: bytes.toString('base64') }
  const { id: documentId } = await post(`/knowledge-spaces/${id}/documents`, document)
  expect((await read(`/records/knowledge_document?limit=10&offset=0&space_id=${id}`)).total).toBe(1)
  const download = `/knowledge-documents/${documentId}/download`
  expect(await read(download)).toEqual({ ...document, sha256: sha256(bytes) })
  await send('DELETE', `/records/knowledge_space/${id}?version=1`)
  // Only the space was deleted, so a 404 here shows that its document went with it.
  expect(await send('GET', download)).toMatchObject({ status: 404 })
})

test('notes are learnt once their switch is on, and what somebody has rewritten is no longer a machine’s', async () => {
  const { version, items } = await read('/reference-learning')
  const total = async () => (await read('/records/reference?limit=20&offset=0')).total
  const before = await total()
  // Switches on all accounts at once. The first save raises the version by one, which is why the
  // second expects `version + 1`.
  const switched = items.map(({ id }: ConsoleRecord) => ({ channel_id: id, enabled: true }))
  // A second save must not drop the pending references.
  for (const expected_version of [version, version + 1])
    expect(await send('PUT', '/reference-learning', { items: switched, expected_version })).toMatchObject({
      status: 200,
    })
  // Saving adds no reference by itself. The notes are due after four seconds, so passing five is
  // enough.
  expect(await total()).toBe(before)
  pass(5000)
  const [learnt] = (await read('/records/reference?limit=20&offset=0')).items
  expect([await total(), learnt.data]).toMatchObject([before + 1, { is_summarized: true, cards: [{ active: true }] }])
  // Leaves out the derived cards and the mark. With a changed description the data is stored as
  // sent, so a mark left in here would stay.
  const { cards: _, is_summarized: __, ...data } = learnt.data
  const rewritten = { ...learnt, data: { ...data, description: '我写的' } }
  expect((await save(rewritten, {})).value.data.is_summarized).toBeUndefined()
})

test('a preview answers by what was saved last, keeps each answer once, and ends after a day', async () => {
  const staff = await named('staff', '小麦')
  // A preview is created first and then started, with the version that creating it returned.
  const start = async () => {
    const { id, version } = (await send('POST', '/previews', { staff_id: staff.id })).value
    return (await send('PUT', `/previews/${id}`, { action: 'start', expected_version: version })).value
  }
  const first = await start()
  const say = (text: string, key: string) => send('POST', `/previews/${first.id}/messages`, { text }, key)
  // The reply is lost after the request was handled: the caller sees an error, yet the preview
  // lists the request as succeeded.
  order({ do: 'lose', when: 'after', path: '/v1/private-customer/previews/<id>/messages' })
  await expect(say('十寸蛋糕多少钱', 'preview-01')).rejects.toThrow()
  expect((await read(`/previews/${first.id}`)).data.requests).toEqual({ 'preview-01': { status: 'succeeded' } })
  // Repeats the question under the same key. The list below must have exactly five messages, so a
  // second answer to it would show.
  await say('十寸蛋糕多少钱', 'preview-01')
  const { preview } = (await say('13712345678', 'preview-02')).value
  expect(preview.data).toMatchObject({
    fields: { phone: '13712345678' },
    messages: [{ label: '开场白' }, {}, { content: expect.stringContaining('358元') }, {}, {}],
  })

  // The preview started next must open with the new text, without anything else being told of the
  // change.
  await save(staff, { opening: '今天有新品', after_lead: 'stop' })
  const { id, version, data } = await start()
  expect(data.messages).toMatchObject([{ content: '今天有新品' }])
  const event = { event_type: 'event_douyin_im_enter', content: '', expected_version: version }
  await post(`/previews/${id}/events`, event)
  await post(`/previews/${id}/messages`, { text: '13712345678' })
  const { preview: ended } = await post(`/previews/${id}/messages`, { text: '十寸蛋糕多少钱' })
  // The opening was checked above, hence `slice(1)`. With `stop` the number ends the talk, so the
  // price question after it is kept but followed only by the note that the AI has stopped.
  expect(ended.data.messages.slice(1)).toMatchObject([
    ...[{ message_type: 'event', content: '抖音-顾客进入私信窗口' }, { label: '开场白' }, {}, { label: '获线' }],
    ...[{ message_type: 'event' }, { role: 'user' }, { message_type: 'event', content: 'AI 停止接待' }],
  ])
  // A day has 86,400,000 ms, so this is one second more. Signing in anew keeps the age of the
  // session out of the result.
  pass(86_401_000)
  token = local.signIn()
  expect(await send('GET', `/previews/${first.id}`)).toMatchObject({ status: 410 })
})

test('in the inbox a task answers, a pause keyword calls for people, and who is off receives nobody', async () => {
  // Sends a message as a customer, gives the answer two seconds and returns the conversation found
  // by the customer's name.
  const customer = async (name: string, text: string) => {
    order({ do: 'customer', name, text, account: 'wecom' })
    pass(2000)
    const { items } = await read(`/conversations?filter=all&limit=1&offset=0&q=${encodeURIComponent(name)}`)
    return items[0]
  }
  expect((await customer('甲', '怎么走')).data).toMatchObject({
    mode: 'ai',
    last_message: expect.stringMatching(/导航搜/),
  })
  expect((await customer('甲', '我想订茶歇')).data.last_message).toMatch(/方便/)
  await customer('甲', '先看看')
  const asked = await customer('甲', '四十份')
  // The text names no field: 四十份 is stored as `quantity` because the question before it was about
  // that. The exact comparison also shows that no other field was filled.
  expect((await read(`/conversations/${asked.id}`)).customer.data.fields).toEqual({ quantity: '四十份' })
  // The last message is still the customer's own, so the pause came without an answer.
  expect((await customer('甲', '我要转人工')).data).toMatchObject({ mode: 'waiting', last_message: '我要转人工' })

  // 乙 has a conversation from before the staff member is switched off, while 丙 writes for the
  // first time after it. Both have to wait for people.
  await customer('乙', '在吗')
  await save(await named('staff', '阿桂'), { enabled: false })
  for (const name of ['乙', '丙'])
    expect((await customer(name, '怎么走')).data).toMatchObject({ mode: 'waiting', last_message: '怎么走' })
})
