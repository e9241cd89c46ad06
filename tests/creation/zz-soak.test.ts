/*
 * Runs the soak with the orders and the seed given by the environment variables `N` and `SEED`,
 * and prints the report. An error is printed together with the page's address and text, after a
 * screenshot.
 */
import { hurriedJourney } from '../support/journey.ts'
import { soak } from './soak.ts'

hurriedJourney('zz', { timeout: 590_000 }, async ({ program }) => {
  try {
    // Without `N` the count is NaN, and the soak returns before its first order.
    console.log(
      await soak(program, { orders: Number(process.env.N), seed: Number(process.env.SEED), say: console.log }),
    )
  } catch (error) {
    console.log(error)
    await program.page.screenshot({ path: `/tmp/zz.png` })
    console.log(await program.page.evaluate(() => [location.hash, document.body.innerText.slice(0, 3000)]))
  }
})
