/*
 * Drives the console through its HTTP routes, as a client would, against a local cloud from the
 * fixture. `order` makes something happen from outside, such as a customer writing or an answer
 * getting lost, and `pass` moves the time on, so queued work completes without waiting. `token`
 * and `workspace` are shared by the helpers and set back before each test. A test calls /bootstrap
 * before it reads the shop.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import type { Conversation, ConversationMessage } from '#common/console/conversations.ts'
import { cloudForEachTest, sampleBytes } from '../fixture.ts'

const local = cloudForEachTest()
const { order, pass } = local

const DAY = 86_400
/**
 * Start of the day that holds 1,800,000,000, at eight hours ahead of UTC. The sum gives
 * 1,799,942,400, which is 16 hours earlier. Shifting before and after the rounding puts midnight
 * at local time.
 */
const today = Math.floor((1_800_000_000 + 28_800) / DAY) * DAY - 28_800

let token: string
let workspace: string
beforeEach(() => {
  token = local.signIn()
  // An empty workspace makes `ask` leave the header out.
  workspace = ''
})

type Sent = { key?: string; body?: unknown }
const ask = (method: string, path: string, sent: Sent = {}) =>
  local.ask(method, `/v1/private-customer${path}`, {
    token,
    ...sent,
    headers: workspace ? { 'X-Private-Customer-Workspace': workspace } : {},
  })
const read = async (path: string) => {
  const { status, value } = await ask('GET', path)
  // The path is compared along with the status, so a failure in a loop over paths shows which one
  // it was.
  expect([path, status]).toEqual([path, 200])
  return value
}
const put = (path: string, body: unknown) => ask('PUT', path, { body })
/**
 * The key identifies the request: sending again with the same key repeats it, a new key asks for
 * something new.
 */
const post = (path: string, key: string, body: unknown) => ask('POST', path, { key, body })

const named = async (name: string): Promise<Conversation> => {
  const { items } = await read(`/conversations?filter=all&limit=100&offset=0&q=${encodeURIComponent(name)}`)
  // Takes the first match, and gives undefined if there is none. Tests rely on a customer's newest
  // conversation coming first.
  return items[0]
}
const saidIn = async ({ id }: Conversation): Promise<ConversationMessage[]> =>
  (await read(`/conversations/${id}/messages?limit=100`)).items
const report = async (start = today) => {
  // Ranges include their last second, hence the - 1. The day before is sent along for comparison.
  const range = { current_start_time: start, current_end_time: start + DAY - 1 }
  const before = { previous_start_time: start - DAY, previous_end_time: start - 1, sub_sources: [] }
  return (await ask('POST', '/reports', { body: { ...range, ...before } })).value
}

/**
 * Paths that must answer 200 both in the busy shop and in the empty one.
 */
const reads = [
  ...['/members', '/dashboard', '/conversations?filter=my_waiting&limit=100&offset=0', '/customer-resources'],
  ...['/customer-columns', '/customer-exports?offset=0&limit=100', '/materials/quick_reply?scope=personal&offset=0'],
  ...['/smart-cards/resources', '/smart-cards?q=&channel_id=&offset=0&limit=100', '/channel-cards/resources'],
  ...['/settings/conversation_rules', '/settings/clue_identify', '/reports/resources', '/usage/exports'],
  ...['/conversation-resources/staff', `/usage?start=${today}&end=${today + DAY - 1}`, '/records/smart_task?limit=1'],
  ...['/smart-tasks?limit=100&offset=0', '/staff-field-catalog', '/reference-learning', '/records/reference?limit=20'],
]

test('a first visit finds a busy shop and an empty one, and nobody finds the shop of another', async () => {
  const { value: first } = await ask('POST', '/bootstrap')
  const { counts, total } = await read('/conversations?filter=all&limit=100&offset=0')
  expect(total).toBe(counts.all)
  // Every filter has to show something in the sample shop, not just the total.
  expect(Object.values(counts).every(count => Number(count) > 0)).toBe(true)
  for (const path of reads) await read(path)

  const { items } = await read('/workspaces')
  // The second workspace is the empty one; from here on the header selects it.
  workspace = items[1].id
  expect((await ask('POST', '/bootstrap')).value.workspace.id).toBe(workspace)
  expect((await read('/conversations?filter=all&limit=100&offset=0')).total).toBe(0)
  for (const path of reads) await read(path)

  token = local.signIn('13900000000')
  // The other account still sends the first one's workspace and is turned away. Without the header
  // it gets a shop of its own.
  expect(await ask('POST', '/bootstrap')).toMatchObject({ status: 403 })
  workspace = ''
  expect((await ask('POST', '/bootstrap')).value.workspace.id).not.toBe(first.workspace.id)
})

describe('a conversation', () => {
  test('goes from the staff to a person, and counts once in every figure', async () => {
    await ask('POST', '/bootstrap')
    // Figures are compared with this baseline, since the sample shop has conversations of its own.
    const before = await report()
    order({ do: 'customer', name: '赶路的人', text: '请问海盐卷多少钱一个', account: 'douyin' })
    // The cursor is taken before time passes, so whatever the customer's message sets off must
    // come after it.
    const { cursor } = await read('/events')
    pass(2000)
    expect((await read(`/events?after=${cursor}`)).items).not.toEqual([])
    const talk = await named('赶路的人')
    expect(talk.data).toMatchObject({ mode: 'ai', last_message: expect.stringContaining('海盐卷9元') })

    const send = (expected_version: number, key = 'message-0001') =>
      post(`/conversations/${talk.id}/messages`, key, { text: '给您留两个？', expected_version })
    // The version is right, but the conversation is still with the AI: a person has to take it
    // over before writing.
    expect(await send(talk.version)).toMatchObject({ status: 409 })
    const control = { action: 'takeover', expected_version: talk.version }
    const { value: mine } = await put(`/conversations/${talk.id}/control`, control)
    // The first takeover has raised the version, so the same request is now out of date.
    expect(await put(`/conversations/${talk.id}/control`, control)).toMatchObject({ status: 409 })
    // A customer's message that arrives meanwhile causes no conflict.
    order({ do: 'customer', name: '赶路的人', text: '要两个，电话13712345678', account: 'douyin' })
    // The message is handled but its answer is lost. The client can't tell, so it sends again with
    // the same key.
    order({ do: 'lose', when: 'after', path: '/v1/private-customer/conversations/<id>/messages' })
    await expect(send(mine.version)).rejects.toThrow()
    expect(await send(mine.version)).toMatchObject({ status: 200 })
    const sent = (await saidIn(talk)).filter(({ role }) => role === 'agent')
    // toMatchObject also compares the length of arrays, so this proves that the repeated request
    // added no second message.
    expect(sent).toMatchObject([{ status: 'queued', data: { actor_name: '小满' } }])
    pass(2000)
    expect((await saidIn(talk)).at(-1)).toMatchObject({ id: sent[0]?.id, status: 'sent' })

    const after = await report()
    // One new customer who was served by the AI and a person, and who left a phone number, must
    // add exactly 1 to each of these figures.
    const { total_count, resource_count } = before.current.conv_data
    expect(after.current.conv_data).toMatchObject({
      total_count: { total: total_count.total + 1, collaboration: total_count.collaboration + 1 },
      resource_count: { total: resource_count.total + 1 },
    })
    expect(after.current.customer_data.new_lead_count).toBe(before.current.customer_data.new_lead_count + 1)
    // Reading the report must not change it.
    expect(await report()).toEqual(after)

    order({ do: 'colleague', conversation: '赶路的人', action: 'end' })
    // Takes a new key, because the old one belongs to a message that has already been sent.
    expect(await send(mine.version, 'message-0002')).toMatchObject({ status: 409, value: { detail: '对话已结束' } })
    order({ do: 'customer', name: '赶路的人', text: '再问一下', account: 'douyin' })
    // Writing after the end opens a new conversation instead of reviving the old one.
    expect((await named('赶路的人')).id).not.toBe(talk.id)
    const { customer } = await read(`/conversations/${talk.id}`)
    // The history starts with the newest conversation and names the one before it, which is how a
    // client pages back.
    const newest = await read(`/customers/${customer.id}/history?limit=100`)
    expect(newest).toMatchObject({ items: [{ content: '再问一下' }], previous_conversation_id: talk.id })
  })

  test('reminds whoever has taken it, by the thresholds of the shop', async () => {
    await ask('POST', '/bootstrap')
    const data = { first_response_seconds: 600, subsequent_response_seconds: 30 }
    // Version 0 stands for settings that haven't been saved yet.
    await put('/settings/conversation_rules', { expected_version: 0, data })
    const remindersOf = async (...names: string[]) =>
      Promise.all(names.map(async name => (await named(name)).response_reminder))
    // The three customers cover the cases: waiting for a first reply within 600 seconds, waiting
    // for a further one beyond 30, and no reminder at all.
    expect(await remindersOf('米粒妈妈', '阿泽爱露营', '周予安')).toMatchObject([
      { phase: 'first', threshold_seconds: 600, overdue: false },
      { phase: 'subsequent', threshold_seconds: 30, overdue: true },
      null,
    ])
  })

  test('long ones come in pages without gap or repeat', async () => {
    await ask('POST', '/bootstrap')
    const { id } = await named('团长老徐')
    const seen: string[] = []
    // Without a position the newest page comes first.
    let before = ''
    for (let more = true; more; ) {
      const page = await read(`/conversations/${id}/messages?limit=100${before}`)
      // Pages run backwards in time, so an older one goes in front.
      seen.unshift(...page.items.map((message: ConversationMessage) => message.id))
      before = `&before_sequence=${page.before_sequence}`
      more = page.has_more
    }
    // A gap would lower the first number, a repeat the second. With a limit of 100, the 250
    // messages need at least three pages.
    expect([seen.length, new Set(seen).size]).toEqual([250, 250])
  })

  test('pictures and files arrive as they were sent, once', async () => {
    await ask('POST', '/bootstrap')
    const { id, version: expected_version } = await named('林知夏')
    const bytes = sampleBytes('shop.jpg')
    const picture = { filename: '店里.jpg', content_base64: bytes.toString('base64') }
    const uploads = `/conversations/${id}/image-uploads`
    // Nothing is stored under this key yet, and the 404 tells a client that it may send the
    // upload.
    expect(await ask('GET', `${uploads}/upload-0001`)).toMatchObject({ status: 404 })
    order({ do: 'lose', when: 'after', path: '/v1/private-customer/conversations/<id>/image-uploads' })
    await expect(post(uploads, 'upload-0001', picture)).rejects.toThrow()
    // The upload was stored although its answer got lost, and the key leads to its id without
    // sending the picture again.
    const { id: asset_id } = await read(`${uploads}/upload-0001`)
    // The log of requests must not hold the content of uploads; the first 100 characters are
    // enough to notice it.
    expect(JSON.stringify(local.cloud.requests)).not.toContain(picture.content_base64.slice(0, 100))
    await post(`/conversations/${id}/image-messages`, 'picture-0001', { asset_id, expected_version })
    const { content_base64, data } = await read(`/conversations/${id}/images/${asset_id}`)
    expect([content_base64, data.mime]).toEqual([picture.content_base64, 'image/jpeg'])

    // The name still ends in .jpg, so the refusal has to come from looking at the bytes.
    const fake = { ...picture, content_base64: Buffer.from('<svg onload="alert(1)">').toString('base64') }
    expect(await post(uploads, 'upload-0002', fake)).toMatchObject({ status: 422 })
    // An asset can't be fetched from another workspace, even by the same account.
    workspace = (await read('/workspaces')).items[1].id
    expect(await ask('GET', `/material-assets/${asset_id}`)).toMatchObject({ status: 404 })
  })

  test('a quick reply sends all its messages once, and an older version of it none', async () => {
    await ask('POST', '/bootstrap')
    const talk = await named('林知夏')
    // The rich text has to arrive as plain text: tags removed and `&lt;` turned back into `<`.
    const messages = [
      { type: 'rich_text', text: '<p>三分甜 &lt;3</p>' },
      { type: 'text', text: '周六见' },
    ]
    const { value: reply } = await post('/records/quick_reply', 'reply-0001', { name: '甜度', data: { messages } })
    const send = (key: string, reply_version: number) =>
      post(`/conversations/${talk.id}/quick-reply`, key, {
        reply_id: reply.id,
        reply_version,
        expected_version: talk.version,
      })
    // The reply is at version 1, so asking for version 2 must send nothing.
    expect(await send('quick-0001', 2)).toMatchObject({ status: 409 })
    await send('quick-0002', 1)
    // Same key again: the messages must not be sent twice.
    await send('quick-0002', 1)
    // The first of the three was there before. Had the refused or the repeated request sent
    // anything, it would no longer be third from the end.
    expect((await saidIn(talk)).slice(-3).map(({ content }) => content)).toEqual([
      '好呀，周六下午三点来取？',
      '三分甜 <3',
      '周六见',
    ])
  })
})

test('a record changes only on its newest version, and takes along what depends on it', async () => {
  await ask('POST', '/bootstrap')
  const { items } = await read('/records/tag?limit=100&offset=0')
  const tag = items.find(({ name }: Conversation) => name === '生日蛋糕')
  expect(tag.data.usage_count).toBeGreaterThan(10)
  // The rename brings the tag to version 2, so the change prepared on version 1 is refused, and
  // the one on version 2 makes it 3.
  order({ do: 'colleague', kind: 'tag', record: '生日蛋糕', rename: '蛋糕' })
  const change = { name: '庆生', data: tag.data, expected_version: tag.version }
  expect(await put(`/records/tag/${tag.id}`, change)).toMatchObject({ status: 409 })
  expect(await put(`/records/tag/${tag.id}`, { ...change, expected_version: 2 })).toMatchObject({
    value: { version: 3 },
  })

  const search = async (conditions: unknown[]) =>
    (await ask('POST', '/customers/search', { body: { q: '', conditions, offset: 0, limit: 24 } })).value
  const tagged = { field: 'customer_tag', op: 'contain', value: [tag.id] }
  // The count shown at the tag must agree with the search. `total` isn't cut by the limit of 24.
  expect((await search([tagged])).total).toBe(tag.data.usage_count)
  const leads = await search([tagged, { field: 'is_resource', op: 'eq', value: true }])
  const others = await search([tagged, { field: 'phone', op: 'not_exist', value: '' }])
  // Tagged leads and tagged customers without a phone number must add up to all who have the tag,
  // with no one in both or in neither.
  expect(leads.total + others.total).toBe(tag.data.usage_count)

  expect(await ask('DELETE', `/records/tag/${tag.id}?version=2`)).toMatchObject({ status: 409 })
  expect(await ask('DELETE', `/records/tag/${tag.id}?version=3`)).toMatchObject({ status: 204 })
  // Deleting the tag also takes it off the customers.
  expect((await search([tagged])).total).toBe(0)
  const group = (await read('/materials/quick_group?scope=enterprise&offset=0&limit=100')).items[0]
  // This refusal is a 422, unlike the 409 for an outdated version.
  expect(await ask('DELETE', `/records/quick_group/${group.id}?version=1`)).toMatchObject({ status: 422 })
})

test('a new smart card can be chosen in an automation at once', async () => {
  await ask('POST', '/bootstrap')
  const data = { platform: 'douyin', channel_id: 'c', message_type: 'lead_card', card_ids: ['a'] }
  // The status is read from the answer itself, with no time passing in between.
  expect((await post('/records/smart_card', 'card-00001', { name: '周末留资卡', data })).value.status).toBe('active')
})

test('an export holds what was asked for, and no formula', async () => {
  await ask('POST', '/bootstrap')
  // A spreadsheet would run this name as a formula, and its quotes and comma test the CSV escaping
  // as well.
  order({ do: 'customer', name: '=HYPERLINK("http://a","b")', text: '我的电话13712345678，在吗' })
  const body = { filters: { q: '=HYPER', conditions: [] }, columns: ['name', 'is_resource', 'phone', 'dialog_source'] }
  const { value: task } = await post('/customer-exports', 'export-0001', body)
  // The file can't be fetched until the export has been completed.
  expect(await ask('GET', `/customer-exports/${task.id}/download`)).toMatchObject({ status: 404 })
  pass(5000)
  expect((await read('/customer-exports?offset=0&limit=100')).items).toMatchObject([
    { id: task.id, status: 'succeeded' },
  ])
  expect(await read(`/customer-exports/${task.id}/download`)).toEqual({
    filename: `顾客-${task.id.slice(0, 8)}.csv`,
    content: `\uFEFF姓名,客资,电话,渠道来源\r\n"'=HYPERLINK(""http://a"",""b"")",是,13712345678,抖音 · 小满面包房\r\n`,
  })
})

test('a shared history is read without an account, and runs nothing that a customer wrote', async () => {
  await ask('POST', '/bootstrap')
  order({ do: 'customer', name: '小可', text: '<script>alert(1)</script>', picture: true })
  const { customer } = await read(`/conversations/${(await named('小可')).id}`)
  const { value: share } = await post(`/customers/${customer.id}/shares`, 'share-0001', {})
  // A client that lost the answer can get the same share back by its key.
  expect(await read(`/customers/${customer.id}/shares/requests/share-0001`)).toEqual(share)
  // Fetched directly, without the token that `ask` would send.
  const page = await fetch(share.url)
  const text = await page.text()
  expect(page.headers.get('content-security-policy')).toContain("default-src 'none'")
  expect(text).toContain('&lt;script&gt;alert(1)&lt;/script&gt;')
  // The picture is embedded in the page, so it needs no further request that would call for an
  // account.
  expect(text).toMatch(/<img alt="照片.jpg" src="data:image\/jpeg;base64,/)
  await ask('DELETE', `/customers/${customer.id}/shares/${share.id}`)
  // Once the share is deleted, its link stops working at once.
  expect((await fetch(share.url)).status).toBe(404)
})

test('business goes on while the program is off, and orders change who sees the console', async () => {
  await ask('POST', '/bootstrap')
  const { cumulative } = await read('/dashboard')
  order({ do: 'colleague', conversation: '周予安', action: 'end' })
  // `pass` takes milliseconds and DAY is in seconds. The restart that follows has to find five
  // days to catch up on.
  pass(5 * DAY * 1000)
  await local.restart()
  token = local.signIn()
  const later = await read('/dashboard')
  // Five days must bring more than 25 new conversations, beyond those counted before.
  expect(later.cumulative.conversation_count).toBeGreaterThan(cumulative.conversation_count + 25)
  expect(later.metrics.ai_conv_cnt).toBeGreaterThan(0)
  // What was ended before the restart must still be ended after it.
  expect((await named('周予安')).status).toBe('closed')
  // The missed days are added once; reading again adds nothing.
  expect(await read('/dashboard')).toEqual(later)

  order({ do: 'console-access', access: 'intro_only', menus: ['customers'] })
  // With this access the answer holds nothing else, which toEqual checks.
  expect(await read('/capabilities')).toEqual({ access: 'intro_only' })
  expect((await ask('POST', '/bootstrap')).value.permissions.menus).toEqual(['customers'])
})
