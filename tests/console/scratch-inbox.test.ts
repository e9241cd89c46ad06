import { test } from 'vitest'
import { startProgram } from '../support/program.ts'

test('look', { timeout: 180_000 }, async () => {
  const program = await startProgram()
  try {
    await program.signIn()
    const { page } = program
    page.on('console', message => console.log('PAGE', message.text().slice(0, 400)))
    page.on('pageerror', error => console.log('ERROR', error.message.slice(0, 600)))
    await page.setViewportSize({ width: 1680, height: 978 })
    await page.getByRole('link', { name: 'AI客服' }).click()
    await page.getByRole('button', { name: '对话', exact: true }).click()
    await page.locator('.inbox .rows li').first().waitFor()
    await page.screenshot({ path: '/tmp/in1.png' })
    await page.locator('.inbox .rows li button').first().click()
    await page.locator('.thread li').first().waitFor()
    await page.waitForTimeout(800)
    await page.screenshot({ path: '/tmp/in2.png' })
    await page.setViewportSize({ width: 1000, height: 700 })
    await page.waitForTimeout(500)
    await page.screenshot({ path: '/tmp/in3.png' })
    await page.getByRole('button', { name: '显示分组' }).click()
    await page.waitForTimeout(300)
    await page.screenshot({ path: '/tmp/in4.png' })
  } finally {
    await program.stop()
  }
})
