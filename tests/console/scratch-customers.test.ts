import { test } from 'vitest'
import { startProgram } from '../support/program.ts'
import { savePicture, takePictures } from '../tools/pictures.ts'

test('look', { timeout: 300_000 }, async () => {
  const program = await startProgram()
  const look = (name: string) =>
    takePictures(program, undefined, (picture, width, faults) => {
      savePicture(`/tmp/customers-${name}-${width}.png`, picture)
      if (faults.length) console.log(name, width, faults.join('\n  '))
    })
  try {
    await program.signIn()
    const { page } = program
    page.setDefaultTimeout(10_000)
    page.on('console', message => console.log('PAGE', message.text().slice(0, 400)))
    page.on('pageerror', error => console.log('ERROR', error.message.slice(0, 600)))
    await page.setViewportSize({ width: 1680, height: 978 })
    await page.getByRole('link', { name: 'AI客服' }).click()
    await page.getByRole('button', { name: '顾客', exact: true }).click()
    await page.locator('.record-table tbody tr').first().waitFor()
    await look('list')
    await page.setViewportSize({ width: 1680, height: 978 })
    await page.getByRole('button', { name: '过滤选项' }).click()
    await page.getByRole('button', { name: '添加条件' }).click()
    await page.getByRole('button', { name: '筛选', exact: true }).click()
    await look('filter')
    await page.keyboard.press('Escape')
    await page.getByRole('button', { name: '列设置' }).click()
    await look('columns')
    await page.keyboard.press('Escape')
    await page.locator('.record-table tbody tr').nth(2).click()
    await page.getByText('访问信息').waitFor()
    await look('open')
    await page.getByRole('button', { name: '添加标签' }).click()
    await look('tags')
    await page.keyboard.press('Escape')
    await page.getByRole('button', { name: '对话记录' }).click()
    await page.waitForTimeout(500)
    await look('history')
  } finally {
    await program.stop()
  }
})
