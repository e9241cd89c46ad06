import { expect } from 'vitest'
import { openConsole, openSettings } from '../console/moves.ts'
import { journey, patient } from '../support/journey-shared.ts'
import { button, chooseInMenu, expireSession, press, said } from '../support/moves.ts'

journey('what is being typed when the session ends comes back to its user alone', patient, async ({ program }) => {
  const { page } = program
  const other = '13900000002'
  await program.signIn()
  await chooseInMenu(page, '我的资料')
  const name = page.getByLabel('IP 名称')
  await name.fill('小满面包房')
  await expireSession(program)
  await program.signIn(other)
  await expect.poll(() => name.inputValue()).toBe('')
  await program.signIn()
  await expect.poll(() => name.inputValue()).toBe('小满面包房')
  await press(program, '保存')
  await said(program, '已保存')

  await openConsole(program)
  await press(program, 'AI员工')
  await press(program, /^查看 小麦/)
  await page.getByRole('textbox', { name: '开场白' }).fill('今天的吐司刚出炉')
  await expireSession(program)
  const copy = button(program, '复制已写内容')
  await program.signIn(other)
  await press(program, '对话')
  expect(await copy.count()).toBe(0)
  await program.signIn()
  await copy.click()
  await said(program, '已复制')

  await openSettings(program, '企微群发任务')
  await press(program, '新增任务')
  await page.getByLabel('任务名称').fill('周六新品')
  await expireSession(program)
  await program.signIn()
  await copy.click()
  await said(program, '已复制')
  await openSettings(program, '企微群发任务')
  await press(program, '新增任务')
  await page.getByLabel('任务名称').press('ControlOrMeta+V')
  expect(await page.getByLabel('任务名称').inputValue()).toBe('周六新品')
})
