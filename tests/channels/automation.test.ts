/*
 * Drives the list of automation rules and the rule editor through the page and compares what the
 * page shows with what the cloud has stored. The first journey builds one rule by clicks and
 * drags, saves it through a lost answer and opens it again after a colleague has changed its
 * fields. The second reorders the list, sets a scope and edits a rule while requests are refused,
 * lost or delayed. Orders to the cloud are placed before the action they concern, and later steps
 * rely on the state that earlier ones have left in the editor and the list.
 */
import { expect } from 'vitest'
import type { AutomationFlow, SendNode } from '#common/channels/flows/records.ts'
import type { RecordPage } from '#common/console/records.ts'
import { openSettings } from '../console/moves.ts'
import { journey, patient } from '../support/journey-shared.ts'
import { button, press, said } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

const API = '/v1/private-customer'

/**
 * Waiting for the button of a known rule means that the list has arrived, so callers can read its
 * rows as soon as this returns.
 */
async function openFlows(program: RunningProgram) {
  await program.signIn()
  await openSettings(program, '自动化列表')
  await button(program, '企微新对话欢迎语').waitFor()
}
/** The rules as the cloud has stored them. */
async function stored(program: RunningProgram): Promise<AutomationFlow[]> {
  // One page of up to 100 rules with an empty search. A rule behind the hundredth would not be
  // found by the callers.
  const path = `${API}/automations?q=&offset=0&limit=100`
  return ((await program.call('privateCustomerRequest', { method: 'GET', path })) as RecordPage<AutomationFlow>).items
}
/**
 * The remove button carries the step's name and so identifies the step. `has` looks at all
 * descendants, so for a nested step the step around it matches too; the journeys therefore look up
 * steps this way at the top level.
 */
const step = ({ page }: RunningProgram, name: string) =>
  page.locator('.flow-step').filter({ has: page.getByRole('button', { name: `移除 ${name}`, exact: true }) })
const inPalette = ({ page }: RunningProgram, name: string) =>
  page.getByRole('complementary', { name: '动作' }).getByRole('button', { name, exact: true })

journey('a rule is built by dragging, and stored once though its answer is lost', patient, async ({ program }) => {
  const { page, cloud } = program
  await openFlows(program)
  // Gives the tag 已成交 a new name before the editor opens. The tag list further down must offer it
  // as 生日蛋糕.
  cloud.order({ do: 'colleague', kind: 'tag', record: '已成交', rename: '生日蛋糕' })
  await press(program, '添加自动化')
  await page
    .getByRole('listitem')
    .filter({ has: page.getByRole('heading', { name: '关键词自动回复', exact: true }) })
    .getByRole('button', { name: '选用' })
    .click()
  // The second click of a double click lands on the palette behind the closed dialog, and adds nothing.
  await inPalette(program, '延迟等待').dispatchEvent('click', { detail: 2 })
  const word = page.getByLabel('条件关键词输入 1')
  // The click also adds the typed keyword, which moves the button under the pointer.
  await word.fill('蛋糕')
  await press(program, '添加条件')
  // The trigger goes back to a single condition, which is all that the stored rule may contain at
  // the end.
  await page.getByLabel('移除条件 2').click()
  // 蛋糕 was already added by the click above. The loop therefore adds 多少钱 and then meets a
  // duplicate, which stays in the field instead of being taken over. The stored keywords are
  // ['蛋糕', '多少钱'], in the order of entry.
  for (const each of ['多少钱', '蛋糕']) {
    await word.fill(each)
    await word.press('Enter')
  }
  expect(await word.inputValue()).toBe('蛋糕')
  await word.fill('')
  await page.getByLabel('消息内容', { exact: true }).fill('六寸188元，八寸258元。')
  // A look at another choice costs nothing.
  for (const [choice, other] of [
    ['触发事件', '请选择触发事件'],
    ['触发方式', '任意消息'],
    ['消息类型', '图片'],
  ] as const) {
    // The first value is noted and chosen again after the detour. The keywords and the message
    // text entered so far must survive it, which the comparison with the stored rule proves later.
    const select = page.getByLabel(choice, { exact: true })
    const chosen = await select.inputValue()
    await select.selectOption(other)
    await select.selectOption(chosen)
  }
  const event = page.getByLabel('触发事件', { exact: true })
  const replied = await event.inputValue()
  await event.selectOption('conversation_opened')
  const initiator = page.getByLabel('对话发起人')
  await initiator.selectOption('指定发起人')
  await press(program, /^选择发起人/)
  await page.getByRole('checkbox', { name: '平台消息' }).uncheck()
  await page.keyboard.press('Escape')
  // With 平台消息 unchecked, three initiators are left. Going to 不限制 and back must restore these three
  // and not the full set, which the button's text shows.
  for (const who of ['不限制', '指定发起人']) await initiator.selectOption(who)
  await button(program, '选择发起人：顾客、人工客服、自动化').waitFor()
  // Back to the event noted above, because the keyword condition expected in the stored rule
  // belongs to it.
  await event.selectOption(replied)

  // Drops one step before the message, and one at the end.
  const message = step(program, '发送消息')
  // The target point is measured from the top left corner of the message step. The stored nodes
  // are compared in order, so a drop that landed behind the message would fail there.
  await inPalette(program, '添加顾客标签').dragTo(message, { targetPosition: { x: 200, y: 50 } })
  await page.getByRole('button', { name: '选择顾客标签' }).click()
  await page.getByLabel('生日蛋糕（需求）').check()
  await page.keyboard.press('Escape')
  // A double click must add one step, not two. With two of them `branch` would match both, and
  // Playwright refuses to act on a locator that matches more than one element.
  await inPalette(program, '如果').dblclick()
  // The locator is evaluated at each use, so this constant also finds the later 如果 steps after the
  // first has been removed.
  const branch = step(program, '如果')
  // A step with others in it is removed only after a question; an empty one goes at once.
  const question = page.getByRole('alertdialog', { name: '移除“如果”' })
  const isGone = () => expect.poll(() => page.locator('.flow-step[data-type="if"]').count()).toBe(0)
  await inPalette(program, '延迟等待').dragTo(branch.getByRole('region', { name: '否则' }))
  await press(program, '移除 如果')
  await question.getByRole('button', { name: '取消' }).click()
  expect(await branch.getByLabel('等待类型').count()).toBe(1)
  await press(program, '移除 如果')
  // The question counts what would be removed along with the step, here the one wait step in 否则.
  await question.getByText('1 个动作').waitFor()
  await question.getByRole('button', { name: '移除' }).click()
  await isGone()
  await inPalette(program, '如果').dblclick()
  await press(program, '移除 如果')
  await isGone()
  await inPalette(program, '如果').dblclick()
  await branch.getByRole('button', { name: '添加条件' }).click()
  // No value is chosen for this condition. The stored rule is expected to hold `false` for it.
  await branch.getByLabel('条件字段 1').selectOption({ label: '客资' })
  // Fields with fixed options are compared with these.
  for (const [place, name] of [
    [2, '取货方式'],
    [3, '喜好'],
  ] as const) {
    await branch.getByRole('button', { name: '添加条件' }).click()
    await branch.getByLabel(`条件字段 ${place}`).selectOption({ label: name })
  }
  // A part of an option can be searched for, but nothing is equal to it.
  const [operator, value] = [branch.getByLabel('条件运算符 2'), branch.getByLabel('条件值 2')]
  // `value` is looked up by its label at each use, so the same constant serves for the text box
  // under 包含 and for the list of options under 等于.
  await operator.selectOption('包含')
  await value.fill('自取')
  await operator.selectOption('等于')
  expect(await value.inputValue()).toBe('')
  await value.selectOption('到店自取')
  await branch.getByLabel('条件值 3').click()
  await page.getByRole('checkbox', { name: '茶味' }).check()
  await page.keyboard.press('Escape')
  // Goes to another field and back. The checked 茶味 must still be there, since the stored condition
  // is expected to contain it.
  for (const name of ['取货方式', '喜好']) await branch.getByLabel('条件字段 3').selectOption({ label: name })
  // This step is expected under `yes` in the stored rule, while `no` stays empty: the wait step
  // dropped into 否则 earlier went away with its branch.
  await inPalette(program, '发送消息').dragTo(branch.getByRole('region', { name: '如果' }))
  await branch.getByLabel('消息类型').selectOption('抖音问题引导卡')
  await branch.getByRole('button', { name: '发送账号' }).click()
  await page.getByLabel('抖音 · 小满面包房').check()
  await page.keyboard.press('Escape')
  // An account with a single card of this type gets it selected.
  await expect
    .poll(() => branch.getByLabel('抖音 · 小满面包房卡片').locator('option:checked').innerText())
    .toBe('您想了解什么')

  // With `after` the answer is dropped once the cloud has acted on the request, so the rule exists
  // although the page can't know it.
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: `${API}/records/automation` })
  await press(program, '保存')
  await said(program, '回执未确认，请重试原保存请求。')
  // While the outcome is open, the rule can be neither edited nor left, so a repeated request
  // still carries the same content.
  expect(await page.getByLabel('规则名称').isEditable()).toBe(false)
  expect(await button(program, '取消').isDisabled()).toBe(true)
  // The rule is in the list though the first reading after the save is lost.
  cloud.order({ do: 'lose', when: 'before', method: 'GET', path: `${API}/automations` })
  await press(program, '查询原保存结果')
  await said(program, '规则已保存')

  // The switch changes once the list has been reloaded.
  await page.getByLabel('关键词自动回复状态').click()
  // Returns a list on purpose of the count: the comparison with `[true]` also fails if the
  // repeated save has stored the rule twice.
  const flows = async () => (await stored(program)).filter(({ name }) => name === '关键词自动回复')
  await expect.poll(async () => (await flows()).map(({ data }) => data.enabled)).toEqual([true])
  const [flow] = await flows()
  expect(flow?.data.trigger.conditions?.items).toEqual([
    { field: 'message_content', op: 'contain', value: ['蛋糕', '多少钱'] },
  ])
  // Further properties of a node are ignored here, but arrays must have the same length. An
  // additional step at the top or in the branch would therefore fail.
  expect(flow?.data.nodes).toMatchObject([
    { type: 'tag', tag_ids: [expect.any(String)] },
    { type: 'send', text: '六寸188元，八寸258元。' },
    {
      type: 'if',
      conditions: {
        items: [
          { field: 'is_resource', op: 'eq', value: false },
          { field: 'field:pickup', op: 'eq', value: '到店自取' },
          { field: 'field:taste', op: 'contain', value: ['茶味'] },
        ],
      },
      yes: [{ type: 'send', message_type: 'question_card' } satisfies Partial<SendNode>],
      no: [],
    },
  ])

  // What a condition asks for stays visible after a colleague has changed the options.
  cloud.order({ do: 'colleague', kind: 'field', record: '取货方式', data: { options: ['自提', '配送'] } })
  cloud.order({ do: 'colleague', kind: 'field', record: '喜好', data: { options: ['少糖'] } })
  await press(program, '关键词自动回复')
  const options = () => value.locator('option').allInnerTexts()
  // The colleague's two options come first, followed by the stored 到店自取, which is no longer on
  // offer but is still what the condition compares with.
  await expect.poll(options).toEqual(['请选择', '自提', '配送', '到店自取'])
  expect(await value.inputValue()).toBe('到店自取')
  await branch.getByLabel('条件值 3：茶味').waitFor()
  // Both operators compare with an option, so the value stays, unlike at the change from 包含 to 等于.
  await operator.selectOption('不等于')
  expect(await value.inputValue()).toBe('到店自取')
  // A field that has become free text is compared with any.
  cloud.order({ do: 'colleague', kind: 'field', record: '取货方式', data: { type: '文本' } })
  // The attribute shows that the list of options has given way to a text box; free text can't be
  // filled in before that.
  await expect.poll(() => value.getAttribute('maxlength')).toBe('2000')
  await value.fill('驿站')
})

journey('the list keeps its order and its scopes through refusals and lost answers', patient, async ({ program }) => {
  const { page, cloud } = program
  const fields = `${API}/customer-resources`
  // Refuses each reading of the customers' fields throughout the journey, so the list and the
  // editor have to work without them.
  cloud.order({ do: 'answer', when: 'before', status: 403, times: 'all', path: fields })
  await openFlows(program)
  const names = () => page.locator('.automation tbody td.name').allInnerTexts()
  const before = await names()
  const [first = '', second = '', third = '', ...rest] = before
  const row = (name: string) => page.getByRole('row', { name })

  cloud.order({ do: 'answer', when: 'before', status: 409, method: 'PUT', path: `${API}/automations/order` })
  await row(first).dragTo(row(third))
  // The old order is also what the list shows before the move, so comparing at once would prove
  // nothing. The request must have been sent first.
  await expect.poll(() => cloud.requests.filter(({ path }) => path.endsWith('/automations/order')).length).toBe(1)
  await expect.poll(names).toEqual(before)
  await expect.poll(() => button(program, first).isEnabled()).toBe(true)
  await row(first).dragTo(row(third))
  // [A, B, C, …] becomes [B, C, A, …]: dropped on the third row, the first rule lands behind it
  // and the two others move up.
  await expect.poll(names).toEqual([second, third, first, ...rest])
  await expect
    .poll(async () => (await stored(program)).map(({ name }) => name))
    .toEqual([second, third, first, ...rest])

  // Matched by 生效 alone, because the rest of the button's text changes with the saved scope.
  const scope = row(second).getByRole('button', { name: /生效/ })
  await scope.click()
  const dialog = page.getByRole('dialog', { name: '设置生效范围' })
  await dialog.getByLabel('同一顾客生效次数').selectOption('限制')
  await dialog.getByLabel('限制次数').fill('3')
  // The accounts are there again after a look at "不限制", which is saved without any.
  const channels = dialog.getByLabel('指定渠道')
  await channels.selectOption('指定渠道')
  await dialog.getByRole('button', { name: /^选择渠道/ }).click()
  await page.getByRole('checkbox').first().check()
  await page.keyboard.press('Escape')
  const chosen = await dialog.getByRole('button', { name: /^选择渠道/ }).innerText()
  for (const way of ['不限制', '指定渠道']) await channels.selectOption(way)
  expect(await dialog.getByRole('button', { name: /^选择渠道/ }).innerText()).toBe(chosen)
  await channels.selectOption('不限制')
  await dialog.getByText('周日').click()
  await dialog.getByRole('button', { name: '添加时间段' }).click()
  // Only the end is typed; the start keeps its default. Times are stored as seconds since
  // midnight: 23:59 is 23 × 3600 + 59 × 60 = 86,340, and the start of 32,400 is 09:00. Sunday is
  // stored as day 6.
  await dialog.getByLabel('周日结束时间 1').fill('23:59')
  cloud.order({ do: 'lose', when: 'after', method: 'PUT', path: `${API}/records/automation/<id>` })
  await dialog.getByRole('button', { name: '确定' }).click()
  await dialog.getByRole('button', { name: '查询原保存结果' }).click()
  await said(program, '生效范围已保存')
  await expect.poll(() => scope.innerText()).toBe('指定时间生效 · 生效 3 次')
  const changed = (await stored(program)).find(({ name }) => name === second)
  expect(changed?.data).toMatchObject({
    execution_limit: 3,
    channel_ids: [],
    schedule: [{ day: 6, start: 32_400, end: 86_340 }],
  })

  await press(program, first)
  const text = page.getByLabel('消息内容', { exact: true })
  await text.fill('欢迎光临。')
  // The editor stays as it is while the customers' fields, which this user may not read, are asked for again.
  const asked = () => cloud.requests.filter(({ path }) => path === fields).length
  // Taken before the colleague's change, so a higher count later proves that the page has asked
  // again in the meantime.
  const earlier = asked()
  cloud.order({ do: 'colleague', kind: 'field', record: '取货方式', rename: '取货' })
  await expect.poll(asked).toBeGreaterThan(earlier)
  expect(await text.inputValue()).toBe('欢迎光临。')

  // Changes the rule again before the list has been reloaded.
  cloud.order({ do: 'delay', ms: 1000, method: 'GET', path: `${API}/automations` })
  await press(program, '保存')
  // The switch is pressed while the reloaded list is still on its way. The stored rule must have
  // both changes, switched off and with the new text, so the switch may not send the earlier text
  // back.
  await page.getByLabel(`${first}状态`).click()
  await expect
    .poll(async () => (await stored(program)).find(({ name }) => name === first)?.data)
    .toMatchObject({ enabled: false, nodes: [{ text: '欢迎光临。' }] })
})
