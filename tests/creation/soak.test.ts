import { expect } from 'vitest'
import { deskJourney } from '../desk/journey.ts'
import { soak } from './soak.ts'

deskJourney('whatever goes wrong, everything that is ordered arrives and is paid for once', async ({ program }) => {
  expect(await soak(program, { orders: 12, seed: 1 })).toEqual({ ordered: 12, paid: 12, lost: 0, paidTwice: 0 })
})
