import { expect } from 'vitest'
import type { ConversationSetting, Thresholds } from '#common/console/conversations.ts'
import { journey, patient } from '../support/journey-shared.ts'
import { button, press, said } from '../support/moves.ts'
import { openConsole, openSettings } from './moves.ts'

journey(
  'two people change the same texts: both stand, or the words can be taken along',
  patient,
  async ({ program }) => {
    const { page, cloud } = program
    await program.signIn()
    await openConsole(program)
    await press(program, 'AI员工')
    await press(program, /^查看 小麦/)
    const opening = page.getByRole('textbox', { name: '开场白' })
    const change = (data: Record<string, unknown>) =>
      cloud.order({ do: 'colleague', kind: 'staff', record: '小麦', data })
    await opening.fill('今天的吐司刚出炉')
    change({ company: '同事写的公司', enabled: false })
    await press(program, '保存')
    await said(program, '已保存')
    expect(await opening.inputValue()).toBe('今天的吐司刚出炉')
    await page.getByRole('switch', { name: '接待', checked: false }).waitFor()

    await opening.fill('我写的开场白')
    change({ opening: '同事写的开场白' })
    await press(program, '保存')
    await press(program, '复制已写内容')
    await said(program, '已复制')
    await press(program, '返回员工列表')
    await page.getByRole('dialog').getByRole('button', { name: '不保存，继续' }).click()
    await press(program, /^查看 小麦/)
    await expect.poll(() => opening.inputValue()).toBe('同事写的开场白')
    await opening.press('ControlOrMeta+a')
    await opening.press('ControlOrMeta+v')
    expect(await opening.inputValue()).toBe('我写的开场白')
    await press(program, '保存')
    await button(program, '返回员工列表').click()

    await openSettings(program, '快捷回复')
    await press(program, '生日蛋糕价格操作')
    await page.getByRole('menuitem', { name: '编辑' }).click()
    const text = page.getByLabel('文本消息内容').first()
    await text.fill('周一休息，周二照常')
    cloud.order({ do: 'colleague', kind: 'quick_reply', record: '生日蛋糕价格', rename: '同事取的标题' })
    await press(program, '确定')
    await said(program, '保存成功')
    await press(program, '同事取的标题操作')
    await page.getByRole('menuitem', { name: '编辑' }).click()
    expect(await text.inputValue()).toBe('周一休息，周二照常')
  },
)

journey('a setting that a colleague has changed meanwhile can still be changed', patient, async ({ program }) => {
  const { page, cloud } = program
  await program.signIn()
  await openSettings(program, '对话规则')
  const threshold = page.getByLabel('首次响应超时时间')
  const path = '/v1/private-customer/settings/conversation_rules'
  const ask = (request: { method: 'GET' | 'PUT'; body?: unknown }) =>
    program.call('privateCustomerRequest', { path, ...request }) as Promise<ConversationSetting<Thresholds>>

  await threshold.fill('60')
  const { version, data } = await ask({ method: 'GET' })
  await ask({ method: 'PUT', body: { expected_version: version, data: { ...data, first_response_seconds: 90 } } })
  const reads = () => cloud.requests.filter(request => request.method === 'GET' && request.path === path).length
  // The page reads the setting again, but keeps what was typed.
  await expect.poll(reads).toBe(3)
  // Leaving the field saves it.
  await threshold.press('Tab')
  await said(program, '内容已在别处更新，请重新打开后再修改')
  await press(program, '对话规则')
  await press(program, '不保存，继续')
  await expect.poll(() => threshold.inputValue()).toBe('90')
  await threshold.fill('75')
  await threshold.press('Tab')
  await said(program, '保存成功')
  expect((await ask({ method: 'GET' })).data.first_response_seconds).toBe(75)
})
