import { expect } from 'vitest'
import { journey, patient } from '../support/journey-shared.ts'
import { button, openTab, press, said } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

const record = '/v1/private-customer/records/staff/<id>'

async function openStaff(program: RunningProgram) {
  await program.page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, 'AI员工')
  await press(program, /^查看 小麦/)
}
const opening = ({ page }: RunningProgram) => page.getByRole('textbox', { name: '开场白' })

journey('what is typed outlives a new name, a slow save and a colleague', patient, async ({ program }) => {
  const { page, cloud } = program
  await program.signIn()
  await openStaff(program)

  // A record with missing fields gets the defaults, which don't count as unsaved changes.
  await press(program, '学习资料')
  await press(program, 'AI人设')
  await opening(program).fill('今天的吐司刚出炉')
  await press(program, '编辑 AI 信息')
  await page.getByLabel('备注信息').fill('早班')
  await page.getByLabel('昵称').fill('小麦店长')
  await page.getByLabel('昵称').press('Enter')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await page.getByText('早班', { exact: true }).waitFor()
  expect(await opening(program).inputValue()).toBe('今天的吐司刚出炉')

  // A lost answer blocks neither a retry nor saving the rest.
  const info = page.getByRole('dialog', { name: 'AI 信息' })
  const saveInfo = () => info.getByRole('button', { name: '保存' }).click()
  await press(program, '编辑 AI 信息')
  await page.getByLabel('备注信息').fill('中班')
  cloud.order({ do: 'lose', when: 'after', method: 'PUT', path: record })
  await saveInfo()
  await info.getByRole('alert').waitFor()
  await saveInfo()
  await info.waitFor({ state: 'detached' })
  await said(program, '中班')

  const slow = cloud.order({ do: 'delay', method: 'PUT', path: record })
  await press(program, '保存')
  await slow.met
  await opening(program).fill('今天的吐司刚出炉，欢迎！')
  slow.end()
  await said(program, '已保存提交的内容，之后的修改仍待保存')
  await press(program, '保存')
  await said(program, '已保存')

  // A preview that is ready late doesn't take the place of a dialog that was opened since.
  const late = cloud.order({ do: 'delay', method: 'PUT', path: record })
  await press(program, '预览')
  await late.met
  await press(program, '编辑 AI 信息')
  await page.getByLabel('备注信息').fill('早晚班')
  late.end()
  await page.locator('[data-guide="preview"]:enabled').waitFor()
  await saveInfo()
  await said(program, '早晚班')

  // Only complete periods are stored, and without any the AI would have no hours.
  await press(program, '工作范围')
  await page.getByLabel('自定义团队角色', { exact: true }).check()
  await page.getByLabel('团队角色专长').fill('负责生日蛋糕')
  await page.getByLabel('单个 AI', { exact: true }).check()
  await page.getByLabel('自定义团队角色', { exact: true }).check()
  expect(await page.getByLabel('团队角色专长').inputValue()).toBe('负责生日蛋糕')
  await press(program, '自定义接待')
  await press(program, '保存')
  await said(program, '“自定义接待”还没有服务时间')
  await page.getByText('周一', { exact: true }).click()
  for (const _ of [1, 2, 3]) await press(program, '添加时间段')
  // A double click removes one period only.
  await button(program, '删除时间段').first().dblclick()
  expect(await button(program, '删除时间段').count()).toBe(2)
  const incomplete = button(program, '时间段 开始时间 至 结束时间')
  const choose = async (hour: string, period = incomplete.first()) => {
    await period.click()
    await page.getByRole('group', { name: '结束小时' }).getByRole('button', { name: hour }).click()
  }
  await choose('08')
  await page.keyboard.press('Escape')
  await choose('08')
  await press(program, '取消')
  expect(await incomplete.count()).toBe(2)
  await choose('09', incomplete.last())
  await press(program, '确认')
  // Saving drops the first period, so its open picker shows the next one, which Escape must not empty.
  const dropping = cloud.order({ do: 'delay', method: 'PUT', path: record })
  await press(program, '保存')
  await dropping.met
  await incomplete.click()
  dropping.end()
  await incomplete.waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
  expect(await incomplete.count()).toBe(0)
  await press(program, '添加时间段')
  // A period that is completed during a save can be saved afterwards.
  const onItsWay = cloud.order({ do: 'delay', method: 'PUT', path: record })
  await press(program, '保存')
  await onItsWay.met
  await choose('10')
  onItsWay.end()
  // A click beside the picker confirms the choice.
  await press(program, '保存')
  await press(program, '添加时间段')
  await press(program, '保存')
  await incomplete.waitFor({ state: 'detached' })

  // Reopened after a refusal, the form shows the colleague's version.
  await press(program, '编辑 AI 信息')
  cloud.order({ do: 'colleague', kind: 'staff', record: '小麦店长', data: { remark: '晚班' } })
  await page.getByLabel('备注信息').fill('夜班')
  await saveInfo()
  await info.getByRole('alert').waitFor()
  await info.getByRole('button', { name: '取消' }).click()
  await said(program, '晚班')
  await press(program, '编辑 AI 信息')
  await page.getByLabel('备注信息').fill('夜班')
  await saveInfo()
  await said(program, '夜班')

  await press(program, 'AI人设')
  await opening(program).fill('这句话还没保存')
  cloud.order({ do: 'colleague', kind: 'staff', record: '小麦店长', data: { opening: '同事写的' } })
  await press(program, '学习资料')
  const question = page.getByRole('dialog', { name: '有未保存的更改' })
  await question.getByRole('button', { name: '保存后，继续' }).click()
  await page.locator('.toast.danger').waitFor()
  await question.getByRole('button', { name: '关闭' }).click()
  expect(await opening(program).inputValue()).toBe('这句话还没保存')
  // Fields with a dialog of their own can still be saved, repeatedly.
  for (const remark of ['白班', '全天']) {
    await press(program, '编辑 AI 信息')
    await page.getByLabel('备注信息').fill(remark)
    await saveInfo()
    await info.waitFor({ state: 'detached' })
    await said(program, remark)
  }
  expect(await opening(program).inputValue()).toBe('这句话还没保存')
  await press(program, '返回员工列表')
  await question.getByRole('button', { name: '不保存，继续' }).click()

  // A keyword that is still in its field counts as unsaved when the window closes.
  await press(program, /^查看 小麦/)
  await press(program, '暂停接待')
  await page.getByLabel('暂停关键词').fill('退押金')
  program.closeWindow()
  await expect.poll(async () => (await program.dialogs.log()).at(-1)).toMatchObject({ dialog: 'message' })

  await program.restart()
  await openStaff(program)
  await said(program, '小麦店长')
  await expect.poll(() => opening(program).inputValue()).toBe('同事写的')
  await press(program, '工作范围')
  await said(program, '00:00–09:00、00:00–10:00')
})

journey('the switch shows whether the AI answers, whatever becomes of a save', patient, async ({ program }) => {
  const { page, cloud } = program
  const lose = (when: 'before' | 'after') => cloud.order({ do: 'lose', when, method: 'PUT', path: record })
  const save = button(program, '保存')
  await program.signIn()
  await openStaff(program)
  // The tasks have nothing to save, but the switch above them has.
  await press(program, '智能任务')
  await button(program, '几点出炉操作').waitFor()
  expect(await save.count()).toBe(0)
  const reception = page.getByRole('switch', { name: '接待' })
  await reception.click()
  const unsent = lose('before')
  await save.click()
  await unsent.met
  await page.locator('.toast.danger').waitFor()
  lose('after')
  await save.click()
  await save.waitFor({ state: 'detached' })
  expect(await reception.isChecked()).toBe(false)

  await press(program, '返回员工列表')
  const inList = (checked: boolean) => page.getByRole('switch', { name: '小麦接待开关', checked })
  lose('after')
  await inList(false).click()
  await inList(true).waitFor()
  lose('after')
  cloud.order({ do: 'lose', when: 'before', method: 'GET', times: 2, path: '/v1/private-customer/records/staff' })
  await inList(true).click()
  await said(program, '列表没有更新')
  await press(program, '重试')
  await inList(false).waitFor()
})

journey('the tour leads through the editor, and unsaved words end it', patient, async ({ program }) => {
  const { page } = program
  await program.signIn()
  await openStaff(program)

  // A click on a tab scrolls to its section; scrolling back selects the earlier tab.
  const isChosen = (name: string) => page.getByRole('tab', { name, selected: true }).waitFor()
  await openTab(program, '回复内容检查')
  await isChosen('回复内容检查')
  await page.getByRole('heading', { name: '回复内容检查' }).hover()
  await page.mouse.wheel(0, -5000)
  await isChosen('开场白')

  await press(program, '新手引导')
  const card = (title: string) => page.getByRole('alertdialog', { name: title })
  const go = (way: string) => page.getByRole('alertdialog').getByRole('button', { name: way }).click()
  await card('改一句开场白').getByText('01 / 07').waitFor()
  await go('下一步')
  await card('核对这段内容').waitFor()
  await go('下一步')
  await card('产品知识也核对一下').waitFor()
  // The tour opens the skill that it explains.
  await go('下一步')
  await card('选一张要发的卡片').waitFor()
  await page.getByRole('region', { name: '编辑·获线' }).waitFor()
  await go('下一步')
  await card('按需修改字段描述').waitFor()
  await page.getByRole('region', { name: '编辑·信息提取' }).waitFor()
  await go('上一步')
  await card('选一张要发的卡片').waitFor()
  await page.keyboard.press('Escape')
  await card('选一张要发的卡片').waitFor({ state: 'detached' })
  // The focus is on the explained element.
  await page.locator('[data-guide="lead"] :focus').waitFor()

  await press(program, 'AI人设')
  await opening(program).fill('改了一半')
  await press(program, '新手引导')
  await page.getByRole('dialog', { name: '有未保存的更改' }).getByRole('button', { name: '关闭' }).click()
  expect(await opening(program).inputValue()).toBe('改了一半')
  expect(await page.getByRole('alertdialog').count()).toBe(0)
})
