/*
 * Opens the editor of a quick reply in the console's settings and saves pictures of what its
 * toolbar unfolds: font colours, custom colour, emojis and the image dialog. The steps build on
 * one another in a single reply, so their order matters. Nothing is asserted beyond the clicks and
 * waits; faults that `takePictures` reports are printed.
 */
import { test } from 'vitest'
import { startProgram } from '../support/program.ts'
import { savePicture, takePictures } from '../tools/pictures.ts'

test('look', { timeout: 400_000 }, async () => {
  const program = await startProgram()
  const { page, cloud } = program
  const look = async (name: string) => {
    await takePictures(program, undefined, (picture, width, faults) => {
      savePicture(`/tmp/mat-${name}-${width}.png`, picture)
      if (faults.length) console.log(name, width, faults.join('\n  '))
    })
    // The pictures come in widths of their own; the next step goes on at this size.
    await page.setViewportSize({ width: 1680, height: 978 })
  }
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first().click()
  try {
    await program.signIn()
    page.setDefaultTimeout(10_000)
    page.on('pageerror', error => console.log('ERROR', error.message.slice(0, 600)))
    await page.setViewportSize({ width: 1680, height: 978 })
    await page.getByRole('link', { name: 'AI客服' }).click()
    await press('设置')
    await press('顾客标签')
    await press('快捷回复')
    // Counted from 0, so this waits for the third row of the list.
    await page.getByRole('row').nth(2).waitFor()
    await press('添加快捷回复')
    await page.getByLabel('消息类型 1').selectOption('富文本')
    await page.getByRole('textbox', { name: '富文本内容' }).click()
    await page.keyboard.type('周六面包八折，欢迎来店里')
    await press('展开字体颜色')
    await look('palette')
    await page.getByRole('menuitem', { name: '自定义颜色' }).click()
    await look('color')
    await page.keyboard.press('Escape')
    await press('Emojis')
    await page.getByRole('button', { name: 'joy', exact: true }).waitFor()
    await look('emoji')
    await page.keyboard.press('Escape')
    await press('插入/编辑图片')
    await look('image')
    await page.keyboard.press('Escape')
  } finally {
    await program.stop()
  }
})
