import type { Locator } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { skipWithReason } from '#platform/shell/chromium/windows/fixture.ts'
import { chooseInMenu } from '../support/moves.ts'
import { startOnScreen } from '../support/screen.ts'

test('in a real window the helper covers its place at any zoom, keeps the keyboard, and gives way to a dialog', async ({
  skip,
}) => {
  const started = await startOnScreen({ managed: true })
  if (typeof started === 'string') return skipWithReason(skip, started)
  onTestFinished(async () => void (await started.stop()))
  const { program, screen } = started
  const { page } = program
  const { xdotool } = screen
  await program.signIn()
  const window = () => screen.window('Morvia AI')
  await expect.poll(() => window().isShown).toBe(true)
  xdotool('windowfocus', '--sync', window().id)
  // The helper's letters are as large as the window's from the start.
  await started.zoom(125)
  // The pointer rests on the main window's sidebar, as after the click that opens the screen.
  const restOnSidebar = () => xdotool('mousemove', '--window', window().id, 20, 400)
  restOnSidebar()
  await page.getByRole('link', { name: '生意帮手' }).click()
  const helper = await program.helperPage()
  const composer = helper.getByLabel('消息')
  await composer.waitFor()
  const title = await helper.title()
  const view = () => screen.window(title)
  await expect.poll(() => xdotool('getwindowfocus', '-f')).toBe(view().id)
  xdotool('type', 'abc')
  await expect.poll(() => composer.inputValue()).toBe('abc')
  expect(await helper.evaluate(() => devicePixelRatio)).toBeCloseTo(1.25)

  // Later it gets the keyboard by a click.
  xdotool('windowfocus', '--sync', window().id)
  const { x = 0, y = 0, width = 0, height = 0 } = (await composer.boundingBox()) ?? {}
  const at = [x + width / 2, y + height / 2].map(length => Math.round(length * 1.25))
  xdotool('mousemove', '--window', view().id, ...at)
  xdotool('click', 1)
  restOnSidebar()
  xdotool('type', 'def')
  await expect.poll(() => composer.inputValue()).toBe('abcdef')
  // There the zoom keys enlarge its letters, and the browser's other shortcuts do nothing.
  xdotool('key', 'ctrl+p', 'ctrl+plus')
  await expect.poll(() => helper.evaluate(() => devicePixelRatio)).toBeCloseTo(1.5)

  // The view follows at once when the user zooms the page, and covers its place to the pixel.
  const uncovered = async () => {
    const place = program.page.getByRole('region', { name: '生意帮手' })
    const [wanted, covered] = [await areaOf(place, window()), view().area]
    return Math.max(...wanted.map((length, at) => Math.abs(length - (covered[at] ?? 0))))
  }
  const entry = page.getByRole('link', { name: '我的作品' })
  const tooltip = helper.locator('#morvia-shell-navigation-tooltip')
  for (const percent of [80, 150, 100]) {
    await started.zoom(percent)
    await expect.poll(uncovered, { message: `at ${percent} %` }).toBeLessThanOrEqual(1)
    // The sidebar's tooltips are drawn in the view, each beside its entry.
    await entry.hover()
    const beside = async () => (await middleOf(tooltip, view())) - (await middleOf(entry, window()))
    await expect.poll(beside, { message: `at ${percent} %` }).toBeCloseTo(0, -1)
  }

  // A menu stays open until an entry is pressed. Playwright would keep from the page that each press takes its focus.
  const browser = await helper.context().newCDPSession(helper)
  await browser.send('Emulation.setFocusEmulationEnabled', { enabled: false })
  const permission = helper.getByRole('button', { name: '帮手的权限' })
  for (const target of [permission, helper.getByRole('menuitem', { name: '只看不改' })]) {
    await target.waitFor()
    const [left = 0, top = 0, width = 0, height = 0] = await areaOf(target, view())
    xdotool('mousemove', Math.round(left + width / 2), Math.round(top + height / 2))
    xdotool('click', 1)
  }
  await permission.getByText('只看不改').waitFor()

  await page.getByRole('button', { name: /我的/ }).last().click()
  await expect.poll(() => view().isShown).toBe(false)
  await page.keyboard.press('Escape')
  await expect.poll(() => view().isShown).toBe(true)
  expect(xdotool('getwindowfocus', '-f')).toBe(window().id)

  // It gives the keyboard back when the user leaves it.
  xdotool('windowfocus', '--sync', view().id)
  await chooseInMenu(page, '我的资料')
  await page.getByLabel('IP 名称').click()
  xdotool('type', 'ghi')
  await expect.poll(() => page.getByLabel('IP 名称').inputValue()).toBe('ghi')

  // The next start has the last zoom from its first moment.
  await started.zoom(150)
  await program.restart()
  await program.signIn()
  await program.page.evaluate(() => location.assign('#/business-helper'))
  await expect.poll(uncovered).toBeLessThanOrEqual(1)
})

/** The area of an element on the screen, in screen pixels. */
async function areaOf(element: Locator, { area: [left = 0, top = 0] }: { area: number[] }) {
  const lengths = await element.evaluate(shown => {
    const { x, y, width, height } = shown.getBoundingClientRect()
    return [x, y, width, height].map(length => length * devicePixelRatio)
  })
  return lengths.map((length, at) => length + ([left, top][at] ?? 0))
}

async function middleOf(element: Locator, window: { area: number[] }) {
  const [, y = 0, , height = 0] = await areaOf(element, window)
  return y + height / 2
}
