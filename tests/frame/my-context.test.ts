import { expect } from 'vitest'
import { journey } from '../support/journey-shared.ts'
import { chooseInMenu } from '../support/moves.ts'

journey('what the user tells about the business is never left behind unsaved', async ({ program }) => {
  await program.signIn()
  await chooseInMenu(program.page, '我的资料')
  await program.page.getByLabel('IP 名称').fill('小满面包房')
  await program.page.getByRole('link', { name: '直播获客' }).click()
  await program.page.getByRole('button', { name: '保存后继续' }).click()
  await program.page.getByRole('heading', { name: '直播获客', exact: true }).waitFor()

  await program.restart()
  const { page, dialogs } = program
  await chooseInMenu(page, '我的资料')
  await expect.poll(() => page.getByLabel('IP 名称').inputValue()).toBe('小满面包房')
  // The second click of a double click lands outside the dialog that the first one has opened.
  await page.getByRole('button', { name: '新增分类' }).dblclick({ delay: 60 })
  expect(await page.getByRole('dialog').getAttribute('data-state')).toBe('open')
  await page.getByLabel('分类名称').fill('品牌故事')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: '品牌故事' }).waitFor()

  await page.getByLabel('内容').fill('从街边小店做起')
  // Another video mode opens another project, which would remount the page.
  await page.getByRole('button', { name: '实拍剪辑' }).click()
  await page.getByRole('button', { name: '返回编辑' }).click()
  expect(await page.getByLabel('内容').inputValue()).toBe('从街边小店做起')

  await dialogs.hold()
  await program.call('close')
  await expect.poll(async () => (await dialogs.log()).at(-1)).toMatchObject({ dialog: 'message' })
  await dialogs.answer('message', '留在此页')
  // Waits until the earlier notice with the same text has disappeared.
  const saved = page.getByText('已保存', { exact: true })
  await saved.waitFor({ state: 'hidden' })
  await page.getByRole('button', { name: '保存', exact: true }).click()
  await saved.waitFor()
  program.closeWindow()
  expect(await program.ended).toBe(0)
})
