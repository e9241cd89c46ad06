import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { hasExpired } from '../creation/media.ts'
import { forgetCloudTime, noteCloudTime } from './time.ts'

const DAY = 86_400
/** The cloud's time at the start of each test, in Unix seconds. */
const START = 1_800_000_000
const setClock = (seconds: number) => vi.setSystemTime(seconds * 1000)

beforeEach(() => void vi.useFakeTimers({ now: START * 1000 }))
afterEach(() => {
  vi.useRealTimers()
  forgetCloudTime()
})

test.each([
  ['ahead', 5 * DAY],
  ['behind', -5 * DAY],
])('on a computer whose date is %s a result lives as long as the cloud keeps it', (_, wrong) => {
  setClock(START + wrong)
  const result = START + DAY
  expect(hasExpired(result)).toBe(wrong > 0)
  noteCloudTime(START)
  expect(hasExpired(result)).toBe(false)
  // The system corrects its clock.
  setClock(START)
  expect(hasExpired(result)).toBe(false)
  vi.advanceTimersByTime(DAY * 1000)
  expect(hasExpired(result)).toBe(true)
})

test('a right clock goes on counting, however late an answer with whole seconds comes', () => {
  const result = START + 30
  for (const late of [0, 29, 1]) {
    noteCloudTime(START - late)
    expect([hasExpired(result), hasExpired(START)]).toEqual([false, true])
  }
  // After a sleep, in which the monotonic clock may stand still.
  setClock(START + 31)
  expect(hasExpired(result)).toBe(true)
})
