/*
 * Follows values that are typed but not yet stored, when a section is left, when the window would
 * close, and when a save is refused, held back or left without an answer. The first two journeys
 * use a form with its own save button; the last uses fields that save once they are left. An order
 * bends the coming save, the keyboard goes on meanwhile, and the result is read back from the
 * cloud or counted in its recorded requests. A save that is held back has to be ended before its
 * effect can be expected.
 */
import { expect } from 'vitest'
import type { TeamSettings } from '#common/channels/team.ts'
import { journey, patient } from '../support/journey-shared.ts'
import { button, press, said } from '../support/moves.ts'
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
  // The next phrase needs no mouse.
  await expect.poll(() => page.locator(':focus').getAttribute('aria-label')).toBe('添加一条固定短语')
  const question = page.getByRole('dialog', { name: '有未保存的更改' })
  const answer = (name: string) => question.getByRole('button', { name }).click()

  // Leaves for another section, then for another part of the program.
  await press(program, '顾客标签')
  await answer('关闭')
  await page.getByRole('link', { name: 'Morvia AI 工作台' }).click()
  // The save is lost before it takes effect, so "保存后，继续" must not leave the form. The phrase still
  // being there after the question is closed proves it.
  cloud.order({ do: 'lose', when: 'before', method: 'PUT', path: setting })
  await answer('保存后，继续')
  await said(program, '云端连接中断，请核对原请求结果')
  await answer('关闭')
  await phrase.waitFor()

  await press(program, '查询当前配置')
  await said(program, '已读取当前版本，请核对后重新保存')
  // Reading the current version hasn't thrown the phrase away: the form still counts as unsaved
  // and asks again, and now the save goes through.
  await press(program, '顾客标签')
  await answer('保存后，继续')
  await page.getByRole('heading', { name: '顾客标签' }).waitFor()

  await press(program, '线索识别')
  // The phrase is stored by now, so removing it makes the form unsaved once more.
  await press(program, '删除固定短语 微信支付')
  await page.getByRole('link', { name: 'Morvia AI 工作台' }).click()
  await answer('不保存，继续')
  await page.getByRole('region', { name: 'AI客服工作台' }).waitFor({ state: 'detached' })
  const saves = cloud.requests.filter(({ method, path }) => method === 'PUT' && path === setting)
  // One save was lost and one went through. The removal that was given up must not add a third.
  expect(saves).toHaveLength(2)
})

journey('a phrase is kept without Enter, too, but not one that is cancelled', patient, async ({ program }) => {
  const { page } = program
  await program.signIn()
  await openSettings(program, '线索识别')
  await page.getByRole('switch', { name: '排除固定短语' }).setChecked(true)
  // Leaves the phrase unconfirmed in its field, so that each caller decides what becomes of it.
  const type = async (phrase: string) => {
    await press(program, '添加一条固定短语')
    await page.getByLabel('输入固定短语').fill(phrase)
  }
  await type('微信支付')
  await press(program, '取消添加')
  await type('微信群')
  // Two Tabs lead over 确认添加 to 取消添加, where Enter gives up 微信群. The names only show where each step
  // lands; the loop doesn't use them.
  for (const _ of ['确认添加', '取消添加']) await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await type('微信号')
  await press(program, '保存')
  await said(program, '保存成功')
  const stored = () => program.call('privateCustomerRequest', { method: 'GET', path: setting })
  // Two of the three phrases were cancelled. 微信号 was still in its field when 保存 was pressed and
  // has to be stored nevertheless.
  expect(await stored()).toMatchObject({ data: { text_list: ['微信号'] } })

  // A filled list isn't emptied by its switch alone.
  const phrases = page.getByRole('switch', { name: '排除固定短语' })
  const question = page.getByRole('alertdialog')
  const answer = (name: string) => question.getByRole('button', { name }).click()
  // A plain click, because the switch asks before it turns, and setChecked fails when the state
  // doesn't change with the click.
  await phrases.click()
  await said(program, '关闭并保存后，已填写的 1 条内容会被删除，不能恢复。')
  await answer('取消')
  await page.getByRole('cell', { name: '微信号', exact: true }).waitFor()
  await phrases.click()
  await answer('关闭')
  await question.waitFor({ state: 'detached' })
  await press(program, '保存')
  await expect.poll(stored).toMatchObject({ data: { text_list: [] } })
})

journey('numbers that are typed while the last ones are being saved are stored whole', patient, async ({ program }) => {
  const { page, cloud } = program
  const read = (path: string) => program.call('privateCustomerRequest', { method: 'GET', path })
  const assignment = { method: 'PUT', path: '/v1/private-customer/team/assignment' }
  const team = '/v1/private-customer/team/settings'
  // Gives the first two weights as the cloud holds them. Comparing them with the fields needs the
  // page to list the team in the same order.
  const stored = async () => ((await read(team)) as TeamSettings).items.slice(0, 2).map(({ weight }) => weight)
  const [first, second] = [page.getByLabel(/^权重 /).first(), page.getByLabel(/^权重 /).nth(1)]
  /** Types into the first field and on into the next one, whose first digit meets a save that is held back. */
  async function typeOn(weight: string, digit: string) {
    const saving = cloud.order({ do: 'delay', ...assignment })
    await first.fill(weight)
    await first.press('Tab')
    // Only once the save has reached the cloud may the digit be typed; earlier, it wouldn't fall
    // into the save. The caller gets the order back and has to end it.
    await saving.met
    await page.keyboard.type(digit)
    return saving
  }
  await program.signIn()
  await openSettings(program, '客服排序与权重')
  await press(program, '客服权重')

  const saving = await typeOn('40', '3')
  saving.end()
  await said(program, '修改成功')
  // The 3 was typed during the save and the 5 after it. If the answer redrew the field, a digit
  // would be lost; 35 shows that text and caret were left alone.
  await page.keyboard.type('5')
  // The window closes with the caret in the field: it needn't ask.
  const asks = () => page.evaluate(() => !window.dispatchEvent(new Event('beforeunload', { cancelable: true })))
  // dispatchEvent returns false when a listener has prevented the default, so asks() is true when
  // the page would hold the window. The 5 hasn't been left with Tab, and yet 35 has to be stored
  // after this.
  expect(await asks()).toBe(false)
  await expect.poll(stored).toEqual([40, 35])

  // The first is refused, and the second was left before.
  cloud.order({ do: 'answer', when: 'before', status: 409, ...assignment })
  const refused = await typeOn('50', '45')
  await page.keyboard.press('Tab')
  // One save is held and another value stands behind it, so closing now would lose something and
  // the page has to ask.
  expect(await asks()).toBe(true)
  refused.end()
  // The refused 50 leaves 40 in place, but must not take 45 down with it.
  await expect.poll(stored).toEqual([40, 45])

  // The first save is unclear: the second weight waits in its field. The page doesn't read the team by itself.
  const quiet = cloud.order({ do: 'delay', path: '/v1/private-customer/events', times: 'all' })
  const unread = cloud.order({ do: 'lose', when: 'before', method: 'GET', path: team, times: 'all' })
  cloud.order({ do: 'lose', when: 'before', ...assignment })
  const lost = await typeOn('60', '5')
  lost.end()
  await button(program, '查询当前配置').waitFor()
  await page.keyboard.type('5')
  await page.keyboard.press('Tab')
  // Has to come before stored(), which reads the same path and would be lost as well.
  unread.end()
  // Screen and cloud in one look: the lost 60 has gone back to 40 in its field, while 55 is kept
  // on the screen and the cloud still has 45.
  expect([await first.inputValue(), await second.inputValue(), ...(await stored())]).toEqual(['40', '55', 40, 45])
  await press(program, '查询当前配置')
  // The look-up settles the first save, and the waiting 55 is then stored without being typed
  // again.
  await expect.poll(stored).toEqual([40, 55])
  quiet.end()

  const left = await typeOn('70', '65')
  // Leaves the section while 70 is held back and 65 has only been typed. Both have to arrive.
  await press(program, '对话规则')
  left.end()
  const threshold = page.getByLabel('首次响应超时时间')
  await threshold.waitFor()
  await expect.poll(stored).toEqual([70, 65])

  // The section is left during a save, and entered again before its end.
  const openWeights = async () => {
    await press(program, '客服排序与权重')
    await press(program, '客服权重')
  }
  await openWeights()
  // With an empty digit nothing is typed, so only 80 is on its way. The 75 entered after the
  // return must survive the end of that older save.
  const running = await typeOn('80', '')
  await press(program, '对话规则')
  await threshold.waitFor()
  await openWeights()
  await second.fill('75')
  await second.press('Tab')
  running.end()
  await expect.poll(stored).toEqual([80, 75])
  await press(program, '对话规则')

  const rules = '/v1/private-customer/settings/conversation_rules'
  const slow = cloud.order({ do: 'delay', method: 'PUT', path: rules })
  await threshold.fill('60')
  await threshold.press('Tab')
  await slow.met
  await page.keyboard.type('18')
  slow.end()
  await said(program, '保存成功')
  // 18 was typed during the save and 0 follows after it; 180 in the cloud proves that the field
  // was kept whole.
  await page.keyboard.type('0')
  await page.keyboard.press('Tab')
  const data = { first_response_seconds: 60, subsequent_response_seconds: 180 }
  await expect.poll(() => read(rules)).toMatchObject({ data })

  // The first was stored, though its answer is lost; the second follows once that is known.
  cloud.order({ do: 'lose', when: 'after', method: 'PUT', path: rules })
  await threshold.fill('90')
  await threshold.press('Tab')
  await page.keyboard.type('240')
  await button(program, '查询当前配置').waitFor()
  await page.keyboard.press('Tab')
  await press(program, '查询当前配置')
  const next = { first_response_seconds: 90, subsequent_response_seconds: 240 }
  await expect.poll(() => read(rules)).toMatchObject({ data: next })

  // When the section is left, "保存后，继续" looks an unclear save up, as the button does.
  cloud.order({ do: 'lose', when: 'after', method: 'PUT', path: rules })
  await threshold.fill('100')
  await threshold.press('Tab')
  await button(program, '查询当前配置').waitFor()
  await page.keyboard.type('250')
  await press(program, '顾客标签')
  await press(program, '保存后，继续')
  await page.getByRole('heading', { name: '顾客标签' }).waitFor()
  const last = { first_response_seconds: 100, subsequent_response_seconds: 250 }
  // A single read is enough here: the next section may appear only when both numbers have been
  // stored.
  expect(await read(rules)).toMatchObject({ data: last })
})
