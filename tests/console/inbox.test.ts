/*
 * Plays an agent at the inbox while customers write, colleagues step in and the cloud is slow or
 * loses answers, and checks that texts, pictures and quick replies arrive once and in order. A
 * journey opens the inbox, lets a customer write and opens that conversation; most then activate
 * the input before they send. The proof comes from the bubbles on the screen, from saidTo and from
 * the recorded POST requests. An order is given before the step that it disturbs, and a delay is
 * met before the journey acts during it and ended afterwards.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { journey, patient } from '../support/journey-shared.ts'
import { button, pastePicture, press, said } from '../support/moves.ts'
import { type RunningProgram, samples } from '../support/program.ts'
import { saidTo } from './moves.ts'

const API = '/v1/private-customer'

async function openInbox(program: RunningProgram) {
  await program.signIn()
  await program.page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, '对话')
}
/** The list polls every three seconds. */
const open = ({ page }: RunningProgram, name: string) =>
  page.getByRole('region', { name: '聊天列表' }).getByRole('button', { name }).click()
const box = ({ page }: RunningProgram) => page.getByLabel('输入消息')
const isInBox = (program: RunningProgram) => box(program).evaluate(element => element === document.activeElement)
const bubbles = ({ page }: RunningProgram) => page.getByRole('list', { name: '对话内容' }).locator('.bubble')
/**
 * The conversation's id stands in the middle of the path, so only beginning and end are compared.
 * The slash in '/messages' matters: it keeps '/image-messages' out of the count.
 */
const posted = ({ cloud }: RunningProgram, end: string) =>
  cloud.requests.filter(({ method, path }) => method === 'POST' && path.startsWith(API) && path.endsWith(end))

journey('what was sent without an answer reaches the customer once', patient, async ({ program }) => {
  const { page, cloud } = program
  await openInbox(program)
  cloud.order({ do: 'customer', name: '赶路的人', text: '请问海盐卷多少钱一个', account: 'wecom' })
  await open(program, '赶路的人')
  await press(program, /激活输入框/)
  await expect.poll(() => isInBox(program)).toBe(true)

  const messages = { method: 'POST', path: `${API}/conversations/<id>/messages` }
  // The message arrives but its answer is lost, so sending it again as a new one would give the
  // customer two.
  cloud.order({ do: 'lose', when: 'after', ...messages })
  await page.keyboard.type('九块钱一个，刚出炉')
  await page.keyboard.press('Enter')
  await button(program, '查询原请求').waitFor()
  // The text and the pending request survive a visit to another page.
  await press(program, '首页')
  await press(program, '对话')
  await open(program, '赶路的人')
  expect(await box(program).inputValue()).toBe('九块钱一个，刚出炉')
  // The field now differs from the message in question. The new text must neither go out in its
  // place nor be lost when it is settled.
  await box(program).fill('九块钱一个')
  await press(program, '查询原请求')
  await said(program, '上一条消息提交结果待确认，请先查询原请求')
  // The toast offers the same query. The new text stays in the field.
  const again = page.getByRole('region', { name: /通知/ }).getByRole('button', { name: '查询原请求' })
  // A gateway's page is no answer: the message is still in question.
  cloud.order({ do: 'answer', when: 'before', status: 404, body: '<html></html>', ...messages })
  await again.click()
  await said(program, '请求接口尚未发布，请稍后重试')
  await press(program, '查询原请求')
  await again.click()
  await expect.poll(() => bubbles(program).filter({ hasText: '刚出炉' }).count()).toBe(1)
  expect(await box(program).inputValue()).toBe('九块钱一个')
  await press(program, '发送')
  // The filter matches both messages, since the older one begins with the same words.
  await expect.poll(() => bubbles(program).filter({ hasText: '九块钱一个' }).count()).toBe(2)
  expect(await box(program).inputValue()).toBe('')
  const keys = posted(program, '/messages').map(({ key }) => key)
  // The original, the query that got 404, the query that succeeded and the new text make four
  // requests. The first three share one key, by which a repeat can be told from a new message; the
  // new text has its own.
  expect([keys.length, new Set(keys).size]).toEqual([4, 2])

  const lost = [`${API}/conversations/<id>/image-uploads`, `${API}/conversations/<id>/image-messages`]
  // Sending a picture takes two requests, the upload and the message, and both lose their answers
  // here.
  for (const path of lost) cloud.order({ do: 'lose', when: 'after', method: 'POST', path })
  await box(program).focus()
  await page.getByLabel('选择图片').setInputFiles(join(samples, 'photo.jpg'))
  const dialog = page.getByRole('dialog', { name: '发送图片' })
  await dialog.waitFor()
  // Enter sends the picture; afterwards the text field has the focus.
  await page.keyboard.press('Enter')
  const query = dialog.getByRole('button', { name: '查询原图片请求' })
  // Settles the upload and goes on to the message, whose answer is lost in turn. That is why the
  // same button is needed a second time below.
  await query.click()
  await expect.poll(() => posted(program, '/image-messages').length).toBe(1)
  // The picture's fate is still open, so going back raises the question, and "保存后，继续" can't
  // continue either.
  await page.goBack()
  await press(program, '保存后，继续')
  await said(program, '提交结果尚未确认')
  await page.keyboard.press('Escape')
  await query.click()
  await dialog.waitFor({ state: 'detached' })
  await expect.poll(() => isInBox(program)).toBe(true)
  await expect.poll(() => bubbles(program).locator('img').count()).toBe(1)
  // Both queries together must not upload the picture again.
  expect(posted(program, '/image-uploads')).toHaveLength(1)
})

/** Sends a request as the page does, for the workspace that the cloud picks. */
const ask = (program: RunningProgram, path: string, body: unknown, idempotencyKey: string) =>
  program.call('privateCustomerRequest', { method: 'POST', path: `${API}${path}`, body, idempotencyKey }) as Promise<{
    id: string
  }>

journey('a quick reply keeps its form and goes out once', patient, async ({ program }) => {
  const { page, cloud } = program
  await openInbox(program)
  const content_base64 = readFileSync(join(samples, 'photo.jpg')).toString('base64')
  const picture = { filename: '门店.jpg', content_base64, scope: 'enterprise' }
  const { id } = await ask(program, '/material-assets', picture, 'asset-key-1')
  // The reply names its picture by the id of the asset, so the upload has to come first. The
  // colour is set here to be compared with the computed one at the end.
  const html = `<p>周六<span style="color: rgb(224, 62, 45);">八折</span> 🥐</p><img data-asset-id="${id}" alt="门店">`
  const data = { scope: 'enterprise', group_id: '', messages: [{ type: 'rich_text', text: html }] }
  await ask(program, '/records/quick_reply', { name: '周末活动', data }, 'reply-key-1')
  cloud.order({ do: 'customer', name: '赶路的人', text: '周末有活动吗', account: 'wecom' })
  await open(program, '赶路的人')
  await press(program, /激活输入框/)

  const lost = { do: 'lose', when: 'after', method: 'POST', path: `${API}/conversations/<id>/quick-reply` } as const
  const order = cloud.order(lost)
  const choose = () => page.getByRole('dialog', { name: '快捷回复' }).getByRole('button', { name: '周末活动' }).click()
  await box(program).pressSequentially('/周末')
  await choose()
  await order.met
  await button(program, /周末活动.*查询原请求/).waitFor()
  // Choosing the same reply again has to take up the open request. A fresh one would send it
  // twice, which the count of one bubble excludes.
  await choose()
  await button(program, /周末活动/).waitFor({ state: 'detached' })
  const ours = bubbles(program).filter({ hasText: '八折' })
  await expect.poll(() => ours.getByRole('img', { name: '门店' }).count()).toBe(1)
  expect(await ours.count()).toBe(1)
  expect(await ours.getByText('八折', { exact: true }).evaluate(word => getComputedStyle(word).color)).toBe(
    'rgb(224, 62, 45)',
  )
})

journey('a quick reply goes out alone, however often Enter is pressed', patient, async ({ program }) => {
  const { page, cloud } = program
  await openInbox(program)
  cloud.order({ do: 'customer', name: '赶路的人', text: '蛋糕怎么订', account: 'wecom' })
  await open(program, '赶路的人')
  await press(program, /激活输入框/)
  const reply = (name: string) => page.getByRole('dialog', { name: '快捷回复' }).getByRole('button', { name })
  const replies = { method: 'POST', path: `${API}/conversations/<id>/quick-reply` }
  const typed = () => box(program).inputValue()
  // Three characters are enough to tell the messages apart; shorter ones such as 稍等 come whole.
  const answers = async () => (await saidTo(program, '赶路的人')).map(text => text.slice(0, 3))
  // Presses without waiting for the page in between, as an impatient hand would.
  const enter = async (times: number) => {
    for (let time = 0; time < times; time++) await page.keyboard.press('Enter')
  }

  // A search stays one while the agent looks at another customer.
  await page.keyboard.type('/蛋糕')
  await open(program, '林知夏')
  await page.getByRole('heading', { name: '林知夏', level: 2 }).waitFor()
  await open(program, '赶路的人')
  await box(program).focus()
  await enter(1)
  await reply('生日蛋糕价格').waitFor()
  await page.keyboard.press('ArrowDown')
  // The first press sends the chosen reply. The other two must neither send it again nor send the
  // words of the search.
  await enter(3)
  await expect.poll(typed).toBe('')

  // A search that was begun during a slow answer goes on.
  const slow = cloud.order({ do: 'delay', ...replies })
  // The mark 、 opens the search just as the slash does.
  await page.keyboard.type('、地址')
  await reply('门店地址').waitFor()
  await page.keyboard.press('ArrowDown')
  await enter(1)
  await slow.met
  await box(program).fill('/营业')
  // Pressed while the earlier reply is held back: the new search must be neither sent nor dropped.
  await enter(1)
  slow.end()
  await reply('营业时间').waitFor()
  // No ArrowDown came before, so no reply is chosen, and the search text must not go to the
  // customer instead.
  await enter(1)
  expect(await typed()).toBe('/营业')

  // Enter is held while the reply is refused.
  cloud.order({ do: 'answer', when: 'before', status: 409, ...replies })
  await page.keyboard.press('ArrowDown')
  await page.keyboard.down('Enter')
  await said(program, '发给赶路的人的消息没有发出')
  await reply('营业时间').waitFor()
  // A second down without an up in between counts as a repeat of the held key, and must not send
  // the reply that has come back.
  await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  expect(await typed()).toBe('/营业')
  await page.keyboard.press('ArrowDown')
  await enter(1)
  await expect.poll(typed).toBe('')

  // Pasted or dictated words come without a key press.
  await box(program).fill('马上到')
  // fill sets the text without key presses, and this Enter has to send it although an earlier one
  // was held.
  await enter(1)
  await expect.poll(typed).toBe('')

  // The next words are for the customer, though the reply is still on its way.
  const next = cloud.order({ do: 'delay', ...replies })
  await page.keyboard.type('/地址')
  await reply('门店地址').waitFor()
  await page.keyboard.press('ArrowDown')
  await enter(1)
  await page.keyboard.type('到了给我打电话')
  await next.met
  expect(await typed()).toBe('到了给我打电话')
  await enter(1)
  next.end()
  // The button is enabled again when the reply is through. The empty field then shows that the
  // words typed behind it have left, too.
  await expect.poll(() => button(program, '快捷回复 /').isEnabled()).toBe(true)
  expect(await typed()).toBe('')

  // A click leaves no Enter behind: the first one sends what was begun.
  await page.keyboard.type('稍等')
  await press(program, '快捷回复 /')
  const under = cloud.order({ do: 'delay', ...replies })
  await reply('门店地址').click()
  await under.met
  // Falls into the delay of the reply. 稍等 has to follow it, as the list at the end shows.
  await enter(1)
  under.end()
  await expect.poll(typed).toBe('')

  // What was begun for the customer stays, and waits for an Enter of its own.
  await page.keyboard.type('您好')
  await press(program, '快捷回复 /')
  await reply('确认取货').focus()
  await page.keyboard.down('Enter')
  await reply('确认取货').waitFor({ state: 'detached' })
  await expect.poll(() => button(program, '快捷回复 /').isEnabled()).toBe(true)
  await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  // Neither the held key nor this new press may send 您好 by itself. It goes out only after more has
  // been typed, and so the list ends with one entry, 您好，, instead of two.
  await enter(1)
  await page.keyboard.type('，在的')
  await enter(1)
  await expect
    .poll(answers)
    .toEqual([...['六寸1', '和睦路', '周二到', '马上到', '和睦路', '到了给', '和睦路', '稍等', '蛋糕已', '您好，']])
  // The list holds six quick replies and four typed messages. The seventh request is the one
  // refused with 409, which never reached the customer.
  expect(posted(program, '/quick-reply')).toHaveLength(7)
})

journey('a colleague who ends the conversation frees the inbox from an open picture', patient, async ({ program }) => {
  const { page, cloud } = program
  await openInbox(program)
  for (const name of ['赶路的人', '等车的人']) cloud.order({ do: 'customer', name, text: '在吗', account: 'wecom' })
  await open(program, '赶路的人')
  await press(program, /激活输入框/)
  // The list stays scrolled to its end when a picture above has loaded.
  cloud.order({ do: 'customer', name: '赶路的人', picture: true, file: '清单', account: 'wecom' })
  await bubbles(program).locator('img').waitFor()
  // Gives the distance to the end: a thread 900 high, of which 500 are visible, is at 0 when
  // scrolled to 400. The limit of 2 leaves room for fractions of a pixel.
  const below = () => page.locator('.thread').evaluate(t => t.scrollHeight - t.clientHeight - t.scrollTop)
  await expect.poll(below).toBeLessThan(2)

  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: `${API}/conversations/<id>/image-messages` })
  await page.getByLabel('选择图片').setInputFiles(join(samples, 'photo.jpg'))
  await press(program, '发送图片')
  // The dialog has to have reached its open question before the colleague ends the conversation,
  // for that is the state it must be freed from.
  await page.getByRole('dialog', { name: '发送图片' }).getByText('查询原图片请求').waitFor()
  cloud.order({ do: 'colleague', conversation: '赶路的人', action: 'end' })
  await said(program, '对话已结束')
  // This click gets through only if the dialog no longer covers the list.
  await open(program, '等车的人')
  await page.getByRole('heading', { name: '等车的人', level: 2 }).waitFor()
})

journey('a customer’s program can’t pass for a document', patient, async ({ program }) => {
  const { cloud, dialogs, home } = program
  await openInbox(program)
  cloud.order({ do: 'customer', name: '赶路的人', file: 'MZ', filename: '报价单\u202efdp.exe', account: 'wecom' })
  await open(program, '赶路的人')
  await bubbles(program).getByText('报价单fdp.exe').waitFor()
  await dialogs.answer('save', join(home, '报价单'))
  await press(program, '下载文件')
  await said(program, '文件已保存')
  // The save dialog, like the bubble, has to show the name without that character and with its
  // real ending. The pattern takes the path separators of different platforms.
  const offered = { path: expect.stringMatching(/[\\/]报价单fdp\.exe$/) }
  expect((await dialogs.log()).at(-1)).toMatchObject({ dialog: 'save', options: offered })
})

journey('cells are pasted as text, and a work chat’s picture as a picture', patient, async ({ program }) => {
  const { page, cloud } = program
  await openInbox(program)
  cloud.order({ do: 'customer', name: '赶路的人', text: '有什么面包', account: 'wecom' })
  await open(program, '赶路的人')
  await press(program, /激活输入框/)
  // The clipboard offers a picture and a text at once. Cells divided by a tab are to be taken as
  // text, whereas the mere placeholder [图片] below gives way to the picture.
  await pastePicture(box(program), '海盐卷\t9元')
  await page.keyboard.press('Enter')
  await expect.poll(() => saidTo(program, '赶路的人')).toEqual(['海盐卷\t9元'])
  await pastePicture(box(program), '[图片]')
  await press(program, '发送图片')
  await expect.poll(() => bubbles(program).locator('img').count()).toBe(1)
  // The picture counts as a message of its own, with no text.
  expect(await saidTo(program, '赶路的人')).toEqual(['海盐卷\t9元', ''])
})

journey('a screenshot that is pasted while something else is on its way waits for it', patient, async ({ program }) => {
  const { page, cloud } = program
  await openInbox(program)
  cloud.order({ do: 'customer', name: '赶路的人', text: '店在哪里', account: 'wecom' })
  await open(program, '赶路的人')
  // Only waited for, not pressed: the first run below presses it while its request is held back.
  await button(program, /激活输入框/).waitFor()

  const dialog = page.getByRole('dialog', { name: '发送图片' })
  const send = dialog.getByRole('button', { name: '发送图片' })
  // Holds back the request that start sets off and pastes a picture meanwhile. start must not wait
  // for the answer, which comes only after slow.end(), or the run would never get further.
  async function pasteDuring(work: { method: string; path: string }, start: () => Promise<void>) {
    const slow = cloud.order({ do: 'delay', ...work })
    await start()
    await slow.met
    await pastePicture(box(program))
    await dialog.getByRole('img').waitFor()
    expect(await send.isDisabled()).toBe(true)
    // Counted anew in each run, because the second one already finds the upload of the first.
    const before = posted(program, '/image-uploads').length
    await page.keyboard.press('Enter')
    slow.end()
    await expect.poll(() => send.isDisabled()).toBe(false)
    // The Enter pressed too early must not have been kept for later: nothing is uploaded until the
    // next one.
    expect(posted(program, '/image-uploads')).toHaveLength(before)
    // The button has kept the focus.
    await page.keyboard.press('Enter')
    await dialog.waitFor({ state: 'detached' })
  }

  await pasteDuring({ method: 'PUT', path: `${API}/conversations/<id>/control` }, () => press(program, /激活输入框/))
  await pasteDuring({ method: 'POST', path: `${API}/conversations/<id>/messages` }, async () => {
    await box(program).fill('这是地图')
    await page.keyboard.press('Enter')
  })
  const last = async () => (await bubbles(program).allInnerTexts()).slice(-3)
  // The picture of the first run, the text, and the picture that waited for the text. Pictures
  // have no inner text, so they show as empty strings.
  await expect.poll(last).toEqual(['', '这是地图', ''])
})
