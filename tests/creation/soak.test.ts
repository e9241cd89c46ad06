/*
 * Runs the soak with a fixed seed and requires that every charge arrives once and no result is
 * lost.
 */
import { expect } from 'vitest'
import { hurriedJourney } from '../support/journey.ts'
import { soak } from './soak.ts'

const long = { timeout: 600_000 }

hurriedJourney('whatever goes wrong, everything ordered arrives and is paid for once', long, async ({ program }) => {
  // The first eleven wishes of the round cost exactly 15: seven single charges, five for the
  // eighth wish and three more. `soak` never splits a wish, so a count of 10 would end at 12.
  const report = await soak(program, { orders: 15, seed: 1 })
  expect(report).toMatchObject({ ordered: 15, paid: 15, lost: 0, paidTwice: 0 })
})
