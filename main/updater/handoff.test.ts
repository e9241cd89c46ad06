import { PassThrough } from 'node:stream'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { messageOf } from '#common/failure.ts'
import { receiveHandoff, updateSessionFlag } from './handoff.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const credentials = { user: { id: 'u1' }, refresh_token: 'r', access_token: 'a', expires_at: 1 }
const sound = { version: '1.1.0', userData: '/data', credentials }
const INVALID = '更新会话无效'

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
  input.write(bytes.subarray(0, 9))
  input.end(bytes.subarray(9))
  expect(await received).toEqual(expected)
})

test('a hand-over that never ends is given up, and an ordinary launch reads none', async () => {
  const input = new PassThrough()
  input.write('{}')
  expect(await receiveHandoff('1.1.0', { argv: [], input })).toBeNull()
  const late = receiveHandoff('1.1.0', { argv: [updateSessionFlag], input }).catch(messageOf)
  await vi.advanceTimersByTimeAsync(20_000)
  expect(await late).toBe('更新登录恢复超时')
})
