import { pause } from '#common/waiting.ts'
import type { Order } from '#platform/cloud/index.ts'
import type { RunningProgram } from '../support/program.ts'
import { randomFrom, troubles } from '../support/troubles.ts'
import { choosePicture, openPosters, poster, pressPoster } from './moves.ts'

type PostersReport = { ordered: number; paid: number; lost: number; paidTwice: number; killed: number }

const PATIENCE_MS = 120_000

/** The paths for planning, ordering and polling posters. */
const paths = [
  ...['/v1/posters/plans', '/v1/posters/jobs', '/v1/posters/plans/by-key/<key>', '/v1/posters/jobs/by-key/<key>'],
  ...['/v1/posters/jobs/<id>', '/v1/assets/<id>/media'],
]

type Wish = { scene: string; posters: number; fill(program: RunningProgram): Promise<unknown> }

const wishes: readonly Wish[] = [
  {
    scene: 'remake',
    posters: 3,
    async fill(program) {
      await choosePicture(program, /^选择参考海报/, 'shop.jpg')
      await pressPoster(program, '3 张')
    },
  },
  { scene: 'moments', posters: 1, fill: program => poster(program).getByLabel('店铺或商品名').fill('小满面包房') },
  { scene: 'activity', posters: 1, fill: program => poster(program).getByLabel('活动主题').fill('小满周年庆') },
]

/** Runs in the poster page: counts the scene's finished posters, and clicks the button for the others. */
function glance(): number {
  const buttons = [...document.querySelectorAll('button')]
  const next = buttons.find(
    ({ disabled, textContent }) => !disabled && /^\s*(只重做未完成项|生成 \d+ 张.*)\s*$/.test(textContent ?? ''),
  )
  // Where this button exists, the other one would order another set.
  if (!buttons.some(({ textContent }) => textContent?.trim() === '查看生成结果')) next?.click()
  return buttons.filter(({ ariaLabel }) => /^查看(?!参考).*大图$/.test(ariaLabel ?? '')).length
}

/** How many finished posters "我的作品" has. */
async function countWorks({ page }: RunningProgram): Promise<number> {
  await page.evaluate(() => location.assign('#/my-videos'))
  await page.getByRole('button', { name: '已完成', exact: true }).click()
  await page.getByRole('searchbox').fill('海报')
  await page.keyboard.press('Enter')
  await page.locator('.works-grid[aria-busy="false"]:not([aria-hidden]), .works > .face').first().waitFor()
  const total = await page.getByText(/^共 \d+ 个作品$/).allTextContents()
  return Number(/\d+/.exec(total[0] ?? '0'))
}

/**
 * A user who orders posters in several scenes, leaves each of them at once and loses the program at some moment, while
 * the cloud loses and delays answers. Counts what was paid for, and what of it is found again among the works.
 */
export async function soakPosters(
  program: RunningProgram,
  { orders: count, seed, say = () => {} }: { orders: number; seed: number; say?(line: string): void },
): Promise<PostersReport> {
  const { cloud } = program
  const random = randomFrom(seed)
  const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item
  const report: PostersReport = { ordered: 0, paid: 0, lost: 0, paidTwice: 0, killed: 0 }
  const paid = () => cloud.counts.chargesByKind.poster ?? 0

  /** Returns to a scene until its posters are there. */
  async function finish({ scene, posters }: Wish): Promise<boolean> {
    await openPosters(program, scene, 'adjust')
    for (const giveUp = Date.now() + PATIENCE_MS; Date.now() < giveUp; await pause(100))
      if ((await poster(program).locator('body').evaluate(glance)) >= posters) return true
    return false
  }

  for (let place = 0; report.ordered < count; place++) {
    say(`${place} posters`)
    const [worksBefore, paidBefore] = [await countWorks(program), paid()]
    const stirred = Array.from({ length: Math.floor(random() * 5) }, () => {
      const trouble = { ...oneOf(troubles), path: oneOf(paths), times: 1 + Math.floor(random() * 3) } as Order
      say(`    ${JSON.stringify(trouble)}`)
      return cloud.order(trouble)
    })
    for (const { scene, fill } of wishes) {
      await openPosters(program, scene)
      await fill(program)
      await pressPoster(program, /^生成 \d+ 张/)
    }
    const isPatient = random() < 0.5
    let missing = 0
    if (isPatient) for (const wish of wishes) missing += (await finish(wish)) ? 0 : wish.posters
    else await pause(random() * 5000)
    await program.kill({ browser: random() < 0.5 })
    report.killed++
    for (const { end } of stirred) end()
    await program.startAgain()

    const wanted = wishes.reduce((sum, { posters }) => sum + posters, 0)
    const giveUp = Date.now() + PATIENCE_MS
    let found = (await countWorks(program)) - worksBefore
    for (; found !== paid() - paidBefore && Date.now() < giveUp; await pause(500))
      found = (await countWorks(program)) - worksBefore
    const spent = paid() - paidBefore
    const lost = missing + Math.abs(spent - found)
    const tooMany = Math.max(0, spent - wanted)
    if (lost + tooMany > 0)
      say(`  ${isPatient ? 'waited for' : 'left'}: paid ${spent}, found ${found}, missing ${missing}`)
    report.ordered += wanted
    report.paid += spent
    report.lost += lost
    report.paidTwice += tooMany
  }
  return report
}
