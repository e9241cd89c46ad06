/*
 * Drives `createShutdown` on fake timers, with promises that never settle in place of services
 * that hang. A quit goes from `onQuit` through `drain` and `closeInterface` to `exit`; a terminate
 * signal saves the page first, and `quiesce` only drains. `exit` is a mock, so the code runs on
 * after it and its calls show when the program would have ended.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createShutdown } from './shutdown.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('quitting is held until everything has come to rest, one failure or not, and never longer than 30 seconds', async () => {
  let finish = () => {}
  const writing = new Promise<void>(resolve => {
    finish = resolve
  })
  const exit = vi.fn()
  const options = { savePage: async () => {}, closeRelay() {}, closeInterface: async () => {}, exit }
  const quits = createShutdown({ ...options, mayGo: () => false, drain: () => [Promise.reject(new Error()), writing] })
  // The second quit joins the ending that is under way; a second `end` would show below as another
  // call of `exit`.
  expect([quits.onQuit(), quits.onQuit()]).toEqual(['hold', 'hold'])
  await vi.advanceTimersByTimeAsync(10_000)
  expect(exit).not.toHaveBeenCalled()
  finish()
  // Advancing by 0 ms lets the pending promise callbacks run, without getting nearer to the 30
  // second limit.
  await vi.advanceTimersByTimeAsync(0)
  expect(exit.mock.calls).toEqual([[0]])
  expect(quits.onQuit()).toBe('go')

  const hangs = createShutdown({ ...options, mayGo: () => false, drain: () => [new Promise(() => {})] })
  hangs.onQuit()
  await vi.advanceTimersByTimeAsync(30_000)
  // The mock is shared: one call is from `quits`, the other from `hangs`.
  expect(exit).toHaveBeenCalledTimes(2)
  expect(createShutdown({ ...options, mayGo: () => true, drain: () => [] }).onQuit()).toBe('go')
})

test('a busy portrait service puts an update off, but not a terminate signal; the page saves first, if it can', async () => {
  const exit = vi.fn()
  const savePage = vi.fn(() => new Promise<void>(() => {}))
  const drain = vi.fn(({ portrait }) => [portrait ? new Promise(() => {}) : null])
  const shutdown = createShutdown({
    closeRelay() {},
    closeInterface: async () => {},
    exit,
    mayGo: () => false,
    savePage,
    drain,
  })
  // The expectation is attached before the clock moves; otherwise the rejection at 60 seconds
  // would find no handler and count as unhandled.
  const putOff = expect(shutdown.quiesce()).rejects.toThrow('当前任务尚未结束，请稍后重试')
  await vi.advanceTimersByTimeAsync(60_000)
  await putOff
  expect(exit).not.toHaveBeenCalled()

  drain.mockClear()
  shutdown.onTerminate()
  await vi.advanceTimersByTimeAsync(4900)
  // After 4.9 seconds the page is still saving and draining hasn't begun: the two steps run one
  // after the other, and the 5 second limit of the first releases the second.
  expect([savePage.mock.calls.length, drain.mock.calls.length]).toEqual([1, 0])
  await vi.advanceTimersByTimeAsync(100)
  expect(exit.mock.calls).toEqual([[0]])
})

test('a release on trial is put off before the program ends, but no download is waited for; an update needs neither', async () => {
  const exit = vi.fn()
  // Never settles, so the exit at 3 seconds comes from the interface's own limit, not from the 30
  // seconds for services.
  const closeInterface = vi.fn(() => new Promise<void>(() => {}))
  const options = { savePage: async () => {}, closeRelay() {}, mayGo: () => false, drain: () => [], exit }
  const shutdown = createShutdown({ ...options, closeInterface })
  await shutdown.quiesce()
  expect(closeInterface).not.toHaveBeenCalled()
  shutdown.onQuit()
  await vi.advanceTimersByTimeAsync(2900)
  expect(exit).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(100)
  expect(exit).toHaveBeenCalled()
})
