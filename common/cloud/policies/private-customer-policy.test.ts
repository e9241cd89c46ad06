/*
 * Checks which requests the console's `validRequest` accepts and which it refuses; it only judges
 * records, so nothing is sent. Small builders put method, path, body and key together under one
 * root. Complete sample bodies serve as a base that the cases spread and alter, so many refused
 * requests differ from an accepted one in a single detail. Two tables, for reads and writes, pair
 * accepted with refused requests, and a separate test covers the fields of the request record.
 */
import { expect, test } from 'vitest'
import { validRequest } from './private-customer-policy.ts'

/**
 * Has the form of an id, 32 lowercase hex digits. A letter is used because its upper case must be
 * refused, which a digit couldn't show.
 */
const id = 'a'.repeat(32)
const key = 'request-1'
const root = '/v1/private-customer'

/**
 * `more` is spread last, so a case can add fields to the record or replace them.
 */
const get = (path: string, more: object = {}) => validRequest({ method: 'GET', path: root + path, ...more })
/**
 * Body and key become fields only when they are given. An empty object is thus sent as a body,
 * while undefined leaves the field out.
 */
const send = (method: string, path: string, body?: unknown, idempotencyKey?: string) =>
  validRequest({
    method,
    path: root + path,
    ...(body !== undefined && { body }),
    ...(idempotencyKey && { idempotencyKey }),
  })
/**
 * Carries an idempotency key in each call. Cases that need a POST without one, such as
 * `/bootstrap`, call `send` directly.
 */
const post = (path: string, body?: unknown) => send('POST', path, body, key)
/**
 * Never carries a key, because the accepted PUT requests here are updates, which name the version
 * they are based on or a revision instead.
 */
const put = (path: string, body?: unknown) => send('PUT', path, body)

/** Requests that pass, each followed by slight variations that don't. */
test.each([
  ['a query where none belongs', ['/channels', '/automations?'], ['/channels?', '/']],
  ['spaces', ['/conversations?q=a%20b', '/conversations?q=a+b'], ['/conversations?q=a b', '/conversations?q=a%09b']],
  ['limits', ['/customer-exports?limit=007'], ['/customer-exports?limit=0', '/customer-exports?limit=101']],
  ['repeated names', ['/webhooks?limit=1'], ['/webhooks?limit=1&limit=1']],
  ['events', ['/events?after=0', '/events'], ['/events?after=', '/events?after=1234567890123', '/events?after=1&b=2']],
  ['spans', ['/usage?start=0&end=31536000'], ['/usage?start=0&end=31536001', '/usage?start=100&end=99', '/usage']],
  ['logs in any order', ['/webhooks/logs?start=100&end=99'], ['/webhooks/logs?start=1&end=2&q=a']],
  ['documents of a space', [`/records/knowledge_document?space_id=${id}`], [`/records/knowledge_space?space_id=${id}`]],
  ['kinds', ['/records/role', `/records/comment/${id}`], ['/records/other', `/records/role/${id.toUpperCase()}`]],
  ['secrets on demand', ['/api-key?reveal=true'], ['/api-key?reveal=false']],
])('reads: %s', (_, accepted, refused) => {
  // Comparing the wrongly judged paths with an empty list, rather than a boolean, makes a failure
  // name the paths.
  expect(accepted.filter(path => !get(path))).toEqual([])
  expect(refused.filter(path => get(path))).toEqual([])
})

test('the record itself has no more than it needs', () => {
  // A workspace is allowed if it is a well-formed id; the `x` below isn't one.
  expect(get('/channels', { workspaceId: id })).toBe(true)
  // Each entry spoils the same valid read in its own way: a body, a key, a malformed workspace and
  // a field that the record doesn't have. Even null counts as a body.
  const more = [{ body: null }, { idempotencyKey: key }, { workspaceId: 'x' }, { headers: {} }]
  expect(more.filter(extra => get('/channels', extra))).toEqual([])
  // This path begins with the root's text, but no slash follows it. A plain prefix comparison
  // without the slash would let it through.
  expect(validRequest({ method: 'GET', path: '/v1/private-customer-else/channels' })).toBe(false)
})

const version = { expected_version: 1 }
/**
 * Names of 160 characters pass and names of 161 don't, so the cases sit on both sides of the
 * limit.
 */
const named = (length: number) => ({ name: 'x'.repeat(length), data: {} })
/**
 * `length` counts base64 characters, not bytes, and 4 is the least that passes. 5 MiB are
 * 5,242,880 bytes, or 1,747,627 groups of three when rounded up, so 4 × 1,747,627 = 6,990,508
 * characters are the limit for that size.
 */
const file = (filename: string, length = 4) => ({ filename, content_base64: 'A'.repeat(length) })
/**
 * Valid as it stands for the platform `Custom`. The cases for other platforms replace
 * `push_platform` and add that platform's own member; adding `workec` settings while the platform
 * stays `Custom` is refused, though null passes.
 */
const webhook = {
  name: '推送',
  event_type: 'client_become_resource',
  push_platform: 'Custom',
  url: '',
  delay_seconds: 120,
  enabled: true,
  conditions: [],
  condition_mode: 'all',
  exclude: [],
}
const ec = {
  corp_id: '12',
  send_type: 'import_clue',
  auth_type: 'token',
  token: 'abc',
  system_config: { opt_user_id: 1 },
}
/**
 * The id repeats the key unless one is given, so `row('source', '')` makes the row with an empty
 * id that must be refused.
 */
const row = (value_key: string, field_id = value_key) => ({ field_name: value_key, field_id, value_key })
const sales = {
  client_id: 'a',
  client_secret: 'a',
  username: 'a',
  password: 'a',
  security_token: 'a',
  uri: 'a',
  default_config: { entityType: 1, enable_activity_record: false },
  xiao_shou_yi_attr_config: [row('source'), row('sub_source')],
}
/**
 * Puts `change` over the complete settings, so a case states only what it alters. `enabled` is
 * false because the same body is refused when it is true.
 */
const ofSales = (change: object) => ({
  ...webhook,
  push_platform: 'XiaoShouYi',
  enabled: false,
  xiao_shou_yi: { ...sales, ...change },
})
/**
 * Valid for creating a member. An update with this phone number is refused and passes only with an
 * empty one, which is why the accepted PUT clears it.
 */
const member = { name: '小林', nickname: '', role_id: 'owner', group_id: '', phone: '13800000000' }
/**
 * Builds a card with `count` questions of `length` characters each. The default of 14 is the
 * longest question allowed, and five are the most, so `question(5)` passes while `question(6)` and
 * `question(1, 15)` fail.
 */
const question = (count: number, length = 14) => ({
  operation: 'create',
  type: 'question_card',
  definition: { guide: '想了解什么', questions: Array(count).fill('问'.repeat(length)) },
})

// The requests are wrapped in functions, so they are judged while their test runs and not while
// the table is built. Several pairs show how one field limits another: 13,981,017 characters are
// one too many for 10 MiB and pass for an mp4 but not for a gif, and blank content passes for one
// event type but not for the other.
test.each([
  [
    'deletions',
    () => [send('DELETE', `/records/staff/${id}?version=999999999`)],
    () => [
      send('DELETE', `/records/staff/${id}?version=01`),
      send('DELETE', `/records/staff/${id}?version=1`, {}),
      send('DELETE', `/records/conversation/${id}?version=1`),
      send('DELETE', `/records/staff/${id}`),
    ],
  ],
  [
    'records',
    () => [post('/records/smart_task', named(160)), put(`/records/staff/${id}`, { ...version, more: 1 })],
    () => [
      post('/records/smart_task', named(161)),
      post('/records/smart_task', { name: ' ', data: {} }),
      post('/records/smart_task', { name: 'x', data: [] }),
      send('POST', '/records/smart_task', named(1)),
      post('/records/role', named(1)),
      put(`/records/staff/${id}`, { expected_version: 0 }),
    ],
  ],
  [
    'customers',
    () => [
      put(`/customers/${id}/fields`, { ...version, fields: { phone: ['1', '2'] } }),
      put(`/customers/${id}/tags`, { ...version, tag_ids: [id] }),
      post(`/customers/${id}/shares`, {}),
    ],
    () => [
      put(`/customers/${id}/fields`, { ...version, fields: { phone: '1', name: '2' } }),
      put(`/customers/${id}/fields`, { ...version, fields: { Phone: '1' } }),
      put(`/customers/${id}/tags`, { ...version, tag_ids: [id, id] }),
      post(`/customers/${id}/shares`, []),
      put(`/customers/${id}/shares`, {}),
    ],
  ],
  [
    'files',
    () => [
      post(`/conversations/${id}/attachment-uploads`, { ...file('a.MP4'), media_type: 'video' }),
      post('/material-assets', { ...file('a.png', 6_990_508), scope: 'personal' }),
      post('/outreach/media', file('a.mp4', 13_981_017)),
    ],
    () => [
      post(`/conversations/${id}/attachment-uploads`, { ...file('a.mp4'), media_type: 'file' }),
      post('/material-assets', { ...file('a.png', 6_990_509), scope: 'personal' }),
      post('/material-assets', { ...file('a/b.png'), scope: 'personal' }),
      post('/outreach/media', file('a.gif', 13_981_017)),
      post('/outreach/media', { filename: 'a.gif', content_base64: 'AA=A' }),
    ],
  ],
  [
    'trying staff out',
    () => [
      put(`/previews/${id}`, { ...version, action: 'delete_message', message_index: 199 }),
      post(`/previews/${id}/events`, { ...version, event_type: 'event_douyin_im_enter', content: '  ' }),
    ],
    () => [
      put(`/previews/${id}`, { ...version, action: 'delete_message', message_index: 200 }),
      post(`/previews/${id}/events`, { ...version, event_type: 'event_redbook_im_enter', content: '  ' }),
    ],
  ],
  [
    'channels',
    () => [
      post('/channel-authorizations', { platform: 'wecom', mode: 'scan', form: { province: '' } }),
      post(`/channels/${id}/card-operations`, question(5)),
    ],
    () => [
      post('/channel-authorizations', { platform: 'wecom', mode: 'oauth', form: {} }),
      post('/channel-authorizations', { platform: 'bilibili', mode: 'oauth', form: {} }),
      post(`/channels/${id}/card-operations`, question(6)),
      post(`/channels/${id}/card-operations`, question(1, 15)),
      post(`/channels/${id}/card-operations`, { ...question(1), operation: 'update' }),
    ],
  ],
  [
    'the team',
    () => [
      post('/team/members', member),
      put(`/team/members/${id}`, { ...member, ...version, phone: '' }),
      put('/team/assignment', { revision: 'a'.repeat(64), member_id: id, weight: 0 }),
    ],
    () => [
      post('/team/members', { ...member, phone: '12800000000' }),
      put(`/team/members/${id}`, { ...member, ...version }),
      put('/team/assignment', { revision: 'a'.repeat(64), member_id: id, weight: 0, position: 1 }),
    ],
  ],
  [
    'webhooks',
    () => [
      post('/webhooks', webhook),
      post('/webhooks', { ...webhook, workec: null, field_config: { is_open: true } }),
      post('/webhooks', { ...webhook, push_platform: 'WorkEC', workec: ec }),
      post('/webhooks', ofSales({})),
      put(`/webhooks/${id}`, { ...webhook, ...version }),
    ],
    () => [
      post('/webhooks', { ...webhook, delay_seconds: 15 }),
      post('/webhooks', { ...webhook, push_platform: 'FeiShu', event_type: 'im_enter_msg' }),
      post('/webhooks', { ...webhook, workec: ec }),
      post('/webhooks', { ...webhook, push_platform: 'WorkEC', workec: { ...ec, token: 'a b' } }),
      post('/webhooks', { ...ofSales({}), enabled: true }),
      post('/webhooks', ofSales({ xiao_shou_yi_attr_config: [row('source', ''), row('sub_source')] })),
      post('/webhooks', ofSales({ password: 'a\nb' })),
      post('/webhooks', { ...webhook, push_platform: 'WxPush', enabled: false, wx_push: { agent_ids: [id, id] } }),
      post('/webhooks', { ...webhook, push_platform: 'constructor' }),
    ],
  ],
  ['what has no body', () => [send('POST', '/bootstrap')], () => [send('POST', '/bootstrap', {}), put('/bootstrap')]],
])('writes: %s', (_, accepted, refused) => {
  // The lists hold one boolean per request, so a single wrong verdict fails the case.
  expect(accepted()).not.toContain(false)
  expect(refused()).not.toContain(true)
})
