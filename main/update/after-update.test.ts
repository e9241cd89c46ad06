/*
 * Runs the restore against a scripted session on a fake clock and compares the outcome and the
 * time of the last try.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Failure, messageOf } from '#common/failure.ts'
import { restoreAfterUpdate } from './after-update.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const offline = new Failure('offline', { code: 'AUTH_UNAVAILABLE', status: 503 })
const answered = (status: number) => new Failure(`status ${status}`, { code: 'AUTH_REQUEST_FAILED', status })

// With pauses of 2 s, two passing failures at 0 and 2 s put the success at 4 s. A lasting one is
// tried last at 30 s, because a try at 32 s would be past the limit.
test.each([
  ['a moment without the cloud is waited out', [offline, answered(502)], 'user', 'restored', 4_000],
  ['a lasting one is given up', Array(99).fill(offline), 'user', 'offline', 30_000],
  ['a refusal ends it', [answered(403)], 'user', 'status 403', 0],
  ["somebody else's session is not taken", [], 'other', '更新后登录验证失败', 0],
])('%s', async (_, failures, id, expected, lastTryAt) => {
  const began = Date.now()
  const tries: number[] = []
  const phoneAuth = {
    async session() {
      // `push` returns the new length, so the first try reads index 0; beyond the list a try
      // succeeds.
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
