/*
 * Drives the batcher with fake timers and a stubbed send function, so minutes of waiting pass at
 * once and no request leaves. One test follows the retry delays to the point where a batch is
 * dropped; the other changes the user while a batch is still on its way.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createTelemetryBatcher } from './telemetry.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const view = { name: 'screen_view' } as const

test('fifteen events go at once, failures wait longer and longer, and the fifth drops the batch', async () => {
  const send = vi.fn(async (_: unknown[]) => {
    throw new Error('no network')
  })
  const batcher = createTelemetryBatcher('desktop', send)
  // Without a subject the event is discarded, so the flush has nothing to send.
  batcher.track(view)
  await batcher.flush()
  expect(send).not.toHaveBeenCalled()

  batcher.setSubject('u1')
  for (let n = 0; n < 15; n++) batcher.track(view)
  await vi.advanceTimersByTimeAsync(0)
  expect(send).toHaveBeenCalledTimes(1)
  for (const [pause, calls] of [
    [24_000, 2],
    [48_000, 3],
    [96_000, 4],
    [180_000, 5],
  ] as const) {
    // One millisecond short of the pause nothing may be sent, which pins each delay exactly.
    await vi.advanceTimersByTimeAsync(pause - 1)
    expect(send).toHaveBeenCalledTimes(calls - 1)
    await vi.advanceTimersByTimeAsync(1)
    expect(send).toHaveBeenCalledTimes(calls)
  }
  await vi.advanceTimersByTimeAsync(1_000_000)
  expect(send).toHaveBeenCalledTimes(5)
})

test('events of two users never share a batch or a session', async () => {
  const sent: { session_id: string }[][] = []
  let finish = () => {}
  const batcher = createTelemetryBatcher('desktop', events => {
    sent.push(events)
    return new Promise(resolve => {
      finish = resolve
    })
  })
  batcher.setSubject('u1')
  batcher.track(view)
  const first = batcher.flush()
  batcher.setSubject('u2')
  batcher.track(view)
  finish()
  await first
  // The send function records its events before the first wait, so this promise, which stays
  // pending, needn't be awaited.
  void batcher.flush()
  expect(sent.map(events => events.length)).toEqual([1, 1])
  expect(sent[0]?.[0]?.session_id).not.toBe(sent[1]?.[0]?.session_id)
})
