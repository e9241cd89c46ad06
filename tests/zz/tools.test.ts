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
  await ask('帮我搜索最新的奶油价格', 'search')
  await composer.fill('帮我做个中秋活动')
  await composer.press('Enter')
  await page.getByText('带来新客').first().waitFor()
  await page.getByText('请回老客').first().click()
  await page.waitForTimeout(300)
  await done()
  await shot(page, 'plan')
  await ask('备货怎么算', 'stock')
  program.cloud.order({ do: 'say', replies: [{ text: '我来合并。', calls: [{ name: 'bash', input: { command: 'ls -la && cat attachments/*.csv', purpose: '看看工作文件夹里有什么' } }] }, { text: '好了。' }] })
  await composer.fill('合并表格')
  await composer.press('Enter')
  await page.getByText('看看工作文件夹里有什么').first().waitFor()
  await page.waitForTimeout(300)
  await shot(page, 'approval')
  await page.getByRole('button', { name: /不允许|拒绝|不同意|不/ }).first().click()
  await done()
  await shot(page, 'refused')
})
