import { expect, onTestFinished, test } from 'vitest'
import { cloudForEachTest } from '#platform/cloud/fixture.ts'
import { soakTools } from './soak.ts'

const local = cloudForEachTest()

test('whatever goes wrong, plans and flows order once and find again what they have ordered', async () => {
  const time = setInterval(() => local.pass(300), 20)
  onTestFinished(() => clearInterval(time))
  const report = await soakTools(local.cloud, { orders: 30, seed: 1, say: process.env.SAY ? console.log : undefined })
  expect(report).toMatchObject({ plans: 10, flows: 20, lost: 0, paidTwice: 0 })
  expect([report.paid, report.killed].every(count => count > 10)).toBe(true)
})
