/*
 * Checks how the poster workspace, a page in a frame, gets on with the program around it: late
 * projects, lost answers, a change of account and navigation while work is under way. Cloud orders
 * delay or lose single requests, so each move of the user falls into a known moment. The URL, the
 * form's shop name and the charges then show that the frame stayed in step, kept its state and
 * ordered just once.
 */
import { expect } from 'vitest'
import { hurriedJourney, journey } from '../support/journey-shared.ts'
import { goTo } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'
import { hurryPosters, openPosters, poster, posterButton, pressPoster } from './moves.ts'

/**
 * Compares the whole hash, so another step of the same scene doesn't pass.
 */
const isAt = ({ page }: RunningProgram, place: string) => page.waitForURL(({ hash }) => hash === `#/poster/${place}`)

/** The typed name is lost if the frame is reloaded, which shows that it wasn't. */
const nameField = (program: RunningProgram) => poster(program).getByLabel('店铺或商品名')

journey('neither a project that opens late nor another scene or step takes the posters away', async ({ program }) => {
  const { page, cloud } = program
  // Held from before the sign-in, so the posters are opened while the project is still loading.
  const late = cloud.order({ do: 'delay', path: '/v1/creation/models' })
  await program.signIn()
  await late.met
  await openPosters(program, 'moments')
  await nameField(program).fill('禾田烘焙')
  late.end()
  const hasProject = () => cloud.requests.some(({ method, path }) => method === 'POST' && path.endsWith('/projects'))
  // This request shows that the delayed opening has gone on; only then can it have taken the
  // posters away.
  await expect.poll(hasProject).toBe(true)
  await openPosters(program, 'activity')
  await poster(program).getByRole('heading', { name: '活动海报' }).waitFor()
  // Without a poster the page shows the first step instead, and the URL changes accordingly.
  await openPosters(program, 'moments', 'adjust')
  await poster(program).getByText('先完成创作设置并生成海报。').waitFor()
  await isAt(program, 'moments/setup')
  await expect.poll(() => nameField(program).inputValue()).toBe('禾田烘焙')

  // Other screens still open the project whose loading was delayed.
  await goTo(program, '数字人视频')
  await page.getByRole('button', { name: '新建项目' }).waitFor()
})

hurriedJourney('a paid poster comes although its answer was lost, and only to who ordered it', async ({ program }) => {
  const { cloud } = program
  await openPosters(program, 'moments')
  await nameField(program).fill('禾田烘焙')
  // The cloud carries out the order, but its answer never arrives, so the page must find the
  // poster in another way.
  cloud.order({ do: 'lose', when: 'after', path: '/v1/posters/jobs' })
  await pressPoster(program, '生成 1 张海报')
  await isAt(program, 'moments/adjust')
  await poster(program).locator('svg image').first().waitFor({ state: 'attached' })
  // One charge means that the lost answer didn't lead to a second order.
  expect(cloud.counts.chargesByKind).toEqual({ poster: 1 })

  await program.call('logout')
  await program.signIn('13800000002')
  await openPosters(program, 'moments')
  // The next account must not see the shop name that the first one typed.
  await expect.poll(() => nameField(program).inputValue()).toBe('')
})

hurriedJourney(
  'all workshops open from the first screen; posters are made while their user is elsewhere, and wait for him',
  async ({ program }) => {
    const { cloud, page } = program
    const open = page.getByRole('navigation', { name: '主导航' }).locator('[aria-current="location"]')
    for (const workshop of ['海报获客', '商品海报', '活动海报', '朋友圈海报']) {
      await goTo(program, workshop)
      const title = workshop === '海报获客' ? '海报复刻' : workshop
      await poster(program).getByRole('heading', { level: 1, name: title }).waitFor()
      // Two entries are marked as open, the group and the workshop in it. The group's own entry
      // opens 海报复刻.
      expect(await open.allTextContents()).toEqual(['海报获客', title])
    }
    // The workspace was reached by the menu here, not by openPosters, which would have done this.
    await hurryPosters(program)
    await nameField(program).fill('禾田烘焙')
    const first = cloud.order({ do: 'delay', method: 'POST', path: '/v1/posters/jobs' })
    await pressPoster(program, '生成 1 张海报')
    await first.met
    // Another project remounts most of the page.
    await goTo(program, '商品视频')
    await page.waitForURL(/#\/product-video/)
    first.end()
    // The order is completed and charged once although its page isn't on the screen.
    await expect.poll(() => cloud.counts.chargesByKind.poster).toBe(1)
    await goTo(program, '海报获客')
    // He returns to the step he left; the finished poster waits in the next one and doesn't pull
    // him there.
    await isAt(program, 'moments/setup')
    await goTo(program, '生成与调整')
    await poster(program).locator('svg image').first().waitFor({ state: 'attached' })
    await goTo(program, '创作设置')
    await expect.poll(() => nameField(program).inputValue()).toBe('禾田烘焙')

    // The user leaves the scene at the moment when the page goes to the next step.
    const plan = cloud.order({ do: 'delay', method: 'POST', path: '/v1/posters/plans' })
    // Both clicks happen in one call, so nothing can come between them. The link is in the parent
    // document because the button's page is in the frame.
    await posterButton(program, '生成 1 张海报').evaluate((press: HTMLButtonElement) => {
      press.click()
      window.parent.document.querySelector<HTMLElement>('a[href$="#/poster/remake/setup"]')?.click()
    })
    // Proves that the first click did start the work, before the checks that the second one
    // decides where the user is.
    await plan.met
    await poster(program).getByRole('heading', { name: '海报复刻' }).waitFor()
    await isAt(program, 'remake/setup')
    plan.end()
  },
)
