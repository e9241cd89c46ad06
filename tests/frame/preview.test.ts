/*
 * Opens the interface in a plain browser page, without the desktop program, and checks that its
 * screens load and that what needs the program says so in a sentence. Support requests to the
 * cloud are answered by the test itself. Script errors are gathered from before the first load and
 * judged after the last step, so one on any visited screen fails the test.
 */
import { expect } from 'vitest'
import { productionApiOrigin } from '#common/product.ts'
import { chooseInMenu } from '../support/moves.ts'
import { address, browserJourney } from './browser.ts'

const url = 'https://work.weixin.qq.com/kfid/kfc-example'
const items = ['presales', 'aftersales'].map(role => ({ role, available: true, url }))

browserJourney('an ordinary browser opens the interface and says what needs the program', async ({ page }) => {
  const errors: Error[] = []
  page.on('pageerror', error => errors.push(error))
  // Has to be set before the first `goto`. URLs with `/qr/` get a picture from the disk, the
  // others the JSON list of both `items`.
  await page.route(`${productionApiOrigin}/v1/support/**`, route =>
    route.fulfill(route.request().url().includes('/qr/') ? { path: 'icons/morvia-desktop.png' } : { json: { items } }),
  )
  await page.goto(`${address}index.html`)
  await page.getByRole('button', { name: '界面预览' }).waitFor()
  await expect.poll(() => page.title()).toBe('Morvia AI — 桌面内容创作工作台')
  for (const name of ['直播获客', '海报获客', '公号获客', 'AI客服', '生意帮手', '工作台']) {
    await page.locator('.side .row', { hasText: name }).first().click()
  }

  for (const [path, sentence] of [
    ['heartfelt', '请使用已登录的Morvia桌面客户端连接云端'],
    ['heartfelt-make', '请先在前一步骤选择确认文案。'],
    ['business-helper', '请在Morvia桌面客户端使用生意帮手'],
    ['mentor', '请使用支持完整导师工作区的桌面客户端'],
  ] as const) {
    await page.goto(`${address}index.html#/${path}`)
    await page.getByText(sentence).waitFor()
  }
  await page.goto(`${address}index.html#/`)
  for (const [entry, sentence] of [
    ['检查更新', '请在桌面客户端检查更新'],
    ['我的资料', '请登录后管理上下文。'],
    ['账号信息', '请在桌面客户端登录后查看账号信息。'],
  ] as const) {
    await chooseInMenu(page, entry)
    await page.getByText(sentence, { exact: true }).waitFor()
  }

  await page.goto(`${address}index.html#/poster/banner/setup`)
  // `banner` is replaced by `product` after the page has opened, so the address is waited for, not
  // read once.
  await page.waitForURL(({ hash }) => hash === '#/poster/product/setup')
  await page.goto(`${address}index.html#/nowhere`)
  await page.getByRole('link', { name: 'Go home' }).click()

  // Customer service works without an account: the page loads it from the cloud itself.
  await chooseInMenu(page, '联系客服')
  await page.locator(`img[src^="${productionApiOrigin}/v1/support/qr/aftersales.png"]`).waitFor()
  expect(errors).toEqual([])
})
