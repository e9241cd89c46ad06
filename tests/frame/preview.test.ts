import { expect } from 'vitest'
import { address, browserJourney } from './browser.ts'

browserJourney('an ordinary browser opens the interface and says what needs the program', async ({ page }) => {
  const errors: Error[] = []
  page.on('pageerror', error => errors.push(error))
  await page.route('https://api.morvia.example/v1/support/entries*', route => route.fulfill({ json: { items: [] } }))
  await page.goto(`${address}index.html`)
  await page.getByText('今天，想创作什么内容？').waitFor()
  const me = page.getByRole('button', { name: '我的' })

  for (const [entry, sentence] of [
    ['检查更新', '请在桌面客户端检查更新'],
    ['我的资料', '请登录后管理上下文。'],
    ['账号信息', '请在桌面客户端登录后查看账号信息。'],
  ] as const) {
    await me.click()
    await page.getByRole('menu').getByText('界面预览').waitFor()
    await page.getByRole('menuitem', { name: entry }).click()
    await page.getByText(sentence, { exact: true }).waitFor()
  }
  expect(await page.title()).toContain('Morvia AI')
  expect(errors).toEqual([])
})
