/*
 * Runs the queue helpers on a fake clock, so that start times, shared calls and timeouts can be
 * compared exactly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { messageOf } from './failure.ts'
import { limiter, pendingTable, serialQueue, singleFlight } from './queues.ts'
import { pause } from './waiting.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

// With two slots, tasks 0 and 1 start at 0 and hand their slots to 2 and 3 at 10 ms, although both
// fail.
test.each([
  ['a serial queue', serialQueue(), [0, 10, 20, 30]],
  ['a limiter of two', limiter(2), [0, 0, 10, 10]],
])('%s starts work in order, also after failures', async (_, run, expected) => {
  const began = Date.now()
  const starts: number[] = []
  const work = (index: number) => async () => {
    starts[index] = Date.now() - began
    await pause(10)
    if (index < 2) throw new Error('failed')
    return index
  }
  const outcomes = Promise.all([0, 1, 2, 3].map(index => run(work(index)).catch(messageOf)))
  await vi.runAllTimersAsync()
  expect(await outcomes).toEqual(['failed', 'failed', 2, 3])
  expect(starts).toEqual(expected)
})

test('work under one key is shared while it runs; a failure is not remembered', async () => {
  const once = singleFlight()
  // Only the first call rejects: both "a" requests share it, so "b" already gets the second call.
  const work = vi.fn(async () => 'done').mockRejectedValueOnce(new Error('failed'))
  const outcomes = await Promise.all(['a', 'a', 'b'].map(key => once(key, work).catch(messageOf)))
  expect(outcomes).toEqual(['failed', 'failed', 'done'])
  expect(await once('a', work)).toBe('done')
})

test('a pending request ends once, however it ends, and leaves no timer', async () => {
  const table = pendingTable<string>()
  const stop = new AbortController()
  const requests = [
    table.open({ timeoutMs: 99 }),
    table.open({ timeoutMs: 10, onTimeout: () => new Error('late') }),
    table.open({ signal: stop.signal }),
    table.open({ timeoutMs: 99 }),
  ] as const
  // The handlers are attached before anything fails, so no rejection goes unhandled.
  const outcomes = Promise.all(requests.map(({ answer }) => answer.catch(messageOf)))
  table.settle(requests[0].id, 'answered')
  // This reaches the second request's limit of 10 ms, but not the 99 ms of the others.
  await vi.advanceTimersByTimeAsync(10)
  expect(table.settle(requests[1].id, 'too late')).toBe(false)
  stop.abort(new Error('called off'))
  table.failAll(new Error('lost'))
  expect(await outcomes).toEqual(['answered', 'late', 'called off', 'lost'])
  // Settling and failing must also have cleared the two 99 ms timers, which never fired.
  expect([table.size, vi.getTimerCount()]).toEqual([0, 0])
})
