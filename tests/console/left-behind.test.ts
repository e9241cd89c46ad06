/*
 * Drives the customer-service console through moments when work is unfinished as the user moves
 * on: another customer is opened, a colleague steps in, a send is refused, or the session ends.
 * The cloud is scripted with cloud.order before the step that triggers the request, and the page's
 * notices and fields are then read. A delay order gives back a handle whose met resolves once the
 * request is under way and whose end() lets it go on, so a journey can act in between. The later
 * steps of a journey build on the state left by the earlier ones.
 */
import { expect } from 'vitest'
import { journey, patient } from '../support/journey-shared.ts'
import { button, chooseInMenu, press, said } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'
import { openConsole } from './moves.ts'

const API = '/v1/private-customer'
const PHONE = '13712345678'

async function openInbox(program: RunningProgram) {
  await openConsole(program)
  await press(program, '对话')
}
/**
 * A string name matches as a substring of the button's accessible name, so a row can be found by
 * its customer or by the message text it shows, as is done below with 还有吗.
 */
const row = ({ page }: RunningProgram, name: string) =>
  page.getByRole('region', { name: '聊天列表' }).getByRole('button', { name })
const box = ({ page }: RunningProgram) => page.getByLabel('输入消息')
const known = ({ page }: RunningProgram) => page.getByRole('complementary', { name: '顾客信息' })

/**
 * Leaves the number in the field without confirming it. The caller's next click takes the focus
 * away, and that is what sends the customer-fields request, so orders about that request must be
 * placed before that click.
 */
async function typePhone(program: RunningProgram) {
  await press(program, '添加更多信息')
  await program.page.getByRole('menuitem', { name: '手机号' }).click()
  await program.page.getByLabel('编辑手机号').fill(PHONE)
}

journey('what fails for a customer who was left is told, and saved again', patient, async ({ program }) => {
  const { page, cloud } = program
  await program.signIn()
  await openInbox(program)
  for (const name of ['赶路的人', '等车的人']) cloud.order({ do: 'customer', name, text: '在吗', account: 'wecom' })
  // One order spoils one request: the later press on 重新保存 succeeds without the order being ended.
  // Call it again for each failure wanted.
  const fails = (what: string) =>
    cloud.order({ do: 'answer', when: 'before', status: 503, method: 'PUT', path: `${API}/conversations/<id>/${what}` })

  await row(program, '赶路的人').click()
  await typePhone(program)
  fails('customer-fields')
  await row(program, '等车的人').click()
  // By now the other customer is open, so the notice has to name whose number failed. The heading
  // checked next shows that the failure didn't pull the view back.
  await said(program, `赶路的人：手机号 ${PHONE}`)
  await page.getByRole('heading', { name: '等车的人', level: 2 }).waitFor()

  fails('customer-tags')
  await press(program, '添加标签')
  await page.getByLabel('搜索顾客标签').fill('待回电')
  await page.getByRole('group', { name: '跟进' }).getByRole('button', { name: '待回电' }).click()
  await said(program, '等车的人：添加标签 待回电')
  await page.keyboard.press('Escape')
  // Each failed change is kept with its own customer: the retry is offered after going back to
  // that row, first for the phone number, then for the tag.
  await row(program, '赶路的人').click()
  await press(program, '重新保存')
  await known(program).getByRole('button', { name: PHONE }).waitFor()
  await row(program, '等车的人').click()
  await press(program, '重新保存')
  await known(program).getByRole('button', { name: '移除标签 待回电' }).waitFor()
  // count() reads the page once without waiting, so it comes after the wait for the tag, which
  // shows that the second retry is through.
  expect(await button(program, '重新保存').count()).toBe(0)

  // The second change isn't blocked by the first, and builds on what the screen shows.
  const held = cloud.order({ do: 'delay', method: 'PUT', path: `${API}/conversations/<id>/customer-fields` })
  await typePhone(program)
  // This one click does two things: it takes the focus from the phone field, which sends the
  // delayed request, and it asks for the tag's removal while that request is still held.
  await button(program, '移除标签 待回电').click()
  await held.met
  held.end()
  // Both changes must survive together. If either were built on an outdated customer, the number
  // would vanish or the tag would come back.
  await known(program).getByRole('button', { name: PHONE }).waitFor()
  await button(program, '移除标签 待回电').waitFor({ state: 'detached' })
})

journey('what is written stays in hand when a colleague ends the conversation', patient, async ({ program }) => {
  const { page, cloud } = program
  await program.signIn()
  await openInbox(program)
  const writes = (text: string) => cloud.order({ do: 'customer', name: '赶路的人', text, account: 'wecom' })
  writes('在吗')
  // Text copied from a spreadsheet contains tabs.
  await page.getByLabel('搜索对话').fill('赶路\t的人\t')
  // A tab inside the name still counts, so this search finds nobody. The next one has its tab at
  // the end, where it is ignored, and finds the customer.
  await said(program, '暂无聊天记录')
  await page.getByLabel('搜索对话').fill('赶路的人\t')
  await row(program, '赶路的人').click()
  await press(program, /激活输入框/)
  await page.keyboard.type('海盐卷九块一个')
  writes('还有吗')
  // Wait for the new message to show in the row first. The check for a count reads once, and would
  // also find 0 before the message had arrived.
  await row(program, '还有吗').waitFor()
  expect(await row(program, '还有吗').locator('.count').count()).toBe(0)

  cloud.order({ do: 'colleague', conversation: '赶路的人', action: 'end' })
  await said(program, '对话已结束')
  const left = page.getByLabel('留下的文字')
  expect(await left.inputValue()).toBe('海盐卷九块一个')
  await press(program, '复制')
  await said(program, '已复制')
  // The window asks about it until it is deleted.
  const asks = () => page.evaluate(() => !window.dispatchEvent(new Event('beforeunload', { cancelable: true })))
  // dispatchEvent returns false when a listener has called preventDefault on a cancelable event,
  // so the negation gives true when the page wants to hold the window back.
  expect(await asks()).toBe(true)
  await left.fill('')
  expect(await asks()).toBe(false)
})

journey('a text that could not be sent is told, and stands in its box again', patient, async ({ program }) => {
  const { page, cloud, dialogs } = program
  await program.signIn()
  await openInbox(program)
  for (const name of ['赶路的人', '等车的人']) cloud.order({ do: 'customer', name, text: '在吗', account: 'wecom' })
  await row(program, '赶路的人').click()
  await button(program, /激活输入框/).waitFor()
  // Taking over fails because a colleague has the conversation.
  const held = cloud.order({
    do: 'answer',
    when: 'before',
    status: 409,
    times: 'all',
    method: 'PUT',
    path: `${API}/conversations/<id>/control`,
  })
  // Both are sent before the first one's failure puts its text back.
  const slow = cloud.order({ do: 'delay', method: 'PUT', path: `${API}/conversations/<id>/control` })
  // The delay keeps this takeover pending while both texts are typed and sent, so neither has been
  // refused yet when the window is asked to close.
  await press(program, /激活输入框/)
  for (const text of ['海盐卷九块一个', '刚出炉']) {
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
  }
  // Both would be lost with the window.
  await dialogs.hold()
  program.closeWindow()
  // The held dialog shows up as the last entry of the log. Polling for it makes sure the question
  // is there before it is answered, and staying keeps the window for the remaining steps.
  await expect.poll(async () => (await dialogs.log()).at(-1)).toMatchObject({ dialog: 'message' })
  await dialogs.answer('message', '留在此页')
  await said(program, '“AI客服”里还有没发出的消息，请先发送或删除')
  // Releases the takeover, which then meets the 409. The other customer is opened next, so the
  // notice has to say whose message failed.
  slow.end()
  await row(program, '等车的人').click()
  await said(program, '发给赶路的人的消息没有发出')
  // This order has times 'all' and would go on refusing takeovers. It must end before 发送 is
  // pressed, or the last send would fail as well.
  held.end()
  await row(program, '赶路的人').click()
  // The two unsent texts come back as one draft, in the order they were sent and joined by a line
  // break.
  await expect.poll(() => box(program).inputValue()).toBe('海盐卷九块一个\n刚出炉')
  await press(program, '发送')
  await page.getByRole('list', { name: '对话内容' }).getByText('刚出炉').waitFor()
})

journey('what was on its way at the sign-out is told at the next sign-in', patient, async ({ program }) => {
  const { page, cloud } = program
  await program.signIn()
  await openInbox(program)
  cloud.order({ do: 'customer', name: '赶路的人', text: '在吗', account: 'wecom' })
  await row(program, '赶路的人').click()
  await typePhone(program)
  // Both requests are delayed by the same kind of order, but the message is a POST and the
  // customer's fields are a PUT, so the method is picked by path.
  const held = ['customer-fields', 'messages'].map(path =>
    cloud.order({
      do: 'delay',
      path: `${API}/conversations/<id>/${path}`,
      method: path === 'messages' ? 'POST' : 'PUT',
    }),
  )
  // Moving to the input box also takes the focus from the phone field, which starts its save.
  await press(program, /激活输入框/)
  for (const text of ['九块钱一个', '刚出炉']) {
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
  }
  // Signing out before both requests are under way would test something else: work that was never
  // sent.
  await Promise.all(held.map(({ met }) => met))
  await chooseInMenu(page, '退出登录')
  await said(program, '微信扫码登录')
  for (const order of held) order.end()

  // Meanwhile another account signs in.
  await program.signIn('13900000002')
  await openConsole(program)
  await button(program, '对话').waitFor()
  // Nothing of the first account's customer may show to the second one. Waiting for the 对话 button
  // first means the console is already up when the count is read.
  expect(await page.getByText('赶路的人').count()).toBe(0)
  await chooseInMenu(page, '退出登录')
  await said(program, '微信扫码登录')

  await program.signIn()
  await openConsole(program)
  await said(program, `赶路的人：手机号 ${PHONE}`)
  await said(program, '退出登录时，发给赶路的人的消息还没有发出')
  // Several notices can stand side by side, so the button is looked for inside the one about the
  // message.
  await page
    .getByRole('region', { name: /通知/ })
    .locator('.toast', { hasText: '发给赶路的人的消息还在发送' })
    .getByRole('button', { name: '查询原请求' })
    .click()
  await press(program, '对话')
  await row(program, '赶路的人').click()
  const sent = page.getByRole('list', { name: '对话内容' }).getByText('九块钱一个', { exact: true })
  await sent.waitFor()
  // The two texts end differently. The first was on its way and is found in the conversation,
  // while the second had not gone out and returns to the box as a draft.
  await expect.poll(() => box(program).inputValue()).toBe('刚出炉')
  expect(await sent.count()).toBe(1)
})

journey('a staff member who was being hired when the session ended is there once', patient, async ({ program }) => {
  const { page, cloud } = program
  await program.signIn()
  await openConsole(program)
  await press(program, 'AI员工')
  await press(program, '新增')
  await press(program, '教育培训')
  await page.getByRole('group', { name: '场景' }).getByRole('button', { name: '职业技能' }).click()
  for (const _ of [1, 2]) await press(program, '下一步')
  await press(program, '跳过，不收集')
  for (const _ of [1, 2, 3]) await press(program, '下一步')
  await page.getByPlaceholder('给 TA 起个好记的名字').fill('招生小满')
  const held = cloud.order({ do: 'delay', method: 'POST', path: `${API}/records/staff` })
  await press(program, '马上创建')
  // The sign-out must come after the creation request is under way, and the delay ends only after
  // the sign-in page shows, so the answer finds no session.
  await held.met
  // Signs out without the menu, which would ask about unsaved work first.
  await program.call('logout')
  await said(program, '微信扫码登录')
  held.end()
  await program.signIn()
  await openConsole(program)
  await said(program, '退出登录时，新员工“招生小满”还在创建')
  await press(program, '查询原请求')
  await said(program, '新员工“招生小满”已创建')
  await press(program, 'AI员工')
  await button(program, '查看 招生小满 详情').waitFor()
  // Asking about the original request must not hire a second time, so there is one button, not
  // two.
  expect(await button(program, '查看 招生小满 详情').count()).toBe(1)
})
