/*
 * Puts 21 orders through the soak while the cloud's clock runs, and demands that none is lost or
 * charged twice.
 */
import { expect, onTestFinished, test } from 'vitest'
import { cloudForEachTest } from '#platform/cloud/fixture.ts'
import { soakTools } from './soak.ts'

const local = cloudForEachTest()

test('whatever goes wrong, plans and flows order once and find again what they have ordered', async () => {
  const time = setInterval(() => local.pass(300), 20)
  onTestFinished(() => clearInterval(time))
  const { paid, killed, ...report } = await soakTools(local.cloud, { orders: 21, seed: 1 })
  // One wish in three is a plan, so 21 orders make 7 plans and 14 flows.
  expect(report).toEqual({ plans: 7, flows: 14, lost: 0, paidTwice: 0 })
  expect([paid > 10, killed > 5]).toEqual([true, true])
})
