/*
 * Sends real HTTP requests to a running gateway, with the test itself in the role of the main
 * process. A request posted with `post` turns up as a `model` message in the fake channel, where
 * `call` picks it up; `answer` and `finish` then send back the response under the same
 * `requestId`. The tests check what the caller receives and which cancels the channel saw.
 * Gateways are collected in `open` and closed after each test, since one test may start several.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { modelBodyLimit } from '#common/agent/channel.ts'
import { testChannel } from '../fixture.ts'
import { startPlatformGateway } from './index.ts'
import { gatewayOf } from './place.ts'

const open: { close(): void }[] = []
afterEach(() => {
  for (const gateway of open.splice(0)) gateway.close()
})

async function start(idleTimeoutMs?: number) {
  const main = testChannel()
  // An object of its own keeps the address and key out of the real environment, and so apart from
  // other gateways.
  const environment: NodeJS.ProcessEnv = {}
  const gateway = await startPlatformGateway({ channel: main.channel, idleTimeoutMs, environment })
  open.push(gateway)
  const place = gatewayOf(environment)
  if (!place) throw new Error('The gateway told no address')
  // `options` comes last, so headers given there replace the default ones altogether. A test that
  // sets its own headers has to add the key itself if it wants one.
  const post = (path: string, body: string, options: RequestInit = {}) =>
    fetch(place.url + path, { method: 'POST', headers: { 'x-api-key': place.key }, body, ...options })
  /** Waits for the next call to reach the main process. */
  const call = (at = 0) =>
    vi.waitFor(() => {
      // The throw makes `waitFor` try again. `at` counts all model messages of this gateway from
      // 0, including those of calls that are already over.
      const asked = main.said('model')[at]
      if (!asked) throw new Error('Nothing was asked')
      return asked
    })
  // Sends the status on its own first and then one message per chunk, as base64. Without chunks
  // only the status goes out.
  const answer = (requestId: string, status: number, ...chunks: (string | Uint8Array)[]) => {
    main.say({ kind: 'model-response', requestId, status })
    for (const chunk of chunks)
      main.say({ kind: 'model-response', requestId, chunk: Buffer.from(chunk).toString('base64') })
  }
  const finish = (requestId: string) => main.say({ kind: 'model-response', requestId, done: true })
  return { ...main, gateway, ...place, post, call, answer, finish }
}

/**
 * A request that the gateway accepts as it stands; `change` overrides single fields to make it
 * unfit. 4096 tokens still pass, 4097 don't.
 */
const search = (change: object = {}) =>
  JSON.stringify({
    model: 'deepseek-v4-flash',
    max_tokens: 4096,
    stream: false,
    tools: [{ type: 'web_search_20250305', name: 'web_search' }],
    ...change,
  })
/**
 * The name `x` is meaningless on purpose: the gateway reads only the `data:` lines and takes the
 * type from their JSON.
 */
const event = (data: object) => `event: x\r\ndata: ${JSON.stringify(data)}\r\n\r\n`

test('an answer reaches the caller while it is still being written, and ends without a cancel', async () => {
  const { post, call, answer, finish, said } = await start()
  // The odd spacing would be lost if the gateway parsed and rewrote the body, so the comparison
  // below shows that it forwards the text unchanged.
  const asked = post('/v1/messages', '{ "stream": true }')
  const { requestId, body } = await call()
  expect(body).toBe('{ "stream": true }')
  answer(requestId, 200, '你')
  const response = await asked
  const reader = response.body?.getReader()
  expect(Buffer.from((await reader?.read())?.value ?? []).toString()).toBe('你')
  expect([response.status, response.headers.get('content-type'), response.headers.get('cache-control')]).toEqual([
    200,
    'text/event-stream',
    'no-store',
  ])
  finish(requestId)
  expect((await reader?.read())?.done).toBe(true)
  // The gateway forgets a finished call before it ends the response, so the closing of that
  // response finds nothing left to cancel.
  expect(said('model-cancel')).toEqual([])
})

test('only holders of the key are let in, with a sound request to one of the two addresses', async () => {
  const { post, url, key, sent } = await start()
  const withKey = { 'x-api-key': key }
  // Ten requests at once don't run into the limit of four, because none of them gets as far as
  // being registered as a call.
  const statuses = await Promise.all([
    post('/v1/messages', '{}', { headers: { ...withKey, origin: 'http://127.0.0.1' } }),
    post('/v1/messages', '{}', { headers: { 'x-api-key': key.slice(1) } }),
    post('/v1/messages', '{}', { headers: { 'x-api-key': '0'.repeat(64) } }),
    post('/v1/messages?x=1', '{}'),
    post('/v1/models', '{}'),
    fetch(`${url}/v1/messages`, { headers: withKey }),
    post('/v1/messages', '{'),
    post('/v1/search/messages', search({ max_tokens: 4097 })),
    post('/v1/search/messages', search({ model: 'deepseek-flash' })),
    post('/v1/search/messages', search({ tools: [] })),
  ])
  // The first six fail at admission: an origin, a key one character short, a wrong key of the
  // right length, a query, an unknown path and a GET. Broken JSON then gives 400, and the three
  // unfit searches 422.
  expect(statuses.map(({ status }) => status)).toEqual([403, 403, 403, 403, 403, 403, 400, 422, 422, 422])
  // One byte over the limit. The gateway still drains the rest of the body, so the caller gets to
  // read the 413 instead of a reset connection.
  expect((await post('/v1/messages', 'x'.repeat(modelBodyLimit + 1))).status).toBe(413)
  expect(sent).toEqual([])
})

test('a fifth call is refused, and a refusal of the cloud is passed on as it is', async () => {
  const { post, call, said, say } = await start()
  const four = [0, 1, 2, 3].map(() => post('/v1/messages', '{}'))
  const { requestId } = await call()
  // Waits until the fourth call has been registered too; before that, the next request could still
  // take a free place.
  await call(3)
  expect((await post('/v1/messages', '{}')).status).toBe(429)
  expect(said('model')).toHaveLength(4)
  const chunk = Buffer.from('{"error":{}}').toString('base64')
  say({ kind: 'model-response', requestId, status: 402, chunk, done: true })
  // The requests may arrive in any order, so the `requestId` can belong to any of the four. The
  // race picks out the one that was answered.
  const refused = await Promise.race(four)
  expect([refused.status, refused.headers.get('content-type'), await refused.text()]).toEqual([
    402,
    'application/json',
    '{"error":{}}',
  ])
  // The three unanswered calls break off when the gateway is closed after the test, which is no
  // concern of this one.
  for (const other of four) other.catch(() => {})
})

test('a search is streamed by the cloud and answered as one message', async () => {
  const { post, call, answer, finish } = await start()
  const asked = post('/v1/search/messages', search())
  const { requestId, body } = await call()
  expect(JSON.parse(body)).toMatchObject({ stream: true })
  // None of the three pieces is valid JSON by itself. The gateway collects them per block and
  // parses the whole, `{"query":"面包"}`, when the block stops.
  const pieces = ['{"query"', ':"面包', '"}'].map(partial_json => ({ type: 'input_json_delta', partial_json }))
  const stream = [
    { type: 'message_start', message: { id: 'm', usage: { input_tokens: 3 } } },
    { type: 'content_block_start', index: 0, content_block: { type: 'server_tool_use', input: {} } },
    ...pieces.map(delta => ({ type: 'content_block_delta', index: 0, delta })),
    { type: 'content_block_stop', index: 0 },
    { type: 'content_block_start', index: 1, content_block: { type: 'text', text: '' } },
    { type: 'content_block_delta', index: 1, delta: { type: 'text_delta', text: '三元' } },
    { type: 'content_block_delta', index: 1, delta: { type: 'citations_delta', citation: { url: 'u' } } },
    { type: 'message_delta', delta: { stop_reason: 'end_turn' }, usage: { output_tokens: 5 } },
    { type: 'message_stop' },
  ]
  const bytes = Buffer.from(stream.map(event).join(''))
  // Cut in the middle of a character.
  const middle = bytes.indexOf('三') + 1
  // The character takes three bytes in UTF-8 and is split after the first. It survives only
  // because the chunks are joined before they are decoded.
  answer(requestId, 200, bytes.subarray(0, middle), bytes.subarray(middle))
  finish(requestId)
  // The usage of the first event and that of `message_delta` are merged, not replaced, so both
  // token counts appear.
  expect(await (await asked).json()).toEqual({
    id: 'm',
    stop_reason: 'end_turn',
    usage: { input_tokens: 3, output_tokens: 5 },
    content: [
      { type: 'server_tool_use', input: { query: '面包' } },
      { type: 'text', text: '三元', citations: [{ url: 'u' }] },
    ],
  })
})

// In the first two rows the status is 200 but no message can be assembled, so the caller gets 502.
// A status other than 200 is kept, as with 503.
test.each([
  ['an end without its last event', 200, [{ type: 'message_start', message: {} }], 502],
  [
    'a piece before its block',
    200,
    [
      { type: 'message_start', message: {} },
      { type: 'content_block_delta', index: 0, delta: {} },
      { type: 'message_stop' },
    ],
    502,
  ],
  ['a refusal', 503, [], 503],
])('a search that came to %s says so', async (_, status, events, expected) => {
  const { post, call, answer, finish } = await start()
  const asked = post('/v1/search/messages', search())
  const { requestId } = await call()
  answer(requestId, status, ...events.map(event))
  finish(requestId)
  const response = await asked
  expect([response.status, await response.json()]).toEqual([expected, { error: { message: '搜索请求未完成，请重试' } }])
})

test('silence, a caller who hangs up and the end of the host each cancel the call once', async () => {
  // After 30 ms without a word from the main process the call expires. No header has gone out by
  // then, so the caller can still be given a 504.
  const silent = await start(30)
  expect((await silent.post('/v1/messages', '{}')).status).toBe(504)
  expect(silent.said('model-cancel')).toHaveLength(1)

  const { post, call, said, gateway } = await start()
  const caller = new AbortController()
  // Aborting rejects this fetch, and the empty handler keeps that from counting as an unhandled
  // rejection.
  post('/v1/messages', '{}', { signal: caller.signal }).catch(() => {})
  const { requestId } = await call()
  caller.abort()
  await vi.waitFor(() => expect(said('model-cancel')).toEqual([{ kind: 'model-cancel', requestId }]))

  const last = post('/v1/messages', '{}')
  // Index 1, because the aborted call remains in the record as number 0.
  await call(1)
  gateway.close()
  await expect(last).rejects.toThrow()
  // One cancel for the caller who hung up and one for the close. The destroyed response adds none,
  // since its call was removed first.
  expect(said('model-cancel')).toHaveLength(2)
})
