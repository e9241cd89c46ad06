import { expect } from 'vitest'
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
