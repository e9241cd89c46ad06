import { expect } from 'vitest'
import { hurriedJourney } from '../support/journey-shared.ts'
import { press, said } from '../support/moves.ts'

hurriedJourney('an article is renamed, deleted and taken back, and stays with its user', async ({ program }) => {
  const { page } = program
  const open = (view: string) => page.evaluate(to => location.assign(to), `#/wechat-growth/${view}`)
  const rows = page.getByRole('list', { name: '文章' }).getByRole('listitem')

  await open('console')
  await press(program, '开始写作')
  await page.getByPlaceholder('文章标题').fill('面包店的早晨')
  // One dialog replaces another; after the last one the first button has the focus again.
  await press(program, '◉ 预览')
  await page.getByRole('button', { name: '选择锋芒主题' }).click()
  await press(program, '应用主题')
  await expect.poll(() => page.locator(':focus').textContent()).toBe('◉ 预览')
  // Leaves at once: the text must be saved on leaving.
  await press(program, '返回')
  await page.getByRole('button', { name: '面包店的早晨' }).waitFor()

  await press(program, '我的文章')
  await press(program, '改名')
  await page.getByLabel('文章标题').fill('早上六点的面包店')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: '早上六点的面包店' }).waitFor()

  // Escape works while the preview's iframe has the focus; afterwards the button has it again.
  await press(program, '查看')
  await page.frameLocator('[title="文章预览"]').getByText('早上六点的面包店').click()
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await expect.poll(() => page.locator(':focus').textContent()).toBe('查看')

  await press(program, '删除')
  await page.getByRole('dialog').getByRole('button', { name: '删除' }).click()
  await said(program, '暂无文章')
  await press(program, '撤销')
  await expect.poll(() => rows.count()).toBe(1)

  await program.signIn('13800000002')
  await open('articles')
  await said(program, '暂无文章')
  await program.signIn()
  await open('articles')
  await said(program, '早上六点的面包店')
})
