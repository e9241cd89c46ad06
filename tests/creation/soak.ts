import { pause } from '#common/waiting.ts'
import type { Order } from '#platform/cloud/index.ts'
import { addSample, hurryPage } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'
import { damageStore, questions, randomFrom, refusals, troubles } from '../support/troubles.ts'
import { open, pressOn, storedResult } from './patient-user.ts'
import { round, type Wish } from './wishes.ts'

type SoakReport = {
  ordered: number
  paid: number
  lost: number
  paidTwice: number
  killed: number
  killedWithBrowser: number
}

/** All simulated faults are temporary: a result that is missing after this time counts as lost. */
const PATIENCE_MS = 120_000

/**
 * A soak test: a persistent user orders one result after another, while the cloud loses, delays and refuses answers and
 * the program is killed. Counts lost results and double payments.
 */
export async function soak(
  program: RunningProgram,
  { orders: count, seed, say = () => {} }: { orders: number; seed: number; say?(line: string): void },
): Promise<SoakReport> {
  const { cloud } = program
  const random = randomFrom(seed)
  const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item
  const report: SoakReport = { ordered: 0, paid: 0, lost: 0, paidTwice: 0, killed: 0, killedWithBrowser: 0 }

  await hurryPage(program)
  await addSample(program, 'voice', 'voice.wav')
  await addSample(program, 'avatar', 'talk.mp4')
  await addSample(program, 'photo', 'photo.jpg')

  const owner = await program.owner()

  /** Ends the access tokens, so that the next request renews them, which goes wrong at first. */
  function renewal(): Order {
    cloud.order({ do: 'expire', id: owner })
    // Never after the work: the cloud accepts a refresh token only once.
    return { ...oneOf(troubles), when: 'before', path: '/v1/auth/refresh' } as Order
  }

  function stir({ path, unrefused }: Wish): (() => void)[] {
    const ofOrders = unrefused ? troubles : [...troubles, ...refusals]
    const some = Array.from({ length: Math.floor(random() * 4) }, () => {
      const trouble = random() < 0.5 ? { ...oneOf(ofOrders), path } : { ...oneOf(troubles), path: oneOf(questions) }
      return { ...trouble, times: 1 + Math.floor(random() * 3) } as Order
    })
    if (random() < 0.2) some.push(renewal())
    for (const each of some) say(`    ${JSON.stringify(each)}`)
    return some.map(each => cloud.order(each).end)
  }

  async function kill() {
    const browser = report.killedWithBrowser <= report.killed
    report[browser ? 'killedWithBrowser' : 'killed']++
    say(`    killed${browser ? ' with the browser' : ''}`)
    await program.kill({ browser })
    say(`    ${damageStore(program.userData, random, [['shell-origin', 'shell-origin.bak']])}`)
    await program.startAgain()
    await hurryPage(program)
  }

  /** Orders a result; false when it never came. */
  async function want(wish: Wish, text: string): Promise<boolean> {
    await open(program, wish.screen)
    await wish.prepare?.(program, text)
    const before = await storedResult(program, wish)
    const giveUp = Date.now() + PATIENCE_MS
    const calm = stir(wish)
    const arrival = cloud.order({ do: 'delay', ms: 0, path: wish.path })
    // Kills the program some time after the order has reached the cloud, at the latest when its result appears.
    let isDoomed = random() < 0.25
    const life = random() * 1000 * wish.cost.length
    let dies = Number.POSITIVE_INFINITY
    void arrival.met.then(() => {
      dies = Date.now() + life
    })
    try {
      for (; Date.now() < giveUp; await pause(30)) {
        // Reading the session may fail because of the same troubles: tries again.
        const now = await pressOn(program, wish, before).catch(error => void say(`    ${error}`))
        const hasCome = Boolean(now) && now !== before
        if (isDoomed && (hasCome || Date.now() > dies)) {
          isDoomed = false
          await kill()
        } else if (hasCome) return true
      }
      return false
    } finally {
      for (const end of [...calm, arrival.end]) end()
    }
  }

  for (let place = 0; report.ordered < count; place++) {
    const wish = round[place % round.length] as Wish
    const before = { ...cloud.counts.chargesByKind }
    say(`${place} ${wish.name}`)
    const came = await want(wish, `今天的第${place}炉面包刚刚出炉，欢迎来店里尝尝。`).catch(error => say(`  ${error}`))
    report.ordered += wish.cost.length
    for (const [kind, total] of Object.entries(cloud.counts.chargesByKind)) {
      const paid = total - (before[kind] ?? 0)
      const tooMany = Math.max(0, paid - wish.cost.filter(each => each === kind).length)
      report.paid += paid
      report.paidTwice += tooMany
      if (tooMany) say(`  PAID TWICE: ${kind} ${paid}`)
    }
    if (!came) {
      report.lost++
      const path = `.cache/soak-${place}.png`
      await program.page.screenshot({ path })
      say(`  LOST: ${path}`)
    }
  }
  return report
}
