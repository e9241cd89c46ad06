/*
 * Plays the host's part for three requests, one refused, one broken off and one left unanswered,
 * and checks which failures count as definite refusals.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PageMessage } from '#common/posters/frame.ts'
import { createRequests, isRefused } from './host.ts'

// Must come before a request is made, so that its timeout runs on the fake clock.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const idOf = (message: PageMessage | undefined) => (message && 'id' in message ? message.id : '')

test('only a definite refusal ends a request; one without an answer stays open for its key', async () => {
  const posted: PageMessage[] = []
  const { api, settle } = createRequests(message => void posted.push(message))
  // Turns a rejection into a plain pair, and handles it from the start, so none is reported as
  // unhandled while the clock moves.
  const outcome = (request: Promise<unknown>) => request.catch(error => [error.message, isRefused(error)])

  const refused = outcome(api({ action: 'capabilities' }))
  const lost = outcome(api({ action: 'capabilities' }))
  const silent = outcome(api({ action: 'capabilities' }))
  settle({ type: 'response', id: idOf(posted[0]), error: '余额不足', status: 422 })
  settle({ type: 'response', id: idOf(posted[1]), error: '连接中断', status: 503 })
  await vi.advanceTimersByTimeAsync(720_000)
  // Too late: the timeout has already removed this request, so the answer changes nothing.
  settle({ type: 'response', id: idOf(posted[2]), value: { enabled: true } })
  expect(await Promise.all([refused, lost, silent])).toEqual([
    ['余额不足', true],
    ['连接中断', false],
    ['本次请求连接超时，后台仍会处理，请勿重复提交', false],
  ])
})
