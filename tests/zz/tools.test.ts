import { afterAll, expect, test } from 'vitest'
import { join } from 'node:path'
import { samples, startProgram, type RunningProgram } from '../support/program.ts'

let program: RunningProgram
afterAll(() => program?.stop())
const shot = async (page: import('playwright-core').Page, name: string) => page.screenshot({ path: `/tmp/tools-${name}.png` })

test('tools', async () => {
  program = await startProgram()
  await program.signIn()
  await program.page.setViewportSize({ width: 1680, height: 978 }).catch(() => {})
  await program.page.getByRole('link', { name: '生意帮手' }).first().click().catch(async () => {
    await program.page.getByText('生意帮手').first().click()
  })
  const page = await program.helperPage()
  page.on('pageerror', e => console.log('pageerror', e))
  const composer = page.getByLabel('消息')
  await composer.waitFor()
  const done = async () => {
    await page.waitForTimeout(800)
    await expect.poll(() => page.getByRole('button', { name: '停止' }).count(), { timeout: 40000 }).toBe(0)
    await page.waitForTimeout(300)
  }
  const ask = async (text: string, name: string) => {
    await composer.fill(text)
    await composer.press('Enter')
    await done()
    await shot(page, name)
    console.log(name, '\n', (await page.locator('main, body').first().innerText()).slice(-1500))
  }
  await ask('你好', 'hello')
  await ask('帮我搜索最新的奶油价格', 'search')
  await page.locator('input[type=file]').first().setInputFiles(join(samples, 'cake-sales.xlsx'))
  await page.waitForTimeout(1000)
  await ask('这周卖得怎么样', 'sales')
  await composer.fill('帮我做个中秋活动')
  await composer.press('Enter')
  await page.getByText('带来新客').first().waitFor()
  await shot(page, 'question')
  program.cloud.order({ do: 'say', replies: [{ text: '我来合并。', calls: [{ name: 'bash', input: { command: 'ls -la && cat attachments/*.csv', purpose: '看看工作文件夹里有什么' } }] }, { text: '好了。' }] })
})
