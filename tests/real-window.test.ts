import { readFileSync, readlinkSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { skipWithReason } from '#platform/shell/chromium/windows/fixture.ts'
import { startOnScreen } from './support/screen.ts'

test('in an ordinary user’s real window the browser doesn’t show through', async ({ skip }) => {
  const started = await startOnScreen()
  if (typeof started === 'string') return skipWithReason(skip, started)
  onTestFinished(async () => void (await started.stop()))
  const { program, screen } = started
  const { page } = program
  const { xdotool } = screen
  const browser = await page.context().newCDPSession(page)
  const window = () => screen.window('Morvia AI')
  async function pointAt(target: Locator, part: 'middle' | 'foot' = 'middle') {
    const { x = 0, y = 0, width = 0, height = 0 } = (await target.boundingBox()) ?? {}
    const point = [x + width / 2, y + (part === 'foot' ? height - 20 : height / 2)]
    xdotool('mousemove', '--window', window().id, ...point.map(Math.round))
  }

  const pid = readlinkSync(join(program.userData, 'chromium/SingletonLock')).split('-').at(-1)
  expect(readFileSync(`/proc/${pid}/cmdline`, 'utf8')).not.toContain('--no-sandbox')
  await expect.poll(() => window().isShown).toBe(true)
  xdotool('windowfocus', '--sync', window().id)

  // "Back" can't leave the first screen.
  const history = async () => (await browser.send('Page.getNavigationHistory')).entries.map(({ url }) => url)
  await expect.poll(async () => (await history()).filter(url => !url.includes('/r/builtin/'))).toEqual([])

  await page.getByRole('button', { name: '我已知晓，继续' }).click()
  // The browser shows no bar above the page.
  await expect.poll(async () => (await page.evaluate(() => innerHeight)) === window().area[3]).toBe(true)

  await page.getByText('验证码登录').click()
  const phone = page.getByLabel('手机号')
  await phone.click()
  // In a browser the first three would open its own dialogs and take the focus.
  xdotool('key', 'ctrl+p', 'ctrl+f', 'F7', '1', '3', '8')
  await expect.poll(() => phone.inputValue()).toBe('138')

  // The context menu is the program's own; its last item selects all.
  await pointAt(phone)
  xdotool('click', 3)
  await pointAt(page.locator('html > :popover-open'), 'foot')
  xdotool('click', 1)
  await expect.poll(() => page.evaluate(() => String(getSelection()))).toBe('138')

  // A hovered link has an invalid URL, so that the browser shows no status bubble, but it still works.
  await program.signIn()
  const link = page.getByRole('link', { name: '我的作品' })
  // The sidebar remounts when the first project opens, so the mouse has to hover the link again.
  const isReadable = () =>
    pointAt(link).then(async () => URL.canParse((await link.getAttribute('href')) ?? '', page.url()))
  await expect.poll(isReadable, { interval: 200 }).toBe(false)
  const follow = () => pointAt(link).then(() => xdotool('click', 1) + page.url())
  await expect.poll(follow, { interval: 200 }).toContain('#/my-videos')
})
