/*
 * Takes pictures of the console's home page, help centre, contact dialog and product introduction,
 * and logs what the audits report for each. Help and introduction are gone through at two window
 * sizes on one shared page. Nothing is asserted, so the results are for reading.
 */
import { test } from 'vitest'
import { startProgram } from '../support/program.ts'
import { audit, barriers } from '../tools/audit.ts'

test('look', { timeout: 240_000 }, async () => {
  const program = await startProgram()
  const { page } = program
  // The short pause lets the page settle before the picture. evaluate runs audit inside the page,
  // so that function can't use variables from its own module.
  const shot = async (name: string) => {
    await page.waitForTimeout(250)
    await page.screenshot({ path: `/tmp/help-w/t-${name}.png` })
    console.log(name, await page.evaluate(audit), await barriers(page))
  }
  try {
    await program.signIn()
    page.on('console', message => console.log('PAGE', message.text().slice(0, 300)))
    await page.setViewportSize({ width: 1680, height: 978 })
    await page.getByRole('link', { name: 'AI客服' }).click()
    const tile = page.getByRole('button', { name: /查看接入/ }).first()
    await tile.scrollIntoViewIfNeeded()
    // The wheel scrolls whatever lies under the pointer, so the pointer is moved over the content
    // first.
    await page.mouse.move(600, 600)
    await page.mouse.wheel(0, 3000)
    await shot('home')
    await page.getByRole('button', { name: '帮助中心' }).click()
    const nav = page.getByRole('navigation', { name: '帮助目录' })
    const box = page.getByRole('searchbox', { name: '搜索帮助中心' })
    // The size is part of the picture's name, as in channels-1000, so the second round doesn't
    // overwrite the first.
    for (const [size, width, height] of [['1680', 1680, 978], ['1000', 1000, 700]] as const) {
      await page.setViewportSize({ width, height })
      await nav.getByRole('button', { name: /^渠道接入/ }).click()
      await shot(`channels-${size}`)
      await nav.getByRole('button', { name: '挑选小红书卡片' }).click()
      await page.getByRole('button', { name: '打开功能页面' }).scrollIntoViewIfNeeded()
      await page.getByRole('region', { name: '帮助正文' }).evaluate(e => e.scrollTo(0, 9999))
      await shot(`end-${size}`)
      await box.fill('聚光')
      await shot(`search-${size}`)
      await box.fill('没有这个')
      await shot(`none-${size}`)
      // Ends the search, so the next round starts from the help directory again.
      await box.press('Escape')
    }
    await page.getByRole('button', { name: '人工客服' }).click()
    await shot('contact')
    await page.keyboard.press('Escape')
    await page.getByRole('button', { name: '产品介绍' }).click()
    for (const [size, width, height] of [['1680', 1680, 978], ['1000', 1000, 700]] as const) {
      await page.setViewportSize({ width, height })
      await page.locator('.capabilities').evaluate(e => e.scrollIntoView())
      await shot(`intro-${size}`)
      // nth counts from zero, so this is the third article.
      await page.locator('.capabilities article').nth(2).evaluate(e => e.scrollIntoView())
      await shot(`intro2-${size}`)
    }
  } finally {
    await program.stop()
  }
})
