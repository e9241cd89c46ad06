import { readdirSync, readFileSync, readlinkSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { skipWithReason } from '#platform/shell/chromium/windows/fixture.ts'
import { openSettings } from './console/moves.ts'
import { openPosters, poster } from './posters/moves.ts'
import { button, press, said } from './support/moves.ts'
import { startOnScreen } from './support/screen.ts'

/** The files below a folder that contain one of these texts. */
const filesWith = (folder: string, texts: string[]) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => join(entry.parentPath, entry.name))
    .filter(path => {
      const content = readFileSync(path)
      return texts.some(text => content.includes(text) || content.includes(Buffer.from(text, 'utf16le')))
    })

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

  // What is typed from here on must not stand in the browser's files at the end.
  const number = '13812345678'
  xdotool('type', number)
  await button(program, '获取验证码').click()
  await expect.poll(() => program.codeOf(number)).not.toBe('')
  await page.locator('[aria-label^="短信验证码"]:enabled:focus').waitFor()
  xdotool('type', program.codeOf(number))
  await press(program, '跳过引导')

  await openSettings(program, 'Webhooks')
  await press(program, '添加 Webhook')
  const editor = page.getByRole('dialog', { name: '添加 Webhook' })
  await editor.getByLabel('订阅事件').selectOption('顾客成为客资')
  await editor.getByLabel('推送平台').selectOption('销售易')
  const field = (label: string) => editor.getByLabel(label, { exact: true })
  const others = ['用户名', '密码', 'Security Token', 'URI', '业务类型']
  for (const [index, label] of others.entries()) await field(label).fill(String(index + 1))
  for (const label of ['渠道', '渠道账号']) {
    await field(`${label}销售易字段`).fill(label)
    await field(`${label}销售易字段ID`).fill(label)
  }
  const typed = { 名称: 'crm-1', 'Client ID': 'shop-4711', 'Client Secret': 'secret-0815' }
  for (const [label, text] of Object.entries(typed)) {
    await field(label).click()
    xdotool('type', text)
    await expect.poll(() => field(label).inputValue()).toBe(text)
  }
  await editor.getByRole('button', { name: '确定' }).click()
  await said(program, '已保存')
  // The browser would offer to save the keys when the page loads something after their fields have gone.
  await page.evaluate(async () => {
    for (let frame = 0; frame < 30; frame++) {
      await fetch(location.pathname)
      await new Promise(requestAnimationFrame)
    }
  })

  // A hovered link has an invalid URL, so that the browser shows no status bubble, but it still works.
  const link = page.getByRole('link', { name: '我的作品' })
  // The sidebar remounts when the first project opens, so the mouse has to hover the link again.
  const isReadable = () =>
    pointAt(link).then(async () => URL.canParse((await link.getAttribute('href')) ?? '', page.url()))
  await expect.poll(isReadable, { interval: 200 }).toBe(false)
  const follow = () => pointAt(link).then(() => xdotool('click', 1) + page.url())
  await expect.poll(follow, { interval: 200 }).toContain('#/my-videos')

  // The program stores this draft itself, but the browser mustn't.
  await openPosters(program, 'product')
  const product = poster(program).getByLabel('商品名称')
  await product.click()
  xdotool('type', 'bread-0042')
  await expect.poll(() => product.inputValue()).toBe('bread-0042')
  // Leaving a page makes the browser store what stands in its fields, some seconds later.
  await page.evaluate(() => location.assign('#/account'))
  const browserFiles = join(program.userData, 'chromium')
  await expect.poll(() => filesWith(browserFiles, ['#/account']), { interval: 200 }).not.toEqual([])

  process.kill(program.pid ?? 0, 'SIGTERM')
  await program.ended
  expect(filesWith(program.userData, [number, ...Object.values(typed)])).toEqual([])
  expect(filesWith(browserFiles, ['bread-0042'])).toEqual([])
})
