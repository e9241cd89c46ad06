/*
 * Pins down which requests the allow-list lets through, which sentence refuses the others, and how
 * long an attempt may take. Small builders produce request cases with one part varied, and
 * `refusalOf` turns the outcome of validation into null or a message. Two tables then feed it:
 * permitted requests close to the limits, and refused ones grouped by sentence.
 */
import { expect, test } from 'vitest'
import { portraitBeautySchema } from '../../creation/portrait.ts'
import { outsideHosts } from '../../product.ts'
import { requestTimeLimit, validateRequest } from './index.ts'

/**
 * 32 lower-case hex digits. The same id in capitals must be refused, as one of the cases below
 * shows.
 */
const id = '0123456789abcdef'.repeat(2)
/**
 * 64 hex digits, the length of a SHA-256 digest.
 */
const sha = id + id
/**
 * Long enough to count as a key, whereas `abc` is refused for its form.
 */
const key = 'Key-0001'
/**
 * The general refusal, for requests that no row and no special rule accepts.
 */
const notAllowed = '不允许的云端请求'

/** "METHOD /path", then the request's other members. */
type Case = [request: string, more?: Record<string, unknown>]

/**
 * Splits at the space, so a path in these tables can't contain one, though a trailing line break
 * survives and is tested. `more` is spread as it is, which keeps a member like `body: undefined`
 * present in the request.
 */
function refusalOf([request, more = {}]: Case): string | null {
  const [method, path] = request.split(' ')
  try {
    validateRequest({ method, path, ...more })
    return null
  } catch (error) {
    return (error as Error).message
  }
}

/**
 * The refused variants change one part of a link at a time: port, query, scheme, host prefix or
 * the length of the number.
 */
const link = (url: string): Case => ['POST /v1/copy/transcriptions', { body: { url } }]
/**
 * The revision stays at 0, so a refusal comes from the category or the value.
 */
const settings = (category: string, value: unknown): Case => [
  'PUT /v1/me/default-settings',
  { body: { expected_revision: 0, category, value } },
]
/**
 * `more` comes last and can therefore replace the valid checksum. The default key applies only
 * when the argument is undefined, so passing `''` really sends an empty key.
 */
const template = (more: object, idempotencyKey = key): Case => [
  'POST /v1/templates/news-1/apply',
  { body: { reference_id: id, expected_sha256: sha, ...more }, idempotencyKey },
]
/**
 * Probes the range of 3 to 8, where both ends are allowed.
 */
const material = (duration: number): Case => [
  'POST /v1/avatar-materials/prepare',
  { body: { asset_id: id, start: 0, duration } },
]
/**
 * Holds the members of an acceptable event; cases add to it or replace one to provoke a refusal.
 */
const event = { event_id: id, session_id: id, source: 'desktop', name: 'api_request', occurred_at: 1.5 }
/**
 * Every entry is the same object, which is fine because validation only reads it. Counts of 0 and
 * 31 are refused and 30 passes.
 */
const events = (count: number, more = {}): Case => [
  'POST /v1/telemetry/events',
  { body: { events: Array(count).fill({ ...event, ...more }) } },
]
/**
 * Empty strings are acceptable in all of these members, so the size cases depend on `html` alone.
 */
const draft = { accountId: '', articleId: '', revisionId: '', requestKey: '', title: '', cover: '', intent: '' }
/**
 * 1,000,000 characters pass, while 40 * 1024 * 1024 = 41,943,040 are too many.
 */
const article = (length: number): Case => [
  'POST /v1/wechat-platform/drafts',
  { body: { ...draft, images: {}, html: 'x'.repeat(length) } },
]
/**
 * The limit applies to the JSON text, not to `text` alone: with an empty kind, 20,000 letters
 * become 20,021 characters. The kind matters too, since `commerce_director` may send 299,000
 * letters on a path where `copy` is refused at 20,000.
 */
const textBody = (kind: string, length: number) => ({ body: { kind, text: 'x'.repeat(length) } })
/**
 * A complete, valid look, so that each refused portrait case fails through the one member it
 * changes.
 */
const look = portraitBeautySchema.defaults

// Cases on the permitted side of a boundary. The jobs order passes with an empty key because only
// a non-empty key is tested for its form. `%#` adds the index, which tells apart cases with the
// same path.
test.each<Case>([
  // The page's cloud call always passes `body`, even if it is undefined.
  [`GET /v1/projects/${id}/thumbnail?cover_asset_id=${id}`, { body: undefined }],
  ['GET /v1/library/items?'],
  ['GET /v1/library/favorites?limit=007&offset=10000&keyword=%E5%92%96+%E5%95%A1'],
  ['GET /v1/discovery/searches/history?limit=10&keyword='],
  ['GET /v1/cover-templates/static?runtime=durazu-v1'],
  ['GET /v1/commerce/platform-portraits?page=100000&age='],
  [`POST /v1/social/accounts/douyin-${id}/authorizations`],
  [`PUT /v1/my-context/categories/${id}`, { body: { values: { a: '', b: '', c: 'x'.repeat(2000) } } }],
  ['POST /v1/jobs', { body: {}, idempotencyKey: '' }],
  [`POST /v1/posters/jobs/${id}/recover`, { body: {} }],
  ['POST /v1/ip-companion/snapshots', { body: { platform: 'douyin', account: 'abc' }, idempotencyKey: key }],
  link(`https://${outsideHosts.douyinShort}/a_b-/`),
  link(`https://www.${outsideHosts.douyinWeb}/video/1234567890`),
  link(`https://${outsideHosts.wechatChannels}/sph/abcde`),
  material(3),
  material(8),
  events(30, { duration_ms: 120_000, screen: 'home_1' }),
  ['POST /v1/copy/generate', textBody('', 19_000)],
  ['POST /v1/text/generate', textBody('commerce_director', 299_000)],
  ['GET /v1/me/default-settings'],
  ['POST /v1/me/default-settings/reset', { body: { expected_revision: 3 } }],
  settings('packaging', ''),
  ...[null, 11, 35].map(grade => settings('grade', grade)),
  settings('pip', false),
  settings('music', { id: '', volume: 10 }),
  template({ bgm_volume: 1, portrait_config: { ...look, head: -100, teeth: 100 }, portrait_asset_id: id }),
  [`DELETE /v1/wechat-platform/accounts/wx0123456789abcdEF%3Awx0123456789abcdEF`],
  article(1_000_000),
])('%s may be sent %#', (...request) => {
  // Comparing with null makes a failure show the sentence that refused the request.
  expect(refusalOf(request)).toBeNull()
})

/**
 * A case stands under the first check that it fails. The mentor request with a workspace gets the
 * mentor sentence, for instance, because that check runs before the one on workspaces. An unknown
 * path gets the general sentence.
 */
const refused: [sentence: string, ...Case[]][] = [
  [
    notAllowed,
    ['POST /v1/assets', { body: {} }],
    ['POST /v1/assistant/messages', { body: {} }],
    ['PATCH /v1/jobs'],
    ['get /v1/assets'],
    [`GET /v1/jobs/${id.toUpperCase()}`],
    [`GET /v1/jobs/${id}\n`],
    ['GET /v1/storage/usage', { body: null }],
    ['GET /v1/storage/usage', { idempotencyKey: '' }],
    ['GET /v1/packaging-templates?page=2'],
    ['GET /v1/library/items?limit=5&limit=5'],
    ['GET /v1/library/items??limit=5'],
    ['GET /v1/library/items?limit=5#top'],
    ['GET /v1/library/items?offset=10001'],
    ['GET /v1/library/items?keyword=%09'],
    ['GET /v1/library/items?__proto__=1'],
    ['GET /v1/discovery/searches/history?limit=20'],
    ['GET /v1/discovery/searches/history'],
    ['GET /v1/works?status=available'],
    ['POST /v1/remix/jobs', { body: {}, idempotencyKey: '' }],
    [`POST /v1/jobs/${id}/retry`],
    ['POST /v1/posters/plans', { body: [], idempotencyKey: key }],
    ['PUT /v1/my-context/categories/pains', { body: { values: { a: '', b: '', c: '', d: '' } } }],
    ['PUT /v1/my-context/categories/pains', { body: { values: { a: 'x'.repeat(2001) } } }],
    ['PUT /v1/my-context/categories/constructor', { body: { values: {} } }],
    ['POST /v1/my-context/categories', { body: { title: ' ' } }],
    ['POST /v1/heartfelt/preview', { body: { options: null } }],
    ['POST /v1/projects/download-acks', { body: { asset_ids: Array(2) } }],
    link(`https://${outsideHosts.douyinShort}:8443/abcd/`),
    link(`https://${outsideHosts.douyinShort}/abcd/?a=1`),
    link(`http://${outsideHosts.douyinShort}/abcd/`),
    link(`https://${outsideHosts.douyinWeb}/video/123456789`),
    link(`https://www.${outsideHosts.douyinShort}/abcd/`),
    link('看看这个作品，真不错，值得一看'),
    material(2.5),
    material(8.5),
    events(0),
    events(31),
    events(1, { duration_ms: 120_001 }),
    events(1, { source: 'web' }),
    events(1, { extra: 1 }),
    ['GET /v1/private-customer/unknown', { workspaceId: id }],
    template({}, ''),
    template({ expected_sha256: sha.toUpperCase() }),
    template({ style: 'mg' }),
    template({ portrait_asset_id: id }),
    template({ portrait_config: { ...look, extra: 0 } }),
    template({ portrait_config: { ...look, teeth: undefined } }),
    template({ portrait_config: { ...look, texture: 'gold' } }),
    template({ portrait_config: { ...look, temperature: -51 } }),
    template({ portrait_config: { ...look, blush: 101 } }),
    ['POST /v1/wechat-platform/authorizations', { body: {} }],
  ],
  [
    '默认设置请求无效',
    ['GET /v1/me/default-settings?x=1'],
    ['GET /v1/me/default-settings', { idempotencyKey: key }],
    ['GET /v1/me/default-settings', { workspaceId: id }],
    settings('cover', ''),
    ...[18, 20, 36].map(grade => settings('grade', grade)),
    settings('pip', true),
    settings('music', { id, volume: 9 }),
    settings('music', { id, volume: 101 }),
    settings('music', { id, volume: 50, loop: true }),
    settings('constructor', ''),
  ],
  ['账号诊断不接受其他工作区范围', ['GET /v1/ip-companion/capabilities', { workspaceId: id }]],
  [
    '账号采集请求无效',
    ['GET /v1/ip-companion/other'],
    ['POST /v1/ip-companion/snapshots', { body: { platform: 'douyin', account: 'abc' } }],
  ],
  ['导师规则请求无效', ['GET /v1/mentor/agent-config', { idempotencyKey: key, workspaceId: id }]],
  ['导师知识查询无效', ['POST /v1/mentor/knowledge/search', { body: { text: 'a\0' } }]],
  [
    '企业范围无效',
    ['POST /v1/jobs', { workspaceId: id }],
    ['GET /v1/private-customer/capabilities', { workspaceId: '' }],
  ],
  ['包装模板目录查询不接受附加参数', ['GET /v1/packaging-templates', { body: {} }]],
  ['语种查询不接受附加参数', ['GET /v1/speech/capabilities', { idempotencyKey: '' }]],
  ['文本恢复查询不接受附加参数', [`GET /v1/text/requests/${key}`, { body: null }]],
  ['包装回执查询不接受附加参数', [`GET /v1/jobs/${id}/render-receipt`, { idempotencyKey: key }]],
  [
    '请求内容过大',
    ['POST /v1/copy/generate', textBody('', 20_000)],
    ['POST /v1/text/generate', textBody('copy', 20_000)],
    ['POST /v1/jobs', { ...textBody('', 100_000), idempotencyKey: 'abc' }],
    article(40 * 1024 * 1024),
  ],
  ['请求标识无效', ['POST /v1/jobs', { body: {}, idempotencyKey: 'abc' }]],
]

// Flattened so that each refusal is a test of its own. The cases are wrapped in objects because
// the title reads `$request.0` and `$sentence` by name.
test.each(refused.flatMap(([sentence, ...cases]) => cases.map(request => ({ sentence, request }))))(
  '$request.0 is refused with $sentence %#',
  ({ sentence, request }) => {
    // The exact sentence is compared, so a request refused for another reason fails too.
    expect(refusalOf(request)).toBe(sentence)
  },
)

// Inputs that aren't records are treated as empty ones, and a path that isn't a string as `''`, so
// they end at the general refusal instead of a type error.
test('what is no request at all is refused', () => {
  for (const input of [undefined, null, [], 'GET', {}, { method: 'GET', path: 5 }])
    expect(() => validateRequest(input)).toThrow(notAllowed)
})

// The keys are the paths to look up and the values the expected times. With `?x=1` the plans path
// no longer fits its pattern and falls back to 30 s.
test('time limits hang on the whole path', () => {
  const limits = {
    '/v1/posters/plans': 300_000,
    '/v1/posters/plans?x=1': 30_000,
    '/v1/avatar-profiles': 115_000,
    [`/v1/avatar-profiles/${id}/refresh`]: 115_000,
    [`/v1/copy/history/${id}/fission`]: 115_000,
    '/v1/copy/history': 30_000,
    [`/v1/private-customer/previews/${id}/messages`]: 60_000,
    [`/v1/private-customer/conversations/${id}/attachments/${id}`]: 300_000,
    [`/v1/private-customer/outreach/media/${id}`]: 300_000,
    '/v1/private-customer/summary': 30_000,
  }
  // Rebuilds the whole table, so one failure shows all the wrong paths together.
  expect(Object.fromEntries(Object.keys(limits).map(path => [path, requestTimeLimit(path)]))).toEqual(limits)
})
