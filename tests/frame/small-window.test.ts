/*
 * Measures the interface in windows of several sizes: whether headings and controls can be
 * reached, whether the button to the next step is in view, and whether the cards of the first
 * screen hold their text. The layout is judged by functions that run in the page and are polled
 * until they give the expected result, so it may settle first, and a failure names the culprits.
 * The last test follows the focus and the sidebar's scroll position instead.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { journey } from '../support/journey-shared.ts'
import { addSample } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'
import { audit, barriers } from '../tools/audit.ts'
import { sizes } from '../tools/pictures.ts'

const navigation = (page: Page) => page.getByRole('navigation', { name: '主导航' })
const focused = (page: Page) => page.evaluate(() => document.activeElement?.textContent)

/**
 * `prepare` runs after the sign-in, which its requests need, and before the step is opened, so
 * that the step finds what it has created.
 */
async function openVoiceStep({ page, signIn }: RunningProgram, prepare: () => Promise<unknown>) {
  await page.setViewportSize({ width: 1000, height: 700 })
  await signIn()
  await prepare()
  await navigation(page).getByText('数字人视频').click()
  await navigation(page).getByText('配音合成').click()
  await page.getByRole('textbox', { name: '配音文案' }).waitFor()
}

/** The heading and controls of the work area that are outside the window or covered. Items of lists may be. */
const outOfReach = (page: Page, which = 'h1, button, a, input, summary') =>
  page.locator(`main :is(${which}):not(ul *, .media-grid *):visible`).evaluateAll(all =>
    all
      .filter(control => {
        // A control counts as reachable if the topmost element at three points of its middle line
        // is the control or lies in it. With left 100, right 300, top 40 and bottom 80 these are
        // (106, 60), (200, 60) and (294, 60). A point outside the window gives null, which
        // `contains` answers with false, so one hidden end is enough to report the control.
        const { left, right, top, bottom } = control.getBoundingClientRect()
        const isSeen = (x: number) => control.contains(document.elementFromPoint(x, (top + bottom) / 2))
        return control.checkVisibility() && ![left + 6, (left + right) / 2, right - 6].every(isSeen)
      })
      .map(control => control.ariaLabel ?? control.textContent),
  )

journey('in a small window nothing of the two steps is covered, by a download or a notice', async ({ program }) => {
  const { page, cloud } = program
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const ask = (path: string, body: object) => program.call('cloudRequest', { method: 'POST', path, body })
  await openVoiceStep(program, async () => {
    for (const name of ['甲', '乙', '丙', '丁', '戊', '己']) await addSample(program, 'voice', 'voice.wav', name)
    const [id, asset_id] = ['a'.repeat(32), await addSample(program, 'live_video', 'shop.mp4')]
    await ask('/v1/creation/projects', { id, mode: 'creative', name: '新品' })
    // Names version 1, so it has to be the first change after the project is created.
    await ask(`/v1/creation/projects/${id}/source`, { expected_version: 1, asset_id })
  })
  await page.getByRole('link', { name: '我的作品' }).click()
  await press('下载新品')
  await press('确认下载')
  await page.getByText('下载完成').waitFor()
  await page.goBack()

  await page.getByRole('textbox', { name: '配音文案' }).click()
  await page.keyboard.insertText('今天的面包刚刚出炉。')
  await press('甲')
  // A malformed answer counts as a network failure: the job is queried again.
  const broken = cloud.order({
    do: 'answer',
    when: 'before',
    path: '/v1/jobs/<id>',
    status: 200,
    body: {},
    times: 'all',
  })
  await press('生成配音')
  await page.getByRole('dialog').getByRole('alert').getByText('暂时无法获取进度').waitFor()
  broken.end()
  // `hover` waits until the sentence is visible and takes the pointer, so the notice is there when
  // the controls are measured.
  await page.getByText('生成完成', { exact: true }).hover()
  await expect.poll(() => outOfReach(page)).toEqual([])
  expect(await barriers(page)).toEqual([])

  await page.getByRole('link', { name: '前往生成数字人' }).click()
  await expect.poll(() => focused(page)).toBe('用你的形象，帮你出镜做视频。')
  await press('图片数字人')
  await page.getByRole('group', { name: '清晰度' }).waitFor()
  await press('满意，前往剪辑')
  await expect.poll(() => outOfReach(page)).toEqual([])
  expect(cloud.counts.charges).toBe(1)
})

/** The steps that fill the window, and the last button of each. */
const steps = [
  ['/copy', '满意，前往配音'],
  ['/voice', '生成配音'],
  ['/avatar', '满意，前往剪辑'],
  ['/effects', '下一步：标题与封面'],
  ['/cover', '生成封面'],
  ['/product-video', '下一步：AI导演'],
  ['/store-visit', '下一步：AI导演'],
  ['/creative', '生成短视频'],
  ['/replica', '生成动作迁移视频'],
  ['/live', '确认视频，前往特效包装'],
  ['/heartfelt', '确认文案，开始制作'],
  ['/heartfelt-make', '前往发布'],
] as const

journey('with larger letters on a small laptop the next button is in view', async ({ program }) => {
  const { page } = program
  // 1366 × 768 at 150 %.
  await page.setViewportSize({ width: 910, height: 512 })
  await program.signIn()
  for (const [route, next] of steps) {
    await page.evaluate(to => location.assign(to), `#${route}`)
    await page.locator('main').getByText(next, { exact: true }).waitFor()
    const faults = async () => [
      ...(await page.evaluate(audit)),
      ...(await outOfReach(page, 'h1, [role="tab"], .step-footer .button, .button.lg')),
      ...(await page.evaluate(() =>
        document.scrollingElement?.scrollHeight === innerHeight ? [] : ['two scrollbars'],
      )),
    ]
    await expect.poll(faults, { message: route }).toEqual([])
  }
})

journey('the first screen fills the window, and no card of it is too low for what it holds', async ({ program }) => {
  const { page } = program
  await program.signIn()
  const cards = page.getByRole('button', { name: /开始创作/ })
  await cards.first().waitFor()
  // A window 640 high is filled if some card ends below 592. A card whose content is higher than
  // its inner height is reported by its text.
  const measure = () =>
    cards.evaluateAll(all => ({
      isFilled: all.some(card => card.getBoundingClientRect().bottom > innerHeight - 48),
      overflowing: all.filter(card => card.scrollHeight > card.clientHeight).map(card => card.textContent),
    }))
  for (const size of [...sizes, { width: 1366, height: 640 }]) {
    await page.setViewportSize(size)
    await expect.poll(measure).toEqual({ isFilled: true, overflowing: [] })
  }
})

journey('a group of choices is one stop, and the sidebar stays where it was', async ({ program }) => {
  const { page, cloud } = program
  const voice = { id: 'v'.repeat(32), kind: 'voice', name: '小满', created_at: 0 }
  // An empty entry and a voice without a name precede the good one, which has to be listed all the
  // same.
  const body = [null, { ...voice, id: 'w'.repeat(32), name: null }, voice]
  cloud.order({ do: 'answer', when: 'before', method: 'GET', path: '/v1/assets', status: 200, body, times: 'all' })
  await openVoiceStep(program, async () => {})
  await page.getByRole('button', { name: '小满', exact: true }).waitFor()

  await page.getByRole('button', { name: '添加声音' }).focus()
  const stops = []
  for (const key of ['Tab', 'ArrowRight', 'ArrowDown', 'Space', 'Home', 'Tab', 'Shift+Tab']) {
    await page.keyboard.press(key)
    stops.push(await focused(page))
  }
  // `Tab` enters the group once and the arrows move within it. `Space` chooses 激动, `Home` only
  // moves the focus to 自然, and the next `Tab` leaves the group. `Shift+Tab` therefore comes back
  // to 激动, the chosen one, not to the one focused last.
  expect(stops).toEqual(['自然', '伤心', '激动', '激动', '自然', '更多声音调整', '激动'])

  await navigation(page).getByText('数字人', { exact: true }).click()
  await page.getByRole('button', { name: '生成数字人' }).waitFor()
  const offset = await navigation(page).evaluate(
    nav =>
      new Promise(resolve => {
        // Listening begins before the scroll, so its end can't be missed. Without anything to
        // scroll the event wouldn't come, and the promise would stay open.
        nav.addEventListener('scrollend', () => resolve(nav.scrollTop))
        nav.scrollTop = nav.scrollHeight
      }),
  )
  // Another project remounts the frame.
  await page.getByRole('button', { name: '图片数字人', exact: true }).click()
  await page.getByRole('button', { name: '生成图片数字人' }).waitFor()
  expect(await navigation(page).evaluate(nav => nav.scrollTop)).toBe(offset)
})
