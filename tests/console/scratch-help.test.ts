import { test } from 'vitest'
import { startProgram } from '../support/program.ts'
import { audit, barriers } from '../tools/audit.ts'

test('look', { timeout: 240_000 }, async () => {
  const program = await startProgram()
  const { page } = program
  const shot = async (name: string) => {
    await page.waitForTimeout(250)
    await page.screenshot({ path: `/tmp/help-w/s-${name}.png` })
    console.log(name, await page.evaluate(audit), await barriers(page))
  }
  try {
    await program.signIn()
    page.on('console', message => console.log('PAGE', message.text().slice(0, 300)))
    await page.setViewportSize({ width: 1680, height: 978 })
    await page.getByRole('link', { name: 'AI客服' }).click()
    await page.getByRole('button', { name: '帮助中心' }).waitFor()
    await shot('home')
    await page.getByRole('button', { name: '帮助中心' }).click()
    await page.getByRole('heading', { name: '从第一条咨询，到持续服务' }).waitFor()
    const nav = page.getByRole('navigation', { name: '帮助目录' })
    const sizes = [['1680', 1680, 978], ['1000', 1000, 700]] as const
    for (const [size, width, height] of sizes) {
      await page.setViewportSize({ width, height })
      await nav.getByRole('button', { name: /^开始使用/ }).click()
      await shot(`start-${size}`)
      await nav.getByRole('button', { name: /^渠道接入/ }).click()
      await shot(`channels-${size}`)
      await nav.getByRole('button', { name: '接入和管理渠道账号' }).click()
      await shot(`article-${size}`)
      await nav.getByRole('button', { name: /^自动化与触达/ }).click()
      await nav.getByRole('button', { name: '建一条自动化规则' }).click()
      await shot(`flow-${size}`)
      await nav.getByRole('button', { name: /^接口与数据推送/ }).click()
      await nav.getByRole('button', { name: '用API读取对话消息' }).click()
      await shot(`code-${size}`)
      const box = page.getByRole('searchbox', { name: '搜索帮助中心' })
      await box.fill('留资')
      await shot(`search-${size}`)
      await box.fill('没有这个')
      await shot(`none-${size}`)
      await box.press('Escape')
    }
    await page.getByRole('button', { name: '返回AI客服首页' }).click()
    for (const [size, width, height] of sizes) {
      await page.setViewportSize({ width, height })
      await page.getByRole('button', { name: '产品介绍' }).click()
      await shot(`intro-${size}`)
    }
  } finally {
    await program.stop()
  }
})
