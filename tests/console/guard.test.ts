import { expect } from 'vitest'
import { journey, patient } from '../support/journey-shared.ts'
import { press, said } from '../support/moves.ts'
import { openSettings } from './moves.ts'

const setting = '/v1/private-customer/settings/clue_identify'

journey('nobody leaves an unsaved form without being asked', patient, async ({ program }) => {
  const { page, cloud } = program
  await program.signIn()
  await page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, '设置')
  await press(program, '线索识别')
  const phrases = page.getByRole('switch', { name: '排除固定短语' })
  await phrases.setChecked(true)
  await press(program, '添加一条固定短语')
  await page.getByLabel('输入固定短语').fill('微信支付')
  await page.keyboard.press('Enter')
  const phrase = page.getByRole('cell', { name: '微信支付', exact: true })
  await phrase.waitFor()
  const question = page.getByRole('dialog', { name: '有未保存的更改' })
  const answer = (name: string) => question.getByRole('button', { name }).click()

  // Leaves for another section, then for another part of the program.
  await press(program, '顾客标签')
  await answer('关闭')
  await page.getByRole('link', { name: 'Morvia AI 工作台' }).click()
  cloud.order({ do: 'lose', when: 'before', method: 'PUT', path: setting })
  await answer('保存后，继续')
  await said(program, '云端连接中断，请核对原请求结果')
  await answer('关闭')
  await phrase.waitFor()

  await press(program, '查询当前配置')
  await said(program, '已读取当前版本，请核对后重新保存')
  await press(program, '顾客标签')
  await answer('保存后，继续')
  await page.getByRole('heading', { name: '顾客标签' }).waitFor()

  await press(program, '线索识别')
  await press(program, '删除固定短语 微信支付')
  await page.getByRole('link', { name: 'Morvia AI 工作台' }).click()
  await answer('不保存，继续')
  await page.getByRole('region', { name: 'AI客服工作台' }).waitFor({ state: 'detached' })
  const saves = cloud.requests.filter(({ method, path }) => method === 'PUT' && path === setting)
  expect(saves).toHaveLength(2)
})

journey('a phrase is kept without Enter, too, but not one that is cancelled', patient, async ({ program }) => {
  const { page } = program
  await program.signIn()
  await openSettings(program, '线索识别')
  await page.getByRole('switch', { name: '排除固定短语' }).setChecked(true)
  const type = async (phrase: string) => {
    await press(program, '添加一条固定短语')
    await page.getByLabel('输入固定短语').fill(phrase)
  }
  await type('微信支付')
  await press(program, '取消添加')
  await type('微信群')
  for (const _ of ['确认添加', '取消添加']) await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await type('微信号')
  await press(program, '保存')
  await said(program, '保存成功')
  const stored = await program.call('privateCustomerRequest', { method: 'GET', path: setting })
  expect(stored).toMatchObject({ data: { text_list: ['微信号'] } })
})
