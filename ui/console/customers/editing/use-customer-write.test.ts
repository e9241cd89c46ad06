/*
 * Checks which version each of two queued changes is sent with, and whether the second one is
 * accepted.
 */
import { expect, test } from 'vitest'
import { changeInOrder } from './use-customer-write.ts'

test.each([
  ['another part goes on top of it', 'tags', 0, 4],
  ['the same part is refused, since it was made of the old value', 'tel', 0, 3],
  ['a colleague who was there in between has it refused', 'tags', 1, 4],
])('after a change of the phone number, %s', async (_, part, others, expected) => {
  // Steps are remembered per customer id, so each case needs its own.
  const id = `customer of ${_}`
  let stored = 3
  const asked: number[] = []
  // Plays the cloud: a version other than the stored one is refused. With `others` 1, the first
  // change answers 4 but leaves 5, so the second one, sent with 4, fails.
  const write = async (version: number) => {
    asked.push(version)
    if (version !== stored) throw new Error('409')
    stored++
    const answer = { id, version: stored }
    stored += others
    return answer
  }
  // Both changes are sent at once, based on the version on the screen.
  const [first, second] = await Promise.allSettled([
    changeInOrder({ id, part: 'tel', version: 3 }, write),
    changeInOrder({ id, part, version: 3 }, write),
  ])
  expect(asked).toEqual([3, expected])
  expect(first?.status).toBe('fulfilled')
  expect(second?.status).toBe(part === 'tags' && others === 0 ? 'fulfilled' : 'rejected')
})
