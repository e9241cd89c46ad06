/*
 * Plays one customer from the first message to the report: the customer is answered, gets a phone
 * number and a label, is found by that label and raises the figures by one. The report is read at
 * the start, and later figures are compared with it, so the journey doesn't depend on what the
 * cloud counted beforehand. The last part exports the report and holds the spreadsheet against the
 * cards. Each step uses what the earlier ones left in the cloud, so their order is fixed.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import readExcel from 'read-excel-file/node'
import { expect } from 'vitest'
import { journey, patient } from '../support/journey-shared.ts'
import { button, press, said } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

const PHONE = '13712345678'

/** The report's cards by their titles. */
async function reported({ page }: RunningProgram): Promise<Record<string, string>> {
  const cards = page.locator('.console-figure')
  // The cards can be there before their figures, so this waits for a digit in the first one.
  await expect.poll(() => cards.first().locator('b').innerText()).toMatch(/\d/)
  const read = await cards.evaluateAll(all => all.map(card => [...card.children].map(part => part.textContent ?? '')))
  // A card's first child is its title and the second its figure; what follows is dropped.
  return Object.fromEntries(read.map(([label = '', value = '']) => [label, value]))
}

/** Presses `button` at the moment in which the fading `panel` leaves the page, as fast hands do. */
async function onceGone(panel: Locator, button: Locator) {
  const fading = await panel.elementHandle()
  // Runs inside the page, so no round trip lies between the removal and the click. The call
  // returns once the observer is set, not after the click.
  await button.evaluate((button: HTMLElement, fading) => {
    const watch = new MutationObserver(() => {
      if (fading?.isConnected) return
      watch.disconnect()
      button.click()
    })
    // Without `subtree` this sees direct children of the body alone, so the panel, or an element
    // around it, has to hang there.
    watch.observe(document.body, { childList: true })
  }, fading)
}

journey('a new customer is answered, served, found again and counted', patient, async ({ program }) => {
  const { page, cloud, dialogs, home } = program
  await program.signIn()
  // The report's days are those of China's time zone.
  const inspector = await page.context().newCDPSession(page)
  await inspector.send('Emulation.setTimezoneOverride', { timezoneId: 'Asia/Shanghai' })
  await page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, '数据报表')
  const before = await reported(program)
  // While an event refreshes the figures, their button can still be pressed.
  const refresh = cloud.order({ do: 'delay', method: 'POST', path: '/v1/private-customer/reports' })
  cloud.order({ do: 'console-access' })
  // Resolves when a request has reached the order, so the button is looked at while the refresh
  // still waits for its answer.
  await refresh.met
  expect(await button(program, '数据导出').isEnabled()).toBe(true)
  refresh.end()

  await press(program, '对话')
  cloud.order({ do: 'customer', name: '赶路的人', text: '请问海盐卷多少钱一个', account: 'douyin' })
  await page.getByRole('region', { name: '聊天列表' }).getByRole('button', { name: '赶路的人' }).click()
  const talk = page.getByRole('list', { name: '对话内容' })
  await talk.getByText(/海盐卷9元/).waitFor()
  await press(program, /激活输入框/)
  await page.getByLabel('输入消息').fill('下午三点还有一炉，给您留两个？')
  await press(program, '发送')
  await talk.getByText('下午三点还有一炉，给您留两个？').waitFor()

  await press(program, '添加更多信息')
  await page.getByRole('menuitem', { name: '手机号' }).click()
  await page.getByLabel('编辑手机号').fill(PHONE)
  await page.keyboard.press('Enter')
  const known = page.getByRole('complementary', { name: '顾客信息' })
  // Its row stays from the typed text to the saved one, and with it the focus.
  const phone = known.getByRole('button', { name: PHONE })
  await expect.poll(() => phone.evaluate(row => row === document.activeElement)).toBe(true)
  await press(program, '添加标签')
  await page.getByLabel('搜索顾客标签').fill('待回电')
  await page.getByRole('group', { name: '跟进' }).getByRole('button', { name: '待回电' }).click()
  await known.getByRole('button', { name: '移除标签 待回电' }).waitFor()
  // Set up before Escape, since that key makes the panel leave.
  await onceGone(page.getByRole('dialog', { name: '添加标签' }), button(program, '结束'))
  await page.keyboard.press('Escape')
  await press(program, '确认结束')
  await said(program, '对话已结束')

  await press(program, '顾客')
  await press(program, '过滤选项')
  await page.getByLabel('条件字段 1').selectOption({ label: '顾客标签' })
  await press(program, '顾客标签 1')
  await page.getByRole('dialog', { name: '顾客标签 1' }).getByLabel('待回电').check()
  await page.keyboard.press('Escape')
  await press(program, '筛选')
  await page.getByRole('table', { name: '顾客' }).getByRole('button', { name: '赶路的人' }).waitFor()

  await press(program, '数据报表')
  // Gives a function, because `expect.poll` has to read the report again at each try: 12 before
  // and 13 now make 1.
  const more = (label: string) => async () => Number((await reported(program))[label]) - Number(before[label])
  await expect.poll(more('对话总数')).toBe(1)
  await expect.poll(more('新增客资数')).toBe(1)
  const week = await reported(program)
  // The file has the days that the field shows, and so has the screen afterwards.
  await press(program, /^日期范围/)
  await press(program, '过去一个月')
  const file = join(home, '报表.xlsx')
  // The answer has to be ready before the export opens the save dialog.
  await dialogs.answer('save', file)
  await press(program, '数据导出')
  await said(program, '导出成功')
  const after = await reported(program)
  // The month must count more than the days shown first; with equal figures, the comparison below
  // couldn't tell which range was exported.
  expect(Number(after.对话总数)).toBeGreaterThan(Number(week.对话总数))
  const sheets = await readExcel(readFileSync(file))
  // The first row holds the names and the second the figures, column by column.
  const [names = [], values = []] = sheets.find(({ sheet }) => sheet === '顾客数据')?.data ?? []
  expect(names).toContain('新增客资数')
  // Compares pairs, so that a failure names the figure that differs.
  for (const [at, name] of names.entries()) expect([name, String(values[at])]).toEqual([name, after[String(name)]])
})
