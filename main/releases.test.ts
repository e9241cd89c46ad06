/*
 * Runs `boundedFetch` against listeners that answer wrongly, slowly or not at all, and expects the
 * code of the limit that was hit. Timeouts are shortened per case, and the limit is mostly 8
 * bytes, so that one more is too many.
 */
import type { RequestListener, ServerResponse } from 'node:http'
import { expect, test } from 'vitest'
import { boundedFetch } from './releases.ts'
import { serving } from './web-resources/store/fixture.ts'

const never = () => {}
const declared = (bytes: number) => (response: ServerResponse) => response.writeHead(200, { 'Content-Length': bytes })

// Most bodies are written but never ended, so the failure can't come from the end of the stream.
// Nine bytes exceed the limit of 8, once by the header and once by counting.
test.each<[string, string, RequestListener, number?]>([
  ['a redirect', 'fetch failed', (_, response) => response.writeHead(302, { Location: '/other' }).end()],
  ['a refusal', 'UPDATE_HTTP_ERROR', (_, response) => response.writeHead(500).end()],
  ['more than the limit, as it says', 'RESPONSE_TOO_LARGE', (_, response) => declared(9)(response).write('1')],
  ['more than the limit, unannounced', 'RESPONSE_TOO_LARGE', (_, response) => response.write('123456789')],
  ['no headers', 'UPDATE_IDLE_TIMEOUT', never, 100],
  ['half an answer, then silence', 'UPDATE_IDLE_TIMEOUT', (_, response) => declared(8)(response).write('1234'), 100],
])('%s fails with %s', async (_, failure, answer, idleMs) => {
  await expect(boundedFetch(await serving(answer), 8, fetch, { idleMs })).rejects.toThrow(failure)
})

test('an answer that trickles on for ever ends at the deadline', async () => {
  const url = await serving((_, response) => {
    // A byte every 10 ms keeps restarting the idle timer, which leaves only the deadline to end
    // the request.
    const timer = setInterval(() => response.write('1'), 10)
    response.on('close', () => clearInterval(timer))
  })
  await expect(boundedFetch(url, 1000, fetch, { timeoutMs: 100, idleMs: 5000 })).rejects.toThrow('UPDATE_TIMEOUT')
})

test('fewer bytes than declared are no answer', async () => {
  // A hand-made response ends normally after 4 of 8 bytes, so the comparison with the declared
  // length has to notice.
  const short = async () => new Response('1234', { headers: { 'Content-Length': '8' } })
  await expect(boundedFetch('', 8, short)).rejects.toThrow('TRUNCATED_RESPONSE')
})

test('the exact bytes arrive, since nobody is asked to compress them', async () => {
  // The server echoes the header it received; `identity` has exactly the 8 characters allowed.
  const url = await serving(({ headers }, response) => response.end(headers['accept-encoding']))
  expect(String(await boundedFetch(url, 8, fetch))).toBe('identity')
})
