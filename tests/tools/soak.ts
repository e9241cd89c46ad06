import { soak } from '../creation/soak.ts'
import { soakTools } from '../helper/soak.ts'
import { soakPosters } from '../posters/soak.ts'
import { startHurried } from '../support/moves.ts'

/**
 * npm run soak [-- orders seed]: places orders during failures of all kinds, and counts lost results and double payments.
 * The helper's tools place a third of `orders`, then a user all of them on the screens, and a sixth as posters.
 */
const [count = '300', seed = '1'] = process.argv.slice(2)
const orders = Number(count)
const program = await startHurried()
try {
  const more = { seed: Number(seed), say: console.log }
  const tools = await soakTools(program.cloud, { orders: Math.ceil(orders / 3), ...more })
  const screens = await soak(program, { orders, ...more })
  const posters = await soakPosters(program, { orders: Math.ceil(orders / 6), ...more })
  console.table({ tools, screens, posters })
  process.exitCode = [tools, screens, posters].some(({ lost, paidTwice }) => lost + paidTwice > 0) ? 1 : 0
} finally {
  await program.stop()
}
process.exit()
