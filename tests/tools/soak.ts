import { soak } from '../creation/soak.ts'
import { startHurried } from '../support/moves.ts'

/** npm run soak [-- orders seed]: orders while everything goes wrong, and counts what was paid for it. */
const [orders = '300', seed = '1'] = process.argv.slice(2)
const program = await startHurried()
try {
  const report = await soak(program, { orders: Number(orders), seed: Number(seed), say: console.log })
  console.table([report])
  process.exitCode = report.lost + report.paidTwice > 0 ? 1 : 0
} finally {
  await program.stop()
}
process.exit()
