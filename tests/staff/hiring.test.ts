/*
 * Walks through the life of an AI staff member as a user would: created in a wizard, edited, tried
 * in a preview chat, set to answer customers, copied, switched and deleted. Both journeys start
 * from the staff list and steer a simulated cloud, which loses chosen answers, lets a colleague
 * change a record or has a customer write. The steps build on each other, since the greeting,
 * account and keyword saved earlier decide what the customer gets later. After a lost answer the
 * journeys check that the page neither claims success nor does the work twice.
 */
import { expect } from 'vitest'
import { journey, patient } from '../support/journey-shared.ts'
import { button, press, said } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

const API = '/v1/private-customer'

async function openList(program: RunningProgram) {
  await program.signIn()
  await program.page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, 'AI员工')
  await button(program, '查看 小麦 详情').waitFor()
}

journey(
  'a staff member is hired once though the answer is lost, tried in a chat, and answers customers as it was told',
  patient,
  async ({ program }) => {
    const { page, cloud } = program
    await openList(program)
    // The templates are large, so they are loaded only with the wizard.
    const tables = () =>
      page.evaluate(() => performance.getEntriesByType('resource').filter(({ name }) => /\/tables-/.test(name)).length)
    // Compared as a difference, so tables that were loaded earlier don't matter.
    const before = await tables()
    await press(program, '新增')
    await press(program, '教育培训')
    expect(await tables()).toBe(before + 1)
    await page.getByRole('group', { name: '场景' }).getByRole('button', { name: '职业技能' }).click()
    // Double clicks skip no question.
    for (const _ of [1, 2]) await button(program, '下一步').dblclick()
    const fields = page.getByRole('list', { name: '收集字段' }).getByRole('checkbox')
    expect(await fields.and(page.locator(':checked')).count()).toBe(5)
    expect(await fields.and(page.locator(':disabled')).count()).toBe(7)
    // Leaving asks for confirmation, also from an earlier step.
    await press(program, '上一步')
    const place = page.getByRole('navigation', { name: '位置' })
    for (const way of [button(program, '顾客'), place.getByRole('button', { name: 'AI员工' })]) {
      await way.click()
      await page.getByRole('dialog', { name: '有未保存的更改' }).getByRole('button', { name: '关闭' }).click()
    }
    await press(program, '下一步')
    await press(program, '跳过，不收集')
    for (const _ of [1, 2, 3]) await press(program, '下一步')
    await page.getByPlaceholder('给 TA 起个好记的名字').fill('招生小满')
    // The request still takes effect and only its answer is lost, so the staff member exists while
    // the wizard can't know it. Sending the form again could hire a second one, hence the query
    // for the original request and the count of one at the end.
    cloud.order({ do: 'lose', when: 'after', method: 'POST', path: `${API}/records/staff` })
    await press(program, '马上创建')
    await said(program, '提交结果待确认，请查询原创建请求。')
    expect(await button(program, '上一步').isDisabled()).toBe(true)
    await press(program, '查询原创建请求')
    await press(program, '进入员工详情页')
    // What the tour asks to change can be changed at once, and nothing else.
    const opening = page.getByRole('textbox', { name: '开场白' })
    await opening.click()
    await opening.and(page.locator(':focus')).waitFor()
    // The topmost element at the centre must be the element itself or something inside it. An
    // overlay there gives false, and so does a centre outside the viewport, where elementFromPoint
    // returns null.
    const takesClicks = (element: Element) => {
      const { x, y, width, height } = element.getBoundingClientRect()
      return element.contains(document.elementFromPoint(x + width / 2, y + height / 2))
    }
    expect(await opening.evaluate(takesClicks)).toBe(true)
    expect(await button(program, '返回员工列表').evaluate(takesClicks)).toBe(false)
    // The tour covers the way back to the list, so it has to be closed first.
    await press(program, '关闭引导')

    // Otherwise customers would be greeted with the template's placeholders.
    const reception = page.getByRole('switch', { name: '接待', exact: true })
    const isRefused = async () => {
      await said(program, '开场白里的〔学校名称〕还没有填写，填好后再开启接待')
      await opening.and(page.locator(':focus')).waitFor()
    }
    await press(program, '返回员工列表')
    await page.getByRole('switch', { name: '招生小满接待开关' }).click()
    await isRefused()
    // Nothing is clicked before typing: the refusal has focused the greeting and selected the
    // placeholder, so the typed name replaces just 〔学校名称〕 and the rest of the template stays.
    await page.keyboard.type('小满课堂')
    expect(await opening.inputValue()).toMatch(/^您好，这里是小满课堂招生咨询。/)
    await reception.click()
    expect(await reception.isChecked()).toBe(true)
    await opening.fill('您好，这里是〔学校名称〕')
    // Reception is on here, so the first click switches it off and the second is the attempt that
    // gets refused.
    await reception.click()
    await reception.click()
    await isRefused()
    expect(await reception.isChecked()).toBe(false)
    await opening.fill('您好，这里是小满课堂')
    await press(program, '学习资料')
    await press(program, '保存后，继续')
    await button(program, '业务知识').dblclick()
    await page.getByRole('checkbox', { name: '价格与常见问题' }).check()
    await page.keyboard.press('Escape')
    // The ticked knowledge needs no separate save, as opening the preview stores the record first.
    await press(program, '预览')
    await press(program, '开始对话')
    await said(program, '您好，这里是小满课堂')
    const input = page.getByPlaceholder('请输入消息')
    await input.fill('八寸生日蛋糕多少钱')
    await input.press('Enter')
    await page.getByText(/258元/).waitFor()
    await input.fill('我的电话是13812345678')
    cloud.order({ do: 'lose', when: 'after', method: 'POST', path: `${API}/previews/<id>/messages` })
    await input.press('Enter')
    await button(program, '查询本次结果').waitFor()
    // The text stays in the field while the outcome is unknown. Once the query finds the message,
    // the field is emptied and the chat shows the message once, not twice.
    expect(await input.inputValue()).toBe('我的电话是13812345678')
    await press(program, '查询本次结果')
    await button(program, '查询本次结果').waitFor({ state: 'detached' })
    expect(await input.inputValue()).toBe('')
    expect(await page.getByText('我的电话是13812345678', { exact: true }).count()).toBe(1)
    await press(program, '顾客信息')
    await page.getByRole('dialog', { name: '顾客信息' }).getByText('13812345678', { exact: true }).waitFor()
    await page.keyboard.press('Escape')
    // A request with an unknown outcome doesn't block a new conversation.
    cloud.order({ do: 'lose', when: 'after', method: 'POST', path: `${API}/previews/<id>/messages` })
    await input.fill('多少钱')
    await input.press('Enter')
    await button(program, '查询本次结果').waitFor()
    await press(program, '重置对话')
    await button(program, '开始对话').waitFor()
    await press(program, '关闭窗口')
    await page.getByRole('dialog').waitFor({ state: 'detached' })
    // The exact path leaves out the messages sent below it. Resetting alone therefore opens no
    // second preview; the next one comes with the new greeting.
    const opened = cloud.requests.filter(({ method, path }) => method === 'POST' && path === `${API}/previews`)
    expect(opened).toHaveLength(1)
    await press(program, 'AI人设')
    await opening.fill('今晚有试听课')
    await press(program, '预览')
    await press(program, '开始对话')
    await said(program, '今晚有试听课')
    await press(program, '关闭窗口')

    // On an account with several staff members the newest answers.
    await press(program, '工作范围')
    await press(program, '接待渠道')
    // The same account that the customer writes to below; reception must also be on and saved
    // before the first message.
    await page.getByRole('checkbox', { name: /小满烘焙/ }).check()
    await page.keyboard.press('Escape')
    await page.getByRole('switch', { name: '接待' }).click()
    await press(program, '暂停接待')
    await press(program, '保存后，继续')
    // Typed without Enter.
    await page.getByLabel('暂停关键词').fill('投诉')
    await press(program, '对话')
    await press(program, '保存后，继续')
    const writes = (text: string) => cloud.order({ do: 'customer', name: '赶路的人', text, account: '小满烘焙' })
    const talk = page.getByRole('region', { name: '聊天列表' }).getByRole('button', { name: '赶路的人' })
    writes('在吗')
    await talk.click()
    await page.getByRole('list', { name: '对话内容' }).getByText('今晚有试听课').waitFor()
    // The keyword 投诉 is only part of this message, which is enough to pause the AI.
    writes('我要投诉')
    await said(program, 'AI接待已暂停')
    await button(program, /^待介入/).click()
    await talk.waitFor()

    await press(program, 'AI员工')
    await button(program, '查看 招生小满 详情').waitFor()
    // The button is awaited first because count() doesn't wait and could read a list that is still
    // loading.
    expect(await button(program, '查看 招生小满 详情').count()).toBe(1)
  },
)

journey('staff are copied once, switched on what is newest, and let go', patient, async ({ program }) => {
  const { page, cloud } = program
  await openList(program)
  const choose = async (name: string, entry: string) => {
    await press(program, `${name}操作`)
    await page.getByRole('menuitem', { name: entry, exact: true }).click()
  }
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: `${API}/records/staff` })
  await choose('小麦', '复制')
  await page.locator('.toast.danger').waitFor()
  await button(program, '查看 小麦_副本 详情').waitFor()
  // The first copy was made although its answer was lost, so repeating the command reports success
  // without adding another.
  await choose('小麦', '复制')
  await said(program, '复制成功')
  await button(program, '查看 小麦_副本 详情').waitFor()
  expect(await button(program, '查看 小麦_副本 详情').count()).toBe(1)
  const reception = page.getByRole('switch', { name: '小麦_副本接待开关' })
  expect(await reception.isChecked()).toBe(false)

  cloud.order({ do: 'colleague', kind: 'staff', record: '小麦_副本', data: { opening: '同事写的' } })
  await reception.click()
  // The error from the lost copy is still on show, so the second toast is the one that belongs to
  // this refusal.
  await page.locator('.toast.danger').nth(1).waitFor()
  expect(await reception.isChecked()).toBe(false)
  // The refusal brought in the colleague's version, so the same click now succeeds.
  await reception.click()
  await page.getByRole('switch', { name: '小麦_副本接待开关', checked: true }).waitFor()

  await choose('小麦_副本', '删除')
  cloud.order({ do: 'lose', when: 'after', method: 'DELETE', path: `${API}/records/staff/<id>` })
  await press(program, '确认删除')
  // The first confirmation deleted the record but lost its answer. The dialog stays open, and
  // deleting what is already gone counts as success.
  await press(program, '确认删除')
  await said(program, '删除成功')
  await button(program, '查看 小麦_副本 详情').waitFor({ state: 'detached' })
  await press(program, '列表视图')
  // The pattern would also match the copy's row, and a click needs a single match, so the copy
  // must have left the list by now.
  await page.getByRole('row', { name: /小麦/ }).click()
  await button(program, '返回员工列表').waitFor()
})
