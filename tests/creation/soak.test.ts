import { expect } from 'vitest'
import { deskJourney } from '../desk/index.ts'
import { soak } from './soak.ts'

deskJourney(
  'whatever goes wrong, everything that is ordered arrives and is paid for once',
  async ({ program }) => {
    const report = await soak(program, {
      orders: Number(process.env.N ?? 12),
      seed: Number(process.env.SEED ?? 1),
      say: line => process.stdout.write(`${line}\n`),
    })
    console.log(report)
    expect(report).toMatchObject({ lost: 0, paidTwice: 0 })
  },
  600_000,
)
