import { expect, onTestFinished, test } from 'vitest'
import { skipWithReason } from '#platform/shell/chromium/windows/fixture.ts'
import { chooseInMenu } from '../support/moves.ts'
import { startOnScreen } from '../support/screen.ts'

test('in a real window the helper covers its place at any zoom, and has the keyboard whenever the user returns', async ({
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
  // Playwright would keep from the page that its window has lost the keyboard.
  const browser = await page.context().newCDPSession(page)
  await browser.send('Emulation.setFocusEmulationEnabled', { enabled: false })
  xdotool('windowactivate', '--sync', window().id)
  await started.zoom(125)
  // The pointer rests on the sidebar, as after the click that opens the screen.
  xdotool('mousemove', '--window', window().id, 20, 400)
  const entry = page.getByRole('link', { name: '生意帮手' })
  await entry.click()
  const helper = await program.helperPage()
  const composer = helper.getByLabel('消息')
  await composer.waitFor()
  const hasKeyboard = () => expect.poll(() => helper.evaluate(() => document.hasFocus())).toBe(true)
  let text = ''
  async function type(more: string) {
    await hasKeyboard()
    xdotool('type', more)
    text += more
    await expect.poll(() => composer.inputValue()).toBe(text)
  }
  await type('abc')

  // He looks at another program, and minimises the window.
  xdotool('windowminimize', '--sync', window().id)
  await expect.poll(() => helper.evaluate(() => document.hasFocus())).toBe(false)
  xdotool('windowactivate', '--sync', window().id)
  await type('de')
  // He copies a text from it for another screen.
  await composer.blur()
  await helper.evaluate(() => getSelection()?.selectAllChildren(document.body))
  await page.getByRole('link', { name: '我的作品' }).click()
  await page.getByRole('main').getByRole('heading', { name: '我的作品' }).waitFor()
  await entry.click()
  await type('fg')
  // The browser's own shortcuts do nothing there, and those that zoom enlarge the whole window.
  xdotool('key', 'ctrl+p', 'ctrl+plus')
  await expect.poll(() => helper.evaluate(() => devicePixelRatio)).toBeCloseTo(1.5)

  const place = page.getByRole('region', { name: '生意帮手' })
  for (const percent of [80, 150, 100]) {
    await started.zoom(percent)
    const size = async () => {
      const { width = 0, height = 0 } = (await place.boundingBox()) ?? {}
      const covered = await helper.evaluate(() => [innerWidth, innerHeight])
      return Math.max(...[width, height].map((length, at) => Math.abs(length - (covered[at] ?? 0))))
    }
    await expect.poll(size, { message: `at ${percent} %` }).toBeLessThanOrEqual(1)
  }

  // A menu of the window lies above it, and a press in the view closes it.
  const { x = 0, y = 0, width = 0 } = (await place.boundingBox()) ?? {}
  await page.getByRole('button', { name: /我的/ }).last().click()
  await page.getByRole('menu').waitFor()
  xdotool('mousemove', '--window', window().id, Math.round(x + width - 40), Math.round(y + 100))
  // At first a press counts as the second one of a double click on its button.
  const press = () => xdotool('click', 1) || page.getByRole('menu').count()
  await expect.poll(press, { interval: 600 }).toBe(0)
  // So does a press in its text field with the program's own menu, and the field keeps the keyboard.
  xdotool('mousemove', '--window', window().id, 300, 15, 'click', 1, 'key', 'Alt_L')
  const menu = page.locator('html > [role=menu]:popover-open')
  await menu.waitFor()
  const field = await composer.boundingBox()
  xdotool('mousemove', '--window', window().id, Math.round((field?.x ?? 0) + 200), Math.round((field?.y ?? 0) + 9))
  xdotool('click', 1)
  await menu.waitFor({ state: 'detached' })
  await type('i')

  // Text can be selected by the very press that brings the keyboard into the view.
  xdotool('mousemove', '--window', window().id, 300, 15, 'click', 1)
  await expect.poll(() => helper.evaluate(() => document.hasFocus())).toBe(false)
  const heading = (await helper.getByText('让我帮你打理生意').boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
  const moveTo = (part: number) => {
    const point = [heading.x + heading.width * part, heading.y + heading.height / 2].map(Math.round)
    return ['mousemove', '--window', window().id, ...point]
  }
  xdotool(...moveTo(0.02), 'mousedown', 1)
  for (const part of [0.2, 0.8, 0.98]) xdotool(...moveTo(part))
  xdotool('mouseup', 1)
  await expect.poll(() => helper.evaluate(() => String(getSelection()))).toContain('帮你打理')

  // It gives the keyboard back when the user leaves it.
  await chooseInMenu(page, '我的资料')
  await page.getByLabel('IP 名称').click()
  xdotool('type', 'ghi')
  await expect.poll(() => page.getByLabel('IP 名称').inputValue()).toBe('ghi')
})
