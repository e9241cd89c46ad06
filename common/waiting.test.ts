/*
 * Runs `follow` on a list of scripted reads under fake timers, and compares both how it settles
 * and which states its listener got.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { messageOf } from './failure.ts'
import { follow } from './waiting.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

// With a patience of 2, the first row survives its two failures because 'runs' between them sets
// the count back to 0.
test.each([
  ['single failed reads are borne', ['offline', 'runs', 'offline', 'done'], 'done', ['runs', 'done']],
  ['too many in a row end it', ['runs', 'offline', 'offline', 'done'], 'offline', ['runs']],
  ['what is read after it was called off is not passed on', ['runs', 'stop'], 'called off', ['runs']],
  ["the listener's own failure is no failed read", ['unwelcome', 'done'], 'refused', ['unwelcome']],
])('following: %s', async (_, states, expected, told) => {
  const stop = new AbortController()
  const seen: unknown[] = []
  const outcome = follow({
    async read() {
      const state = states.shift()
      if (state === 'offline') throw new Error(state)
      if (state === 'stop') stop.abort(new Error('called off'))
      return state
    },
    seen(state) {
      seen.push(state)
      if (state === 'unwelcome') throw new Error('refused')
    },
    ended: state => state === 'done',
    everyMs: 3000,
    patience: 2,
    signal: stop.signal,
  }).catch(messageOf)
  // Ends the pauses of 3000 ms between reads. The fake clock stands still until then, so awaiting
  // `outcome` first would hang.
  await vi.runAllTimersAsync()
  expect([await outcome, seen]).toEqual([expected, told])
})
