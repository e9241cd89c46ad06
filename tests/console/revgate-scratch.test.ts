/*
 * Walks one signed-in console through a double-clicked picture upload, the question about unsaved
 * changes, and a double-clicked send of a large file that is then saved back to disk. Request
 * counts and timings are printed to be read by a person, and the closing comparison of the two
 * files is the one assertion.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { journey, patient } from '../support/journey.ts'
import { button, press, said } from '../support/moves.ts'
import { samples } from '../support/program.ts'

const API = '/v1/private-customer'
journey('scratch', patient, async ({ program }) => {
  const { page, cloud, dialogs, home } = program
  await program.signIn()
  await page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, '设置')
  await press(program, '快捷回复')
  await press(program, '添加快捷回复')
  await page.getByPlaceholder('请输入标题').fill('新品上市')
  await page.getByLabel('消息类型 1').selectOption('图片')
  const choosing = page.waitForEvent('filechooser')
  await press(program, '选择图片')
  await (await choosing).setFiles(join(samples, 'photo.jpg'))
  // A second click could start a second upload. The number printed below shows how many went out.
  await button(program, '保存图片').dblclick()
  await button(program, '更换图片').waitFor()
  console.log(
    'uploads',
    cloud.requests.filter(({ method, path }) => method === 'POST' && path === `${API}/material-assets`).length,
  )
  // Leaves with the reply unsaved, so the question stays open while it is pictured at both window
  // sizes.
  await press(program, '返回')
  await page.getByRole('dialog', { name: '有未保存的更改' }).waitFor()
  for (const [width, height] of [
    [1680, 978],
    [1000, 700],
  ] as const) {
    await page.setViewportSize({ width, height })
    await page.waitForTimeout(400)
    await page.screenshot({ path: `/tmp/revgate-guard-${width}.png` })
  }
  await page.setViewportSize({ width: 1680, height: 978 })
  await page.getByRole('button', { name: '不保存，继续' }).click()

  await press(program, '对话')
  cloud.order({ do: 'customer', name: '赶路的人', text: '有菜单吗', account: 'wecom' })
  await page.getByRole('region', { name: '聊天列表' }).getByRole('button', { name: '赶路的人' }).click()
  await press(program, /激活输入框/)
  const big = join(home, '菜单.pdf')
  // The text is repeated until the buffer is full: 19 × 1024 × 1024 is 19,922,944 bytes, beginning
  // with a PDF header.
  writeFileSync(big, Buffer.alloc(19 * 1024 * 1024, '%PDF-1.7 菜单'))
  await page.getByLabel('选择文件').setInputFiles(big)
  // All three timings count from here, so each includes the ones before it.
  const start = Date.now()
  await page.getByRole('dialog', { name: '发送文件' }).getByRole('button', { name: '发送', exact: true }).dblclick()
  await page.getByText('发送中...').first().waitFor()
  console.log('shown after', Date.now() - start)
  await page.getByRole('dialog', { name: '发送文件' }).waitFor({ state: 'detached' })
  console.log(
    'sent after',
    Date.now() - start,
    cloud.requests
      .filter(({ method, path }) => method === 'POST' && path.includes('/attachment-'))
      .map(r => r.path.split('/').pop()),
  )
  const out = join(home, '存下.pdf')
  // The answer to the save dialog is set before the click that brings the dialog up.
  await dialogs.answer('save', out)
  await page
    .getByRole('list', { name: '对话内容' })
    .getByRole('button', { name: /菜单|下载|保存/ })
    .first()
    .click()
  await expect
    .poll(() => {
      // Reading throws until the file exists, and a half-written file compares unequal. Both give
      // false, so the poll goes on until the bytes match.
      try {
        return readFileSync(out).equals(readFileSync(big))
      } catch {
        return false
      }
    })
    .toBe(true)
  console.log('saved after', Date.now() - start)
  await page.screenshot({ path: '/tmp/revgate-inbox.png' })
})
