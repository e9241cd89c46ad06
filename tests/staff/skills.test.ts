/*
 * Arranges the skills of one staff member through the page and checks that the choices survive
 * saving, leaving and reopening. It is one long path: the formula, knowledge, cards and texts set
 * early on are read back at the end, so a changed step needs a look at the last lines too. `open`
 * and `save` are reused along the way, and the locators held in constants look up the page anew at
 * each use, which lets them work again after the editor was closed.
 */
import { expect } from 'vitest'
import type { RecordPage } from '#common/console/records.ts'
import type { AiStaff } from '#common/staff/records.ts'
import { journey, patient } from '../support/journey-shared.ts'
import { button, openTab, press, said } from '../support/moves.ts'

journey('the skills are arranged, saved and found again', patient, async ({ program }) => {
  const { page } = program
  await program.signIn()
  await page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, 'AI员工')
  // Needs the staff list on screen, hence the return to it before each later call.
  const open = async () => {
    await press(program, /^查看 小麦/)
    await press(program, '技能矩阵')
  }
  const save = async () => {
    await press(program, '保存')
    // `last()` picks one toast when earlier ones are still shown; Playwright refuses to wait on a
    // locator that matches several.
    await page.locator('.toast.done').last().waitFor()
  }
  await open()

  // Combines conditions by clicking. The skill's own knowledge is empty at first, which differs from not having any.
  await press(program, '自定义条件')
  for (const _ of [1, 2, 3]) await press(program, '添加目标解释')
  for (const token of ['1 目标解释', '且', '(', '2 目标解释', '或', '3 目标解释', ')']) await press(program, token)
  // The seven tokens hold a complete pair of brackets, so with the cursor moved back among them
  // another closing one isn't offered.
  await press(program, '定位光标4')
  expect(await button(program, ')').isDisabled()).toBe(true)
  await page.getByLabel('筛选默认判断轮次').fill('')
  await page.getByLabel('筛选默认判断轮次').pressSequentially('6')
  await press(program, '业务知识 未设置专属知识')
  await page.getByRole('tab', { name: '业务知识', selected: true }).waitFor()
  await press(program, '添加技能专属知识')
  await save()

  // After a change of the card's type, the card has to be selected again for each account.
  await press(program, /^获线/)
  await press(program, '添加指定平台')
  await page.getByRole('menuitem', { name: '抖音', exact: true }).click()
  await button(program, '请先选择消息类型').waitFor()
  const type = page.getByLabel('抖音第1项消息类型')
  await type.selectOption('抖音留资卡')
  await press(program, '抖音第1项渠道账号')
  await page.getByRole('dialog').getByRole('checkbox').first().check()
  await page.keyboard.press('Escape')
  await said(program, '已读取多张卡片，自动选择规则待核验')
  await type.selectOption('抖音预约卡')
  await page.getByText('选择渠道账号（可多选，选完自动匹配卡片）').waitFor()
  // `count()` answers at once without waiting, so the prompt to select an account has to be on the
  // page first.
  expect(await button(program, /^移除账号/).count()).toBe(0)
  await save()

  // The wrong field, and the right one again.
  await press(program, '添加字段')
  const wanted = page.getByLabel('第1个提取字段', { exact: true })
  const description = page.getByLabel(/提取描述$/).first()
  await wanted.selectOption('喜好')
  await description.fill('少糖、无糖或者正常')
  // The description goes with its field: 取货方式 must not show the words written for 喜好, and
  // returning to 喜好 brings them back.
  await wanted.selectOption('取货方式')
  expect(await description.inputValue()).not.toBe('少糖、无糖或者正常')
  await wanted.selectOption('喜好')
  expect(await description.inputValue()).toBe('少糖、无糖或者正常')

  // What is missing in a skill that was only switched on doesn't bar the way to it.
  const question = page.getByRole('dialog', { name: '有未保存的更改' })
  const followUp = page.getByRole('switch', { name: '沉默追问技能开关' })
  await followUp.click()
  await press(program, '沉默追问')
  await question.getByRole('button', { name: '保存后，继续' }).click()
  await said(program, '“沉默追问”还有等待时间或消息内容没有填写')
  await question.waitFor({ state: 'detached' })
  expect(await followUp.isChecked()).toBe(true)

  // Selects a field with the keyboard. An operator without a value keeps the earlier value.
  await press(program, '添加指定客户目标')
  await press(program, '添加条件')
  const field = page.getByLabel('指定客户1条件1字段')
  await field.focus()
  const first = await field.inputValue()
  await page.keyboard.press('ArrowDown')
  expect(await field.inputValue()).not.toBe(first)
  // The `:focus` in the selector proves that the field kept the focus after the change, as a
  // redrawn one would lose it.
  await page.locator('[aria-label="指定客户1条件1字段"]:focus').waitFor()
  const compared = page.getByLabel('指定客户1条件1内容')
  await compared.fill('上海')
  const operator = page.getByLabel('指定客户1条件1关系')
  // The content field leaves the page for 为空, and 上海 is back once 等于 needs a value, even with a
  // save in between.
  await operator.selectOption('为空')
  await compared.waitFor({ state: 'detached' })
  await save()
  await operator.selectOption('等于')
  expect(await compared.inputValue()).toBe('上海')
  // It is no option of another field.
  const second = await field.inputValue()
  await field.selectOption('取货方式')
  expect(await compared.inputValue()).toBe('')
  // A customer has several of these options: each comparison is with one of them.
  await field.selectOption('喜好')
  // `inputValue` gives the option's value, here `contains`, while `selectOption` also accepts the
  // visible label, as in 包含 below.
  expect(await operator.inputValue()).toBe('contains')
  await compared.selectOption('茶味')
  await operator.selectOption('不包含')
  expect(await compared.inputValue()).toBe('茶味')
  await operator.selectOption('包含')
  await field.selectOption(second)

  // Unfinished settings can only be saved while "接待" is off.
  const reception = page.getByRole('switch', { name: '接待', exact: true })
  const message = page.getByLabel('指定客户1第1次消息内容')
  await page.getByLabel('指定客户1第1次内容方式').selectOption('指定内容')
  await compared.fill('')
  await press(program, '保存')
  await said(program, '“沉默追问”还有等待时间或消息内容没有填写')
  await said(program, '“沉默追问”还有条件没有填写')
  await reception.click()
  await save()
  await message.fill('还在考虑吗？')
  await reception.click()
  // The message is there but the condition is still empty, so 接待 refuses to go on; with 上海 filled
  // in, the same click works.
  expect(await reception.isChecked()).toBe(false)
  await compared.fill('上海')
  await reception.click()
  await save()
  const stored = async () => {
    const path = '/v1/private-customer/records/staff?limit=100&offset=0'
    const { items } = (await program.call('privateCustomerRequest', { method: 'GET', path })) as RecordPage<AiStaff>
    return items.find(({ name }) => name === '小麦')?.data
  }
  // `toMatchObject` compares just the parts named here. The 5 seconds were not entered in this
  // test: the step has them from the start.
  const target = { conditions: [{ value: '上海' }], steps: [{ seconds: 5, text: '还在考虑吗？' }] }
  const data = { enabled: true, silent_followup: true, skills: { silence: { targets: [target] } } }
  await expect.poll(stored).toMatchObject(data)
  await press(program, /^获线/)

  // Opening another skill asks about unsaved texts first.
  await openTab(program, '话术库')
  const scripts = page.getByRole('group', { name: '获线·话术库' }).getByRole('textbox')
  await scripts.fill('方便留个电话吗')
  await press(program, '服务')
  // Closing the question stays in 获线 with the text intact; the second attempt saves it and moves
  // on to 服务.
  await question.getByRole('button', { name: '关闭' }).click()
  expect(await scripts.innerText()).toBe('方便留个电话吗')
  await press(program, '服务')
  await question.getByRole('button', { name: '保存后，继续' }).click()
  await page.getByRole('region', { name: '编辑·服务' }).waitFor()

  await press(program, '返回员工列表')
  await open()
  await button(program, '业务知识 0 个知识库').waitFor()
  const formula = await page.getByRole('group', { name: '组合公式' }).innerText()
  // Removes the repeated word, the cursor mark and white space, which leaves the tokens clicked at
  // the beginning.
  expect(formula.replace(/目标解释|[│\s]/g, '')).toBe('1且(2或3)')
  expect(await page.getByLabel('筛选默认判断轮次').inputValue()).toBe('6')
  await press(program, '移除技能专属知识，使用默认业务知识')
  await save()
  await press(program, /^获线/)
  expect(await scripts.innerText()).toBe('方便留个电话吗')
  expect(await type.inputValue()).toBe('appointment_card')
  await press(program, '关闭技能编辑')
  await press(program, '返回员工列表')
  await open()
  await expect.poll(() => button(program, '业务知识 未设置专属知识').count()).toBe(3)
  await said(program, '符合目标')
})
