/*
 * Drives the customer list and the profile beside it through a page, while the cloud is told to
 * lose, delay or answer requests and to let a colleague interfere. Each journey starts with
 * openCustomers, acts through the visible labels, and then checks the screen, the requests that
 * the cloud recorded, or what a direct call returns. An order to the cloud is given before the
 * step that it disturbs, so the place of an order among the steps matters. The helpers keep no
 * state: they build their locators anew from the running program.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import type { HistoryPage } from '#common/console/conversations.ts'
import type { CustomerCondition, CustomerPage } from '#common/console/customers.ts'
import { journey, patient } from '../support/journey-shared.ts'
import { button, press, said } from '../support/moves.ts'
import { type RunningProgram, samples } from '../support/program.ts'

/**
 * sent() puts this before its path, so its callers pass only the rest, while orders to the cloud
 * and direct calls need the whole path.
 */
const API = '/v1/private-customer'

/**
 * Returns only when a first row is there, so that a journey can filter or click at once. A list
 * without customers would make it time out.
 */
async function openCustomers(program: RunningProgram) {
  await program.signIn()
  await program.page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, '顾客')
  await rows(program).first().waitFor()
}
/**
 * Finds the buttons inside the table, which open a profile when clicked. A click needs exactly one
 * match, so callers narrow the list or the locator first.
 */
const rows = ({ page }: RunningProgram) => page.getByRole('table', { name: '顾客' }).getByRole('button')
const profile = ({ page }: RunningProgram) => page.getByRole('complementary', { name: '顾客资料' })
/**
 * The path is matched by its beginning, so '/customers/' also catches longer paths and query
 * strings. Callers narrow the result themselves and take the last match for the latest request.
 */
const sent = ({ cloud }: RunningProgram, method: string, path: string) =>
  cloud.requests.filter(request => request.method === method && request.path.startsWith(`${API}${path}`))

/**
 * Waits until a single row is left and holds the name, which is why callers may click
 * rows(program) without choosing. Two customers with that name would keep it from passing.
 */
async function findByName(program: RunningProgram, name: string) {
  const box = program.page.getByLabel('搜索顾客')
  await box.fill(name)
  await box.press('Enter')
  await expect.poll(() => rows(program).allInnerTexts()).toEqual([expect.stringContaining(name)])
}

journey(
  'the customers of a tag are taken along, and a talk is shown to somebody else',
  patient,
  async ({ program }) => {
    const { page, cloud, home, dialogs } = program
    await openCustomers(program)
    // The preset range ends when "筛选" is pressed, so it includes who has come since the page was opened.
    const opened = Date.now() / 1000
    await press(program, '过滤选项')
    await press(program, '筛选')
    await expect.poll(() => button(program, '过滤选项').innerText()).not.toBe('')
    const search = sent(program, 'POST', '/customers/search').at(-1)?.body as { conditions: CustomerCondition[] }
    // The second element is the end of the range, in seconds like opened. flat() copes with a list
    // as well as a single value; if there is no second element, Number gives NaN and the
    // comparison fails.
    expect(Number([search.conditions[0]?.value].flat()[1])).toBeGreaterThan(opened)

    await press(program, '过滤选项')
    await page.getByLabel('条件字段 1').selectOption({ label: '顾客标签' })
    // No tag is chosen yet, so this press has to bring up the message about an empty field.
    await press(program, '筛选')
    await said(program, '此项不能为空')
    await press(program, '顾客标签 1')
    await page.getByRole('dialog', { name: '顾客标签 1' }).getByLabel('会员').check()
    await page.keyboard.press('Escape')
    await press(program, '筛选')
    const total = page.getByText(/^共\d+条记录$/)
    await expect.poll(() => total.innerText()).not.toBe('共0条记录')
    await expect.poll(() => button(program, '过滤选项').innerText()).not.toBe('')
    // The file is compared with this number below, so it is read only after the total has left
    // zero. For 共12条记录 the match is a list with '12' in it, which Number turns into 12.
    const found = Number((await total.innerText()).match(/\d+/))

    // The export is created although its answer is lost. Looking up the original request has to
    // find that task; a second creation would show as a second row, which the count of 1 rules
    // out.
    cloud.order({ do: 'lose', when: 'after', method: 'POST', path: `${API}/customer-exports` })
    await press(program, '导出')
    await press(program, '确认导出')
    await press(program, '查询原导出请求')
    const task = page.getByRole('table', { name: '导出任务' }).locator('tbody tr')
    await task.getByText('已完成').waitFor()
    expect(await task.count()).toBe(1)
    const file = join(home, '会员.csv')
    await dialogs.answer('save', file)
    await press(program, '下载')
    await said(program, '已保存导出文件')
    // The first line is the header, and each other line is one customer. Without trim() the line
    // break at the end would add an empty entry and the length would be one too high.
    const [head, ...lines] = readFileSync(file, 'utf8').trim().split('\r\n')
    expect(head).toContain('姓名')
    expect(lines).toHaveLength(found)
    expect(lines.every(line => line.includes('会员'))).toBe(true)

    await press(program, '顾客中心')
    // The filter still refers to this tag. When it is opened again, it has to mark the condition
    // as no longer valid instead of dropping it.
    cloud.order({ do: 'colleague', kind: 'tag', record: '会员', action: 'delete' })
    await press(program, '过滤选项')
    await button(program, '顾客标签 1：标签已失效').waitFor()
    await page.keyboard.press('Escape')
    // A typed name counts without Enter, too.
    await page.getByLabel('搜索顾客').fill('林知夏')
    await press(program, '导出')
    await press(program, '确认导出')
    // The second row shows that another export was created, so the last recorded request is the
    // one that should carry the typed name.
    await task.nth(1).waitFor()
    expect(sent(program, 'POST', '/customer-exports').at(-1)?.body).toMatchObject({ filters: { q: '林知夏' } })
    await press(program, '顾客中心')
    await expect.poll(() => rows(program).allInnerTexts()).toEqual([expect.stringContaining('林知夏')])
    await rows(program).click()
    await press(program, '对话记录')
    await page.getByRole('region', { name: '顾客对话记录' }).getByText('妈妈过生日').first().waitFor()
    await press(program, '分享')
    const link = await page.getByRole('dialog', { name: '分享对话记录' }).locator('code').innerText()
    // Fetched from the test and not from the page, with nothing added to the request, as somebody
    // else would open the link.
    expect(await (await fetch(link)).text()).toContain('妈妈过生日')
    await press(program, '取消')

    cloud.order({ do: 'console-access', menus: ['reports'] })
    // The profile has to go without any press. This wait comes first because count() looks once
    // and doesn't wait for the menu to change.
    await profile(program).waitFor({ state: 'detached' })
    expect(await button(program, '顾客').count()).toBe(0)
  },
)

journey('the talks of one customer after another are read, also before an empty one', patient, async ({ program }) => {
  const { page, cloud } = program
  // The low window makes the profile longer than its visible part, without which it couldn't be
  // scrolled below.
  await page.setViewportSize({ width: 1280, height: 600 })
  await openCustomers(program)
  // After an event the history would be read again, which ends the empty answer below.
  cloud.order({ do: 'lose', when: 'before', times: 'all', path: `${API}/events` })
  const history = page.getByRole('region', { name: '顾客对话记录' })
  const customer = rows(program).filter({ hasText: '林知夏' })
  await customer.click()
  await press(program, '对话记录')
  await history.getByText('妈妈过生日').first().waitFor()
  // Takes the history path that the page itself used, so that the same talks can be read here and
  // the conversation's id be put into the prepared answer.
  const path = sent(program, 'GET', '/customers/').findLast(request => request.path.includes('/history'))?.path ?? ''
  const { items } = (await program.call('privateCustomerRequest', { method: 'GET', path })) as HistoryPage
  await rows(program).filter({ hasNotText: '林知夏' }).first().click()
  // The first customer's talk has to vanish with the change of profile, before that customer is
  // opened a second time.
  await history.getByText('妈妈过生日').first().waitFor({ state: 'detached' })
  await profile(program).getByText('顾客信息').waitFor()
  const scrolled = () => profile(program).evaluate(element => element.scrollTop)
  await profile(program).evaluate(element => element.scrollTo(0, element.scrollHeight))
  // Proves that the profile really was scrolled; otherwise the 0 expected after the change would
  // say nothing.
  expect(await scrolled()).toBeGreaterThan(0)

  // The page of history is empty but names an earlier conversation. The button for earlier
  // messages has to be offered even so, and pressing it has to bring the talk.
  const body = { items: [], previous_conversation_id: items[0]?.conversation_id }
  // The query is cut off, so that /a/history?limit=5 becomes /a/history and the order names the
  // path alone.
  cloud.order({ do: 'answer', when: 'before', status: 200, body, path: path.replace(/\?.*/, '') })
  await customer.click()
  // The next profile begins with the customer's name.
  expect(await scrolled()).toBe(0)
  await press(program, '加载更早消息')
  await history.getByText('妈妈过生日').first().waitFor()
})

journey('a search without a button ends when its field is emptied', patient, async ({ program }) => {
  const { page } = program
  await openCustomers(program)
  // With "as const" each entry stays a fixed triple, so section and field are known as strings and
  // found as a pattern.
  for (const [section, field, found] of [
    ['顾客', '搜索顾客', /林知夏/],
    ['AI员工', '搜索AI员工', /小麦/],
  ] as const) {
    await press(program, section)
    await page.getByLabel(field).fill('查无此人')
    await page.getByLabel(field).press('Enter')
    // The empty result has to be seen before the field is emptied. Otherwise the old list might
    // still stand there, and the last wait would pass though nothing had come back.
    await said(program, '暂无数据')
    await page.getByLabel(field).fill('')
    await page.getByRole('button', { name: found }).first().waitFor()
  }
})

journey('a talk shared by mistake is closed again, from any screen', patient, async ({ program }) => {
  const { page, cloud } = program
  await openCustomers(program)
  await findByName(program, '林知夏')
  await rows(program).click()
  // Reads the link before it leaves the dialog by the given button. In this journey the copied
  // link is the one that is withdrawn later, while the one left with 取消 stays open.
  async function share(answer: '复制链接' | '取消') {
    await press(program, '分享')
    const link = await page.getByRole('dialog', { name: '分享对话记录' }).locator('code').innerText()
    await press(program, answer)
    return link
  }
  // Asks for the link itself instead of trusting the screen: 200 means that it opens, 404 that it
  // is closed.
  const statusOf = async (link: string) => (await fetch(link)).status
  const seen = await share('取消')
  const link = await share('复制链接')
  await press(program, '关闭顾客资料')
  await page.getByRole('link', { name: '公号获客' }).click()

  const withdrawal = { method: 'DELETE', path: `${API}/customers/<id>/shares/<share>` }
  cloud.order({ do: 'lose', when: 'before', ...withdrawal })
  // The withdrawal is lost before it takes effect. If the double click sent another one, that
  // could close the link behind the message of failure; the 200 rules this out.
  await button(program, '停止分享').dblclick()
  await said(program, '分享没有停止，链接可能还打得开')
  expect(await statusOf(link)).toBe(200)
  // Now the share is withdrawn but the answer is lost. The first retry meets this loss, and the
  // second has to end in success although the share is already gone.
  cloud.order({ do: 'lose', when: 'after', ...withdrawal })
  for (const _ of [1, 2]) await press(program, '重试')
  await said(program, '已停止分享，链接打不开了')
  expect(await statusOf(link)).toBe(404)
  expect(await statusOf(seen)).toBe(200)

  await page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, '顾客')
  await findByName(program, '林知夏')
  await rows(program).click()
  // An earlier withdrawal doesn't keep the customer from being shared again: the new link opens.
  expect(await statusOf(await share('复制链接'))).toBe(200)
})

journey('the columns stand as they were sorted, and a lost answer is looked up', patient, async ({ program }) => {
  const { page, cloud } = program
  await openCustomers(program)
  const heads = page.getByRole('table', { name: '顾客' }).getByRole('columnheader')
  expect((await heads.allInnerTexts()).slice(3)).toEqual(['微信', '电话', '顾客标签'])
  await press(program, '列设置')
  const popover = page.getByRole('dialog', { name: '自定义列' })
  await popover.getByRole('listitem').filter({ hasText: '顾客标签' }).focus()
  // Space lifts the tag column and Escape takes the three moves back, while the popover has to
  // stay open. Then Space lifts it again, one ArrowUp carries it over 电话 and Space drops it: 微信,
  // 电话, 顾客标签 become 微信, 顾客标签, 电话.
  for (const key of ['Space', 'ArrowUp', 'ArrowUp', 'ArrowUp', 'Escape', 'Space', 'ArrowUp', 'Space'])
    await page.keyboard.press(key)
  await popover.getByLabel('隐藏微信').click()
  // The columns are stored but the answer is lost. The look-up brings them into the table while
  // the popover stays open, and only the second 确认 closes it.
  cloud.order({ do: 'lose', when: 'after', method: 'PUT', path: `${API}/customer-columns` })
  await press(program, '确认')
  await press(program, '查询当前列配置')
  await said(program, '已读取当前列配置，请核对')
  expect((await heads.allInnerTexts()).slice(3)).toEqual(['顾客标签', '电话'])
  await press(program, '确认')
  await popover.waitFor({ state: 'detached' })
})

journey('a customer is changed where it stands, and never over a colleague', patient, async ({ program }) => {
  const { page, cloud } = program
  await openCustomers(program)
  await findByName(program, '林知夏')
  await rows(program).click()
  const panel = profile(program)
  const face = 'https://wx.qlogo.cn/face/1'
  // The picture's address is answered with a local sample, so the journey needs no network for it.
  await page.route(face, route => route.fulfill({ path: join(samples, 'photo.jpg') }))
  cloud.order({ do: 'colleague', kind: 'customer', record: '林知夏', data: { avatar: face } })
  await panel.getByRole('img', { name: '林知夏' }).waitFor()
  await panel.getByRole('button', { name: '添加更多信息' }).click()
  await page.getByRole('menuitem', { name: '手机号' }).click()
  await page.getByLabel('编辑手机号 2').fill('057188886666')
  await page.keyboard.press('Enter')
  await panel.getByRole('button', { name: '057188886666' }).waitFor()

  await panel.getByRole('button', { name: '添加标签' }).click()
  await page.getByLabel('搜索顾客标签').fill('回电')
  // The list stays where the next press is aimed at.
  const place = () => page.getByRole('dialog', { name: '添加标签' }).boundingBox()
  const before = await place()
  await page.getByRole('button', { name: '跟进' }).click()
  await panel.getByRole('button', { name: '移除标签 待回电' }).waitFor()
  expect(await place()).toEqual(before)
  // Checked only after 待回电 has appeared, since count() looks at once and would say nothing about a
  // change still under way.
  expect(await panel.getByRole('button', { name: '移除标签 已成交' }).count()).toBe(0)
  await page.keyboard.press('Escape')

  // Whatever a field holds can be taken back.
  const unset = panel.getByRole('button', { name: '点击选择' })
  await panel.getByRole('button', { name: '到店自取' }).click()
  await page.getByRole('menuitem', { name: '清除' }).click()
  // Counts the fields that show no value: one after the pickup is cleared, two after both tastes
  // are switched off.
  await expect.poll(() => unset.count()).toBe(1)
  // The focus has to return to the field that was just cleared, so that the keyboard can go on
  // from there.
  expect(await unset.evaluate(button => button === document.activeElement)).toBe(true)
  await panel.getByRole('button', { name: '少糖、茶味' }).click()
  for (const taste of ['少糖', '茶味']) await page.getByRole('menuitemcheckbox', { name: taste }).click()
  await page.keyboard.press('Escape')
  await expect.poll(() => unset.count()).toBe(2)
  const search = { q: '林知夏', conditions: [], limit: 1, offset: 0 }
  const found = await program.call('privateCustomerRequest', {
    method: 'POST',
    path: `${API}/customers/search`,
    body: search,
  })
  // Asks the cloud, because the screen alone wouldn't prove that the cleared values were stored.
  // Only the two named fields are compared; others are ignored.
  expect((found as CustomerPage).items[0]?.data.fields).toMatchObject({ pickup: '', taste: [] })

  // A colleague's change that arrives while the editor is open is neither undone nor overwritten.
  const birthday = panel.locator('dl > div').filter({ hasText: '生日' }).getByRole('button')
  // Birthday and summary change together. The open editor covers only the birthday, so the new
  // summary on the screen tells that the colleague's change has arrived and the journey may go on.
  const colleagueWrites = async (date: string) => {
    const data = { fields: { birthday: date }, summary: `生日是${date}` }
    cloud.order({ do: 'colleague', kind: 'customer', record: '林知夏', data })
    await said(program, data.summary)
  }
  await birthday.click()
  await colleagueWrites('9月1日')
  // Nothing was typed, but the editor was opened with the older date. Saving that would undo 9月1日.
  await page.keyboard.press('Enter')
  await expect.poll(() => birthday.innerText()).toBe('9月1日')
  await birthday.click()
  await page.getByLabel('编辑生日').fill('9月9日')
  await colleagueWrites('9月2日')
  await page.keyboard.press('Enter')
  // This time a date was typed, so the two changes clash. The page offers a look-up, and the
  // colleague's 9月2日 stays instead of the typed 9月9日.
  await press(program, '查询当前顾客资料')
  await expect.poll(() => birthday.innerText()).toBe('9月2日')

  // The screen hasn't polled the colleague's change yet.
  const unheard = cloud.order({ do: 'delay', method: 'GET', path: `${API}/events` })
  // The colleague changes another field than the one edited here, and the save still has to be
  // stopped, since it rests on an older state of the customer.
  cloud.order({ do: 'colleague', kind: 'customer', record: '林知夏', data: { remark_name: '林姐' } })
  await birthday.click()
  await page.getByLabel('编辑生日').fill('10月1日')
  await page.keyboard.press('Enter')
  await said(program, '资料保存状态已改变，请核对当前值。')
  await press(program, '查询当前顾客资料')
  // The stopped save has left nothing behind. Only the second try, made after the look-up, may
  // store 10月1日.
  await expect.poll(() => birthday.innerText()).not.toBe('10月1日')
  await birthday.click()
  await page.getByLabel('编辑生日').fill('10月1日')
  await page.keyboard.press('Enter')
  await expect.poll(() => birthday.innerText()).toBe('10月1日')

  // The events have to flow again, because the page must hear below that the field was deleted.
  unheard.end()

  // What is being typed outlives its field.
  await birthday.click()
  await page.getByLabel('编辑生日').fill('11月11日')
  cloud.order({ do: 'colleague', kind: 'field', record: '生日', action: 'delete' })
  await press(program, '复制已写内容')
  await said(program, '已复制')
  await panel.getByRole('button', { name: '添加更多信息' }).click()
  await page.getByRole('menuitem', { name: '描述' }).click()
  // Pasting into another field proves that the copied text is the one typed into the deleted
  // field.
  await page.getByLabel('编辑描述').press('ControlOrMeta+v')
  await page.keyboard.press('Enter')
  await panel.getByRole('button', { name: '11月11日' }).waitFor()

  cloud.order({ do: 'lose', when: 'after', method: 'PUT', path: `${API}/customers/<id>/block` })
  await panel.getByRole('button', { name: '屏蔽该顾客' }).click()
  await press(program, '确认')
  await press(program, '刷新顾客状态')
  await panel.getByRole('button', { name: '取消屏蔽该顾客' }).click()
  await said(program, '已取消屏蔽该顾客')
  // One request blocks and one unblocks. The refresh in between must only read: blocking again
  // would make three.
  expect(sent(program, 'PUT', '/customers/').filter(({ path }) => path.endsWith('/block'))).toHaveLength(2)
})
