/*
 * Runs the soak for three seeds of 150 orders, and once with 12 orders through
 * `./scratch-broken.ts`, printing the reports without checking their numbers.
 */
import { expect, onTestFinished, test } from 'vitest'
import { cloudForEachTest } from '#platform/cloud/fixture.ts'
import { soakTools as broken } from './scratch-broken.ts'
import { soakTools } from './soak.ts'

const local = cloudForEachTest()
test.each([2, 3, 4])(
  'seed %i',
  async seed => {
    // The cloud's clock has to move while the soak awaits its jobs, and the timer must end with
    // the test.
    const time = setInterval(() => local.pass(300), 20)
    onTestFinished(() => clearInterval(time))
    const lines: string[] = []
    const report = await soakTools(local.cloud, { orders: 150, seed, say: line => lines.push(line) })
    console.log(JSON.stringify(report), lines.filter(l => /LOST|PAID/.test(l)).join('\n'))
  },
  300000,
)
test('broken', async () => {
  const time = setInterval(() => local.pass(300), 20)
  onTestFinished(() => clearInterval(time))
  console.log('BROKEN', JSON.stringify(await broken(local.cloud, { orders: 12, seed: 1 })))
}, 300000)
