/*
 * Tests both halves of a launch after an update: reading the handed-over session from a stream,
 * and confirming it with the cloud. Fake timers let waits of up to 30 seconds pass at once and
 * make the times of the retries exact. Rejections are turned into their messages, so successes and
 * failures share one assertion.
 */
import { PassThrough } from 'node:stream'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Failure, messageOf } from '#common/failure.ts'
import { receiveHandoff, restoreAfterUpdate, updateSessionFlag } from './handoff.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const credentials = { user: { id: 'u1' }, refresh_token: 'r', access_token: 'a', expires_at: 1 }
const sound = { version: '1.1.0', userData: '/data', credentials }
const INVALID = '更新会话无效'

// In the case that is too long, the filler alone has 65,536 bytes, so the other fields push it
// over the limit. The last case is sent as a JSON string, which parses but isn't a record.
test.each([
  ['a whole one', sound, sound],
  ['one without anybody signed in', { ...sound, credentials: null }, { ...sound, credentials: null }],
  ['one for another version', { ...sound, version: '1.0.0' }, INVALID],
  ['one without a folder', { ...sound, userData: '' }, INVALID],
  ['one without a user', { ...sound, credentials: { ...credentials, user: {} } }, INVALID],
  ['one that never expires', { ...sound, credentials: { ...credentials, expires_at: null } }, INVALID],
  ['one that is too long', { ...sound, more: 'x'.repeat(65_536) }, INVALID],
  ['no record', 'null', INVALID],
])('an update hands over %s', async (_, handoff, expected) => {
  const input = new PassThrough()
  const received = receiveHandoff('1.1.0', { argv: [updateSessionFlag], input }).catch(messageOf)
  const bytes = Buffer.from(JSON.stringify(handoff))
  // Split in the middle of the record to show that parts are joined. `subarray` shares memory with
  // `bytes`, which is how the zeroing becomes visible below.
  input.write(bytes.subarray(0, 9))
  input.end(bytes.subarray(9))
  expect(await received).toEqual(expected)
  // The received buffers with the sign-in tokens are zeroed.
  expect(bytes.every(byte => byte === 0)).toBe(true)
})

test('a hand-over that never ends is given up, and an ordinary launch reads none', async () => {
  const input = new PassThrough()
  // The stream is never ended, so even complete JSON keeps the reader waiting until its limit.
  input.write('{}')
  expect(await receiveHandoff('1.1.0', { argv: [], input })).toBeNull()
  const late = receiveHandoff('1.1.0', { argv: [updateSessionFlag], input }).catch(messageOf)
  await vi.advanceTimersByTimeAsync(20_000)
  expect(await late).toBe('更新登录恢复超时')
})

const offline = new Failure('offline', { code: 'AUTH_UNAVAILABLE', status: 503 })
const answered = (status: number) => new Failure(`status ${status}`, { code: 'AUTH_REQUEST_FAILED', status })
const page = new Failure('no JSON', { code: 'AUTH_INVALID_RESPONSE', status: 502 })

// The last column is the time of the final try in milliseconds. Tries are two seconds apart, so
// two failures put the third at 4,000; a lasting failure gets its last try at exactly 30,000.
test.each([
  ['a moment without the cloud is waited out', [offline, answered(502)], 'user', 'restored', 4_000],
  ["so are a gateway's answers and an overload", [page, answered(404), answered(429)], 'user', 'restored', 6_000],
  ['a lasting one is given up', Array(99).fill(offline), 'user', 'offline', 30_000],
  ['a refusal ends it', [answered(403)], 'user', 'status 403', 0],
  ["somebody else's session is not taken", [], 'other', '更新后登录验证失败', 0],
])('%s', async (_, failures, id, expected, lastTryAt) => {
  const began = Date.now()
  const tries: number[] = []
  const phoneAuth = {
    async session() {
      // `push` returns the new count, so the first try takes the first failure; once the list is
      // used up, the session succeeds.
      const failure = failures[tries.push(Date.now() - began) - 1]
      if (failure) throw failure
      return null
    },
    snapshot: () => ({ generation: 1, user: { id, phone_masked: '' }, reason: 'restored' as const }),
  }
  const outcome = restoreAfterUpdate(phoneAuth, 'user').then(() => 'restored', messageOf)
  await vi.runAllTimersAsync()
  expect([await outcome, tries.at(-1)]).toEqual([expected, lastTryAt])
})
