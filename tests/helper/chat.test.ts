/*
 * Drives the built chat page in a real Chromium against the fake host of `startChatHost`, and
 * checks what the user sees as well as what the host has received. The browser is shared, while
 * each test has its own host and page; errors thrown in the page are collected and fail the test
 * they belong to. Tests break the line at chosen points, by a lost or refused answer, a held or
 * aborted call or a cut socket, and then look for lost words and doubled messages. Where two
 * devices matter, `host.talk` and `host.drafts` play the other one, or a second page does.
 * Handlers, routes and waits are set up before the step that triggers them, since they would miss
 * it otherwise.
 */
import { gzipSync } from 'node:zlib'
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import writeWorkbook from 'write-excel-file/node'
import { draftRequestId, readDraft } from '#common/agent/draft.ts'
import type { RemoteMethods } from '#common/agent/wire.ts'
import { pictureSize } from '#platform/node/index.ts'
import { findChromium } from '#platform/shell/chromium/browser/launch.ts'
import { pastePicture } from '../support/moves.ts'
import { answered, asked, begins, ends, said, startChatHost } from './chat-host.ts'

let browser: Browser
let host: Awaited<ReturnType<typeof startChatHost>>
let page: Page
/**
 * Filled by the `pageerror` listener and emptied by `afterEach`, so an error counts against the
 * test in which it happened and not against the next.
 */
const faults: string[] = []

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findChromium() })
})
afterAll(() => browser.close())
beforeEach(async () => {
  host = await startChatHost()
  // `newPage` of the browser makes a context of its own, with empty storage. Nothing that one test
  // has stored in the page reaches the next, and a second page made this way behaves like another
  // device.
  page = await browser.newPage({ viewport: { width: 1456, height: 910 } })
  page.on('pageerror', fault => faults.push(String(fault)))
})
afterEach(async () => {
  // The page goes first: closing the host waits for open connections, and a page that is still
  // there would connect again.
  await page.close()
  await host.close()
  expect(faults.splice(0)).toEqual([])
})

const composer = () => page.getByLabel('消息')
/**
 * The host keeps drafts in their stored form, so the text has to be read out of it. A conversation
 * without a draft counts as an empty one.
 */
const draftOf = (sessionId: string) => readDraft(host.drafts.get(sessionId) ?? '').text
const shown = (text: string) => page.getByText(text, { exact: true })

/** Holds the page's calls of a method until the returned function is called. */
async function holdCalls(method: keyof RemoteMethods) {
  // Replaced as soon as the promise is made. The route stays in place after the release, but later
  // calls then find the promise settled and pass at once.
  let release = () => {}
  const released = new Promise<void>(resolve => {
    release = resolve
  })
  await page.route(`**/api/${method}`, async route => {
    await released
    await route.continue()
  })
  return release
}

/** Unlike a connection that the host cuts, this isn't repeated by the browser itself. */
const loseAnswerOnce = (method: keyof RemoteMethods) =>
  page.route(
    `**/api/${method}`,
    async route => {
      // The host carries out the call, and only then the page is told that it failed. With `times:
      // 1` the page's next try goes through.
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )

test('lost answers and broken connections cost no word and no second order', async () => {
  await page.goto(host.url)
  await composer().fill('端午礼盒怎么定价')
  // Neither an Enter during composition nor one that is still held sends the message.
  for (const state of [{ isComposing: true }, { repeat: true }])
    await composer().dispatchEvent('keydown', { key: 'Enter', ...state })
  // Text still in the field means that neither key event has sent it.
  expect(await composer().inputValue()).toBe('端午礼盒怎么定价')
  // The host records the prompt and then cuts the connection, so the page can't know that it
  // arrived and has to repeat it. The host drops a repetition by its `requestId`; the count of one
  // at the end therefore proves that the same id was used.
  host.loseAnswer('session/prompt')
  await composer().press('Enter')
  await expect.poll(() => host.prompts.length).toBe(1)
  const [prompt] = host.prompts
  if (!prompt) throw new Error('No prompt')

  // The same text again is a new message, which the arrival of the first one leaves alone.
  await composer().fill('端午礼盒怎么定价')
  // The prompt's own conversation goes on as one with a title. The entry with the prompt's id
  // tells the page that its message has arrived; the equal text in the field belongs to none yet
  // and must survive this.
  const talk = host.talk(prompt.sessionId, { title: '端午礼盒', blank: false })
  talk.log(begins(1), asked(prompt.requestId, '端午礼盒怎么定价'))
  talk.begin('try')
  talk.stream('try', { type: 'text-delta', text: '先看成本，' })
  await shown('先看成本，').waitFor()
  expect(await composer().inputValue()).toBe('端午礼盒怎么定价')
  await composer().fill('')

  // This chunk comes while the connection is cut. The host keeps it among the open frames, and the
  // page gets it when it watches the conversation again.
  host.dropSockets()
  talk.stream('try', { type: 'text-delta', text: '再看**老顾客' })
  await shown('老顾客').waitFor()
  // Unfinished Markdown is closed at the end of the streamed text.
  expect(await page.locator('.markdown').innerText()).toBe('先看成本，再看老顾客')
  // This time the end of the stream falls into the gap. The frames are gone then, and the page has
  // to take the answer from the log instead.
  host.dropSockets()
  talk.end('try')
  talk.log(answered('a1', '先看成本，再看**老顾客**。'), ends(1))
  await page.getByRole('button', { name: '复制回答' }).waitFor()
  // The last letters still appear one by one.
  await expect.poll(() => page.locator('.markdown').allInnerTexts()).toEqual(['先看成本，再看老顾客。'])
  // The sent message and its entry in the log are one and the same, so the question stands there
  // once in spite of the repetition.
  expect(await shown('端午礼盒怎么定价').count()).toBe(1)
  expect(host.prompts).toHaveLength(1)

  talk.row({ unsaved: true })
  await shown('上面的内容还没有保存').waitFor()
  // `JSON.stringify` leaves out a field that is undefined, so the page receives a row without
  // `unsaved` and must not keep the old value.
  talk.row({ unsaved: undefined })
  await shown('上面的内容还没有保存').waitFor({ state: 'detached' })

  // The phone offers what stands in this field, too: once it is sent there, it isn't offered here again.
  await composer().fill('再想想包装')
  // The connection stays open but silent, as after a change of network. The entries can then
  // arrive only by a new connection, which the `online` event brings about.
  host.forgetSockets()
  talk.log(begins(2), asked('elsewhere', '再想想包装'))
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await page.locator('.said').getByText('再想想包装').waitFor()
  await expect.poll(() => composer().inputValue()).toBe('')

  await composer().fill('那企业客户呢')
  // The reload must wait until the host has the draft; otherwise the test wouldn't tell a stored
  // draft from a lost one.
  await expect.poll(() => draftOf(prompt.sessionId)).toBe('那企业客户呢')
  await page.reload()
  await shown('老顾客').waitFor()
  await expect.poll(() => composer().inputValue()).toBe('那企业客户呢')

  // After a look at another conversation the user writes on where he stopped.
  await page.getByRole('button', { name: '新对话' }).click()
  await expect.poll(() => composer().inputValue()).toBe('')
  await page
    .getByRole('button', { name: /端午礼盒/ })
    .first()
    .click()
  await expect.poll(() => composer().inputValue()).toBe('那企业客户呢')
  // Typed to the keyboard and not into a chosen element. The text lands behind the old one only if
  // the field has the focus and the caret stands at its end.
  await page.keyboard.type('，要发票的')
  expect(await composer().inputValue()).toBe('那企业客户呢，要发票的')

  // The phone sends it while the computer shows other conversations, more of them than the page keeps loaded.
  for (let at = 1; at <= 7; at++) {
    // The empty change sends the row to the open page, which `talk` alone doesn't do. Waiting for
    // the heading below makes sure that each of the seven was really opened and not skipped by a
    // fast click.
    host.talk(`session-${at}`, { title: `进货${at}`, blank: false }).row({})
    await page.getByRole('button', { name: `进货${at}`, exact: true }).click()
    await page.getByRole('heading', { name: `进货${at}` }).waitFor()
  }
  // The conversation isn't on screen now, so the draft that the page holds for it has to be
  // compared with the log when it is opened again.
  talk.log(begins(3), asked('phone', '那企业客户呢，要发票的'))
  await page.getByRole('button', { name: '端午礼盒', exact: true }).click()
  await page.locator('.said').getByText('那企业客户呢，要发票的').waitFor()
  await expect.poll(() => composer().inputValue()).toBe('')
})

test('the page says that it has no network, and connects by itself when there is one again', async () => {
  await page.goto(host.url)
  await composer().waitFor()
  // Cuts the network for the page's whole context while the host keeps running, so the recovery
  // depends on the page alone.
  await page.context().setOffline(true)
  await shown('连接断开了，正在重新连接…').waitFor()
  await page.context().setOffline(false)
  await shown('连接断开了，正在重新连接…').waitFor({ state: 'detached' })
})

/** Leaves the page as a phone does that discards it: what was sent and typed has been stored by then. */
async function discard(...stored: string[]) {
  // Joins all stored values, so the test needs to know neither the keys nor the format, just that
  // the words are in there.
  const texts = () => page.evaluate(() => Object.values<string>({ ...localStorage }).join())
  for (const text of stored) await expect.poll(texts).toContain(text)
  // Leaves the page without closing its context. The local storage stays and is there again when
  // the same address is opened.
  await page.goto('about:blank')
}

test('a task that the phone still sends while the computer sends the same draft runs once', async () => {
  host.talk('session-shared', { title: '端午礼盒', blank: false }).log(begins(1), asked('u1', '你好'), ends(1))
  await page.goto(host.url)
  await page.getByRole('button', { name: '端午礼盒', exact: true }).click()
  await composer().fill('做一条端午视频')
  await expect.poll(() => draftOf('session-shared')).toBe('做一条端午视频')
  // Aborted in the browser, so the host never sees this prompt. The page shows the message as said
  // and goes on trying.
  await page.route('**/api/session/prompt', route => route.abort())
  await composer().press('Enter')
  await page.locator('.said').getByText('做一条端午视频').waitFor()

  // The second page has its own storage and isn't touched by the route of the first. It can know
  // the draft from the host alone.
  const desk = await browser.newPage()
  await desk.goto(host.url)
  await expect.poll(() => desk.getByLabel('消息').inputValue()).toBe('做一条端午视频')
  await desk.getByLabel('消息').press('Enter')
  await expect.poll(() => host.prompts.length).toBe(1)
  await desk.close()

  // Waits from before the route is lifted, since the page's next try may follow at once.
  const sent = page.waitForResponse('**/api/session/prompt')
  await page.unroute('**/api/session/prompt')
  await (await sent).finished()
  // The host has now received the task from both pages. It drops a prompt only if the id is known,
  // so a count of one means that both derived the same `requestId` from the shared draft.
  expect(host.prompts).toHaveLength(1)
  // The same words typed anew are a new task.
  await composer().fill('做一条端午视频')
  await composer().press('Enter')
  await expect.poll(() => host.prompts.length).toBe(2)
})

test('what is typed on the phone in an empty conversation is written on at the computer', async () => {
  host.talk('session-shared')
  // The page's first look at the draft must be over before the phone types. Otherwise that answer
  // could bring the text, and the events tested below would prove nothing.
  const read = page.waitForResponse('**/api/session/draft')
  await page.goto(host.url)
  await (await read).finished()
  const phone = await browser.newPage()
  await phone.goto(host.url)
  // Types on the phone, waits until the host has the draft, lets the computer do what should make
  // it read again, and expects the phone's text there.
  const isThere = async (text: string, turnToComputer: () => Promise<unknown>) => {
    await phone.getByLabel('消息').fill(text)
    await expect.poll(() => draftOf('session-shared')).toBe(text)
    await turnToComputer()
    await expect.poll(() => composer().inputValue()).toBe(text)
  }
  await isThere('做一条视频', () => page.evaluate(() => dispatchEvent(new Event('focus'))))
  // A press into the field reads the draft again without a `focus` event of the window.
  await isThere('做一条视频，十秒', () => composer().click())
  await phone.close()
  // Continues the phone's text at the caret. The stored draft must then be the whole sentence, not
  // just what was typed here.
  await page.keyboard.type('，要红色')
  await expect.poll(() => draftOf('session-shared')).toBe('做一条视频，十秒，要红色')
})

test('a task that a phone has sent without a connection is there again after its page was discarded', async () => {
  const talk = host.talk('session-lift')
  host.talk('session-desk', { title: '进货清单', blank: false }).log(begins(1), asked('u1', '列个清单'), ends(1))
  await page.goto(host.url)
  await composer().fill('写一条')
  // The first words reach the host before the line is cut. What is typed later exists in the
  // page's storage only.
  await expect.poll(() => draftOf('session-lift')).toBe('写一条')
  const keys: string[] = []
  await page.route('**/api/**', route => {
    // Collects the request ids of the calls that are cut off. `exec` gives the whole match and the
    // group, of which `slice(1)` keeps the id; a call without an id, or without a body, adds
    // nothing.
    keys.push(...(/"requestId":"([^"]+)"/.exec(route.request().postData() ?? '')?.slice(1) ?? []))
    return route.abort()
  })
  await composer().fill('写一条朋友圈')
  await composer().press('Enter')
  await expect.poll(() => keys.length).toBeGreaterThan(0)
  await composer().fill('再写一条')
  await discard('写一条朋友圈', '再写一条')
  await page.unroute('**/api/**')

  // Meanwhile another conversation was opened on the computer.
  const state = { sessionId: 'session-desk' }
  // Sent past the page, as another device would do it, in the nesting from which the host reads a
  // request. Afterwards `page/state` names the other conversation as the open one.
  await page.request.post(`${host.url}api/page/state`, { data: { payload: { args: { request: { state } } } } })
  await page.goto(host.url)
  await shown('列个清单').waitFor()
  // The notice belongs to the conversation with the unsent message and must not turn up in this
  // one.
  expect(await shown('还没有送到电脑').count()).toBe(0)
  // The list is the way back to it.
  await expect.poll(() => draftOf('session-lift')).toBe('再写一条')
  await page.getByRole('button', { name: '再写一条', exact: true }).click()
  await shown('还没有送到电脑').waitFor()
  await shown('写一条朋友圈').waitFor()
  await expect.poll(() => composer().inputValue()).toBe('再写一条')
  // After the page was discarded the message waits for the user's press and isn't sent on its own.
  expect(host.prompts).toEqual([])
  await page.getByRole('button', { name: '重新发送' }).click()
  // The resent message carries the id of its first try. If that one had arrived after all, the
  // host would recognize the repetition.
  await expect.poll(() => host.prompts.map(({ requestId }) => requestId)).toEqual([keys[0]])
  expect(await composer().inputValue()).toBe('再写一条')
  await composer().fill('')
  await expect.poll(() => draftOf('session-lift')).toBe('')

  talk.row({ blank: false })
  // Logs the message under the id it was sent with. After the reload the page must drop its own
  // copy in favour of this entry: the words appear once, without the notice.
  talk.log(begins(1), asked(keys[0] ?? '', '写一条朋友圈'), answered('a1', '好的'), ends(1))
  await page.reload()
  await shown('好的').waitFor()
  expect([await shown('写一条朋友圈').count(), await shown('还没有送到电脑').count()]).toEqual([1, 0])
})

test('what a phone has left in its composer isn’t offered there again once the computer has sent it', async () => {
  const talk = host.talk('session-left', { title: '端午礼盒', blank: false })
  talk.log(begins(1), asked('u1', '你好'), ends(1))
  await page.goto(host.url)
  await page.getByRole('button', { name: '端午礼盒', exact: true }).click()
  await shown('你好').waitFor()
  // The host stores the draft, but the page sees its calls fail, again and again until the route
  // is lifted. It therefore returns with a draft that it takes for unsaved.
  await page.route('**/api/session/draft', async route => {
    await route.fetch()
    await route.abort()
  })
  await composer().fill('再做一条')
  await expect.poll(() => draftOf('session-left')).toBe('再做一条')
  await discard('再做一条')
  await page.unroute('**/api/session/draft')

  // Plays the computer: it has opened the stored draft, changed the text and sent it. The
  // message's id is derived from the draft's id and the content, and the host's draft is empty
  // afterwards. The words differ from those on the phone, so comparing texts wouldn't reveal that
  // they belong together.
  const { id = '' } = readDraft(host.drafts.get('session-left') ?? '')
  const sent = '再做一条，改成红色'
  host.drafts.set('session-left', '')
  talk.log(begins(2), asked(draftRequestId(id, said(sent)), sent), answered('a2', '做好了'), ends(2))
  // The page has to clear the leftover at the host as well. Requests without a JSON body or
  // without a draft are passed over by the optional chaining.
  const cleared = page.waitForRequest(request => request.postDataJSON()?.payload?.args.request?.draft === '')
  await page.goto(host.url)
  await page.getByRole('button', { name: '端午礼盒', exact: true }).click()
  await cleared
  expect(await composer().inputValue()).toBe('')
})

test('a task whose answer was lost is found in the log, however much has happened since', async () => {
  const talk = host.talk('session-busy', { title: '端午礼盒', blank: false })
  talk.log(begins(1), asked('u1', '端午礼盒怎么定价'), answered('a1', '先看成本'), ends(1))
  await page.goto(host.url)
  await page.getByRole('button', { name: '端午礼盒', exact: true }).click()
  await shown('先看成本').waitFor()
  await page.route('**/api/session/prompt', route => route.abort())
  const sent = page.waitForRequest('**/api/session/prompt')
  await composer().fill('写三百条朋友圈')
  await composer().press('Enter')
  // The prompt was aborted, so the host has no record of it; its id is taken from the body that
  // the page tried to send.
  const { requestId } = JSON.parse((await sent).postData() ?? '').payload.args.request
  await discard('写三百条朋友圈')
  talk.log(begins(2), asked(requestId, '写三百条朋友圈'))
  // One entry per turn of the loop. The message is entry 6 of 306, so it lies far from the end,
  // where a conversation opens, and the page must find it by other means than looking at the
  // latest entries.
  for (let at = 1; at <= 300; at++) talk.log(answered(`b${at}`, `第 ${at} 条`))

  await page.goto(host.url)
  await shown('第 300 条').waitFor()
  expect(await shown('还没有送到电脑').count()).toBe(0)
})

test('a refused message is written on, with a photo that a model can see', async () => {
  // A conversation begun on the phone keeps its persona, so the page creates another.
  host.talk('morvia-shared-helper-1')
  await page.goto(host.url)
  await composer().waitFor()
  await page.locator('main').evaluate(async target => {
    // Noise can't be compressed, so the picture exceeds the models' limit.
    const canvas = new OffscreenCanvas(1200, 1200)
    const noise = new ImageData(1200, 1200)
    // `getRandomValues` fills at most 65,536 bytes per call. The picture has 1200 × 1200 × 4 =
    // 5,760,000, so it is filled in pieces.
    for (let at = 0; at < noise.data.length; at += 65_536) crypto.getRandomValues(noise.data.subarray(at, at + 65_536))
    canvas.getContext('2d')?.putImageData(noise, 0, 0)
    const photo = new File([await canvas.convertToBlob()], '柜台.png', { type: 'image/png' })
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(photo)
    target.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true }))
  })
  await expect.poll(() => host.attached.length).toBe(1)
  // The new ending shows that the page has converted the picture, as the dropped file was a PNG.
  expect(host.attached[0]?.name).toBe('柜台.jpg')
  // `data` is base64 text, a third longer than the bytes, and the limit is held against this
  // length.
  expect(host.attached[0]?.data.length).toBeLessThan(5 * 1024 * 1024)

  host.refuse('session/prompt', '等待回答的消息已有 20 条')
  await composer().fill('看看柜台怎么摆')
  await composer().press('Enter')
  await shown('等待回答的消息已有 20 条').waitFor()
  // New words are typed before the refused message is taken back. Both must survive: the old text
  // comes first and the new one follows on its own line.
  await composer().fill('急')
  await page.getByRole('button', { name: '撤回修改' }).click()
  await expect.poll(() => composer().inputValue()).toBe('看看柜台怎么摆\n急')
  // The refusal was good for one call, so this try is accepted. The photo must still be attached,
  // and it goes before the text.
  await composer().press('Enter')
  await expect.poll(() => host.prompts.length).toBe(1)
  expect(host.prompts[0]?.content.map(({ type }) => type)).toEqual(['image', 'text'])
  expect(host.prompts[0]?.sessionId).toMatch(/^session-/)
})

test('an input method that is at work keeps its letters when the stored draft comes', async () => {
  host.talk('session-slow')
  host.drafts.set('session-slow', '昨天写的')
  const release = await holdCalls('session/draft')
  await page.goto(host.url)
  await composer().focus()
  // `fill` and `press` don't compose. The browser's debugging protocol can leave letters in an
  // unfinished composition, as an input method does.
  const keyboard = await page.context().newCDPSession(page)
  await keyboard.send('Input.imeSetComposition', { text: 'ni hao', selectionStart: 6, selectionEnd: 6 })
  const answer = page.waitForResponse('**/api/session/draft')
  release()
  await (await answer).finished()
  // The response has arrived, but the page still has to act on it; the next frame gives it the
  // time to do so.
  await page.evaluate(() => new Promise(requestAnimationFrame))
  // Ends the composition with the chosen characters. Had the draft been put into the field during
  // it, the letters would have been disturbed; it is added afterwards, in front and on its own
  // line.
  await keyboard.send('Input.insertText', { text: '你好' })
  await expect.poll(() => composer().inputValue()).toBe('昨天写的\n你好')
})

test('a field that disappears while an input method is at work leaves the next one usable', async () => {
  host.talk('session-slow', { title: '促销方案', blank: false })
  await page.goto(host.url)
  await composer().waitFor()
  // Set after the first conversation is open, so that the refusal meets the loading of `促销方案`.
  host.refuse('session/page', '这段对话暂时读不出来')
  const releaseDraft = await holdCalls('session/draft')
  const releaseTalk = await holdCalls('session/page')
  await page.getByRole('button', { name: '促销方案', exact: true }).click()
  await page.getByRole('heading', { name: '促销方案' }).waitFor()
  await composer().focus()
  const keyboard = await page.context().newCDPSession(page)
  await keyboard.send('Input.imeSetComposition', { text: 'ni hao', selectionStart: 6, selectionEnd: 6 })
  // The order matters. The failed loading removes the field in the middle of the composition,
  // whose end the page may never hear of; the draft comes only after that.
  releaseTalk()
  await shown('这段对话暂时读不出来').waitFor()
  releaseDraft()
  await page.getByRole('button', { name: '重试' }).click()
  await composer().fill('你好')
  // If the page still believed in a running composition, the new field would hold text that can't
  // be sent.
  await expect.poll(() => page.getByRole('button', { name: '发送' }).isEnabled()).toBe(true)
})

test('cells of a spreadsheet are pasted as text, and a copied picture becomes a file', async () => {
  await page.goto(host.url)
  await composer().focus()
  // Both pastes use the same helper and differ in their text: the cells bring words of their own,
  // the second one just a placeholder for the picture. The single attachment at the end shows that
  // the first paste has added no file.
  await pastePicture(composer(), '海盐卷\t9元')
  expect(await composer().inputValue()).toBe('海盐卷\t9元')
  await pastePicture(composer(), '[图片]')
  await expect.poll(() => host.attached.map(({ name }) => name)).toEqual(['image.png'])
})

/** Sends a message whose files are uploaded only when the test allows it. */
async function sendWithSlowFile(names = ['销售.csv']) {
  // Held before the files are chosen, so that no upload can slip through. The returned function
  // lets them go.
  const arrive = await holdCalls('session/attach')
  await composer().fill('看看卖得怎么样')
  const files = names.map(name => ({ name, mimeType: 'text/csv', buffer: Buffer.from('商品,数量') }))
  await page.getByLabel('选择要添加的文件').setInputFiles(files)
  await composer().press('Enter')
  // The busy button is the sign that the message has been taken and is waiting for its files.
  // Without this wait the check for no prompts could pass before Enter had any effect.
  await page.locator('.send[aria-busy]').waitFor()
  expect(host.prompts).toEqual([])
  return arrive
}

test('a message sent while its files are still being added goes with them; those that fail stay in sight', async () => {
  await page.goto(host.url)
  const empty = { name: '空.csv', mimeType: 'text/csv', buffer: Buffer.from('') }
  await page.getByLabel('选择要添加的文件').setInputFiles(empty)
  await page.getByText('文件是空的').waitFor()
  const arrive = await sendWithSlowFile(['销售.csv', '库存.csv'])
  // A refusal is used up by the first call that arrives. The message then goes with `库存.csv`, so
  // it was `销售.csv` that met it.
  host.refuse('session/attach', '磁盘空间不足')
  arrive()
  await page.getByText('磁盘空间不足').waitFor()
  await expect.poll(() => host.prompts.length).toBe(1)
  expect(host.prompts[0]?.content).toMatchObject([{ name: '库存.csv' }, { text: '看看卖得怎么样' }])
  expect(await composer().inputValue()).toBe('')

  await page.getByText('磁盘空间不足').waitFor()
  await page.getByText('文件是空的').waitFor()
  // The failed files are still in sight, yet the next message must consist of its text alone. One
  // of them is removed by hand at the end.
  await composer().fill('再看看上个月')
  await composer().press('Enter')
  await expect.poll(() => host.prompts.length).toBe(2)
  expect(host.prompts[1]?.content.map(({ type }) => type)).toEqual(['text'])
  await page.getByRole('button', { name: '移除空.csv' }).click()
  await page.getByText('文件是空的').waitFor({ state: 'detached' })
})

test('a file whose upload lost its answer is sent again under the same key', async () => {
  await page.goto(host.url)
  await loseAnswerOnce('session/attach')
  const photos = ['门头.jpg', '柜台.jpg'].map(name => ({ name, mimeType: 'image/jpeg', buffer: Buffer.from(name) }))
  await page.getByLabel('选择要添加的文件').setInputFiles(photos)
  await composer().press('Enter')
  await expect.poll(() => host.prompts.length).toBe(1)
  expect(host.prompts[0]?.content).toMatchObject([{ name: '门头.jpg' }, { name: '柜台.jpg' }])
  // The host records uploads without dropping repetitions. Three calls came for two files: the
  // first and its repetition share a key, and the second file has another.
  const [first, again, other] = host.attached.map(({ requestId }) => requestId)
  expect([again === first, other === first, host.attached.length]).toEqual([true, false, 3])
})

test('a file that was removed isn’t sent any more, and the next one has its turn', async () => {
  await page.goto(host.url)
  let tries = 0
  await page.route('**/api/session/attach', route => {
    // Uploads whose body names the first file are counted and cut off, so it is tried again and
    // again while the other two wait behind it.
    if (!route.request().postData()?.includes('门头')) return route.continue()
    tries++
    return route.abort()
  })
  const names = ['门头.jpg', '仓库.jpg', '柜台.jpg']
  const photos = names.map(name => ({ name, mimeType: 'image/jpeg', buffer: Buffer.from(name) }))
  await page.getByLabel('选择要添加的文件').setInputFiles(photos)
  await expect.poll(() => tries).toBeGreaterThan(0)
  // The waiting file is removed first, then the one that is being tried. `仓库.jpg` must never reach
  // the host, and `柜台.jpg` must go although the file before it never succeeded.
  for (const name of ['仓库', '门头']) await page.getByRole('button', { name: `移除${name}.jpg` }).click()
  const triesBefore = tries
  await expect.poll(() => host.attached.map(({ name }) => name)).toEqual(['柜台.jpg'])
  // One may have been under way.
  expect(tries - triesBefore).toBeLessThan(2)
})

test('a long screenshot stays readable for the model, or is refused', async () => {
  await page.goto(host.url)
  await composer().waitFor()
  // The first is scaled by 8000 / 9360, which turns a width of 1170 into 1000. The second is
  // halved to 2000 × 1500. At a height of 8000 the third would be just about 665 wide, and is
  // refused instead.
  const sizes = [
    [1170, 9360],
    [4000, 3000],
    [1080, 13_000],
  ]
  const pictures = await page.evaluate(
    all =>
      all.map(([width = 0, height = 0]) => {
        const canvas = Object.assign(document.createElement('canvas'), { width, height })
        canvas.getContext('2d')?.fillRect(0, 0, width, height / 2)
        // Takes off the prefix of the data URL up to the comma; the rest is the base64 that is
        // decoded below.
        return canvas.toDataURL('image/png').replace(/^.*,/, '')
      }),
    sizes,
  )
  const files = pictures.map((data, at) => {
    // Bytes after the picture's end are ignored: here they make the second one too large for a model.
    const padding = Buffer.alloc(at === 1 ? 4 * 1024 * 1024 : 0)
    return { name: `${at}.png`, mimeType: 'image/png', buffer: Buffer.concat([Buffer.from(data, 'base64'), padding]) }
  })
  await page.getByLabel('选择要添加的文件').setInputFiles(files)
  await page.getByText(/请裁成几段/).waitFor()
  // Reads the sizes from the bytes that were uploaded, not from what the page shows. Two results
  // for three files also prove that the refused one wasn't sent.
  const seen = host.attached.map(({ data }) => {
    const bytes = Buffer.from(data, 'base64')
    return pictureSize({ size: bytes.length, bytes: async (at, length) => bytes.subarray(at, at + length) })
  })
  expect(await Promise.all(seen)).toEqual([
    { width: 1000, height: 8000 },
    { width: 2000, height: 1500 },
  ])
})

test('a message that waits for its file doesn’t answer what the helper asks meanwhile', async () => {
  const talk = host.talk('session-ask', { title: '开业活动', blank: false, running: true })
  talk.log(begins(1), asked('u1', '做个活动'))
  await page.goto(host.url)
  await page
    .getByRole('button', { name: /开业活动/ })
    .first()
    .click()
  // The message is written before the question exists, and its file is held, so the question
  // arrives between the press of Enter and the sending.
  const arrive = await sendWithSlowFile()
  const question = { question: '最想要什么？', choices: [{ label: '更多人进店' }], multiple: false }
  talk.log({ type: 'interaction/asked', data: { kind: 'question', id: 'i1', callId: 'c1', ...question } })
  await page.getByRole('button', { name: '更多人进店' }).waitFor()
  arrive()
  // Once the file has arrived, the message goes back into the draft together with it: it becomes
  // neither a prompt nor an answer, and the user decides.
  await expect.poll(() => host.drafts.get('session-ask')).toContain('销售.csv')
  expect([host.answers, host.prompts]).toEqual([[], []])
  expect(await composer().inputValue()).toBe('看看卖得怎么样')
  expect(await page.locator('.send[aria-busy]').count()).toBe(0)
})

test('a message that waits for its file is sent while another conversation is open, unless its own was removed', async () => {
  const titles = ['进货清单', '开业活动', '促销方案']
  for (const title of titles) host.talk(`session-${title}`, { title, blank: false }).log(begins(1), ends(1))
  // It began with a skill alone.
  host.talk('session-untitled', { blank: false }).log(begins(1), ends(1))
  const open = async (title: string) => {
    await page.getByRole('button', { name: title, exact: true }).click()
    await page.getByRole('heading', { name: title }).waitFor()
  }
  await page.goto(host.url)
  await open('进货清单')
  // `holdCalls` adds a route each time, and the newest one takes the calls made from then on. So
  // `arriveFirst` lets go the upload of the first conversation, and `arrive` that of the second.
  const arriveFirst = await sendWithSlowFile()
  await open('开业活动')
  const arrive = await sendWithSlowFile()
  await open('促销方案')
  const askToRemove = async (title: string) => {
    await page.getByRole('button', { name: `管理“${title}”` }).click()
    await page.getByRole('menuitem', { name: '移除' }).click()
    await page.getByText(`“${title}”会从列表里移走`).waitFor()
  }
  // A conversation without a title is asked about under the name that it has in the list. Escape
  // must close the question and remove nothing.
  await askToRemove('新对话')
  await page.keyboard.press('Escape')
  await askToRemove('进货清单')
  await page.getByText('D:\\小满面包房\\资料').waitFor()
  await page.getByRole('button', { name: '移除', exact: true }).click()
  await page.getByRole('button', { name: '进货清单', exact: true }).waitFor({ state: 'detached' })

  // The upload of the removed conversation finishes first. Its message is kept as a draft there,
  // so a prompt for it would already be in the list when the second one is checked.
  arriveFirst()
  await expect.poll(() => host.drafts.get('session-进货清单')).toContain('销售.csv')
  arrive()
  await expect.poll(() => host.prompts.length).toBe(1)
  expect(host.prompts).toMatchObject([
    { sessionId: 'session-开业活动', content: [{ name: '销售.csv' }, { text: '看看卖得怎么样' }] },
  ])
  // The message was sent in the background. When its conversation is opened, it stands among the
  // said ones and no longer in the field.
  await open('开业活动')
  await page.locator('.said').getByText('看看卖得怎么样').waitFor()
  expect(await composer().inputValue()).toBe('')
})

test('a conversation that opens at the second try goes on live, and the keyboard finds its way back', async () => {
  const talk = host.talk('session-second', { title: '促销方案', blank: false })
  talk.log(begins(1), asked('u1', '做个促销'), answered('a1', '好的'), ends(1))
  await page.goto(host.url)
  await composer().waitFor()
  host.refuse('session/page', '这段对话暂时读不出来')
  await page.getByRole('button', { name: '促销方案', exact: true }).click()
  await shown('这段对话暂时读不出来').waitFor()
  await page.getByRole('button', { name: '重试' }).click()
  await shown('好的').waitFor()
  // Logged after the retry, so these entries can come only over the socket. They show that the
  // page began to watch although the first loading had failed.
  talk.log(begins(2), asked('u2', '再便宜些'), answered('a2', '那就第二件半价'))
  await shown('那就第二件半价').waitFor()

  const more = page.getByRole('button', { name: '管理“促销方案”' })
  await more.press('Enter')
  await page.getByRole('menuitem', { name: '重命名' }).press('Enter')
  await page.getByLabel('名称').press('Escape')
  // Closing the name field by Escape must return the focus to the button from which the menu was
  // opened, or the keyboard would have to start from the top.
  await expect.poll(() => more.evaluate(button => button === document.activeElement)).toBe(true)
})

test('a conversation that is chosen while the page still makes a new one stays open', async () => {
  host.talk('session-chosen', { title: '促销方案', blank: false }).log(begins(1), asked('u1', '做个促销'))
  const answer = await holdCalls('session/create')
  const making = page.waitForRequest('**/api/session/create')
  await page.goto(host.url)
  // The host has no blank conversation, so the page asks for a new one on opening. The user
  // chooses another while this request is held.
  const request = await making
  await page.getByRole('button', { name: '促销方案', exact: true }).click()
  await shown('做个促销').waitFor()
  answer()
  await (await request.response())?.finished()
  // That nothing happens can't be waited for, so the page gets a moment in which it could wrongly
  // switch to the new conversation.
  await page.waitForTimeout(100)
  expect(await shown('做个促销').isVisible()).toBe(true)
})

test('an assistant whose plugin is switched on can be chosen at once', async () => {
  await page.goto(host.url)
  await composer().waitFor()
  await page.getByRole('button', { name: '设置' }).click()
  await page.getByRole('button', { name: '插件' }).click()
  // The host's `plugin/enable` changes nothing, so the test adds the assistant itself, after the
  // page has read its list. It can appear only if the page reads the list again after the switch.
  host.presets.push({ id: 'adviser', name: 'Corvane', order: 1, description: '帮你想清楚' })
  await page.getByRole('switch', { name: /办公技能/ }).click()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: /Corvane/ }).waitFor()
})

/** What is typed next goes into the message. */
const writesOn = () => expect.poll(() => composer().evaluate(field => field === document.activeElement)).toBe(true)

test('whatever is pressed in the composer, the keyboard stays with the message', async () => {
  await page.goto(host.url)
  // The mark opens the list of skills here, as `/` does in another test. The chosen skill stays
  // attached when the text is replaced, and is removed by its own button below.
  await composer().fill('、')
  await page.getByRole('option').first().click()
  await composer().fill('端午礼盒')
  const buffer = Buffer.from('可颂 8 元')
  await page.getByLabel('选择要添加的文件').setInputFiles({ name: '价目.txt', mimeType: 'text/plain', buffer })
  await composer().blur()
  // The focus is taken away first, so the press beside the file has to bring it back.
  await page.locator('.attachments').click()
  await writesOn()
  // `发送` comes last, since it empties the field and so disables itself. The button for the
  // permission opens a menu, and the focus is checked after the choice.
  for (const name of ['移除价目.txt', '移除技能', '帮手的权限', '发送']) {
    await page.getByRole('button', { name }).click()
    if (name === '帮手的权限') await page.getByRole('menuitem', { name: '只看不改' }).click()
    await writesOn()
  }
  // As the second press of a double click does.
  await page.getByRole('button', { name: '发送', disabled: true }).click({ force: true })
  await writesOn()
})

test('the permission that another device sets is shown here, and an older answer doesn’t take it back', async () => {
  const talk = host.talk('session-both', { title: '端午礼盒', blank: false })
  talk.log(begins(1), asked('u1', '你好'), ends(1))
  await page.goto(host.url)
  // The page asks for the permission when it opens the conversation. This call is held while the
  // newer value arrives through the log.
  const release = await holdCalls('session/permission')
  await page.getByRole('button', { name: '端午礼盒', exact: true }).click()
  await shown('你好').waitFor()
  const permission = page.getByRole('button', { name: '帮手的权限' })
  talk.log({ type: 'permission/preset', data: { preset: 'full-access' } })
  await permission.getByText('全部放行').waitFor()
  const former = page.waitForResponse('**/api/session/permission')
  // The host's answer is its default, `workspace-write`, and so older than the logged
  // `full-access`. It arrives last and must not win.
  release()
  await (await former).finished()
  await page.evaluate(() => new Promise(requestAnimationFrame))
  expect(await permission.innerText()).toBe('全部放行')
  // Ignoring the late answer must not make the page deaf: a further entry in the log still changes
  // what is shown.
  talk.log({ type: 'permission/preset', data: { preset: 'read-only' } })
  await permission.getByText('只看不改').waitFor()
})

test('what is typed stays with another folder or assistant, and “新对话” puts it into the list', async () => {
  host.presets.push({ id: 'adviser', name: 'Corvane', order: 1, description: '帮你想清楚' })
  host.workspaces.push({ workspaceId: 'shop', name: '门店资料' })
  const buffer = Buffer.from('可颂 8 元')
  // `session/attach` answers with this path, so the page can fetch the file there when it needs it
  // for the other folder.
  host.files.set('attachments/价目.txt', { body: buffer })
  // He has named a draft and then emptied it: nothing new begins under that name.
  host.talk('session-named', { title: '进货清单', blank: true })
  await page.goto(host.url)
  await page.getByRole('heading', { name: '新对话' }).waitFor()
  await composer().fill('端午礼盒')
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '添加文件' }).click()
  // The chooser is open but nothing is chosen yet. The focus must be back in the field by now, as
  // no event is sure to follow.
  const files = await chooser
  // Also if he chooses none.
  await writesOn()
  await files.setFiles({ name: '价目.txt', mimeType: 'text/plain', buffer })
  await shown('价目.txt').waitFor()
  await page.getByRole('button', { name: '默认文件夹' }).click()
  await page.getByRole('menuitem', { name: '门店资料' }).click()
  const folder = page.getByRole('button', { name: '门店资料' })
  await folder.waitFor()
  // The file lies in the former folder.
  await expect.poll(() => host.attached.map(({ data }) => data)).toEqual(Array(2).fill(buffer.toString('base64')))
  await writesOn()
  // Typed where the caret stands, so the change of folder must have kept both the text and the
  // position behind it.
  await page.keyboard.type('怎么定价')
  await page.getByRole('button', { name: /Corvane/ }).click()
  const adviser = page.getByRole('button', { name: /Corvane/, pressed: true })
  await adviser.waitFor()
  await writesOn()

  await page.getByRole('button', { name: '新对话', exact: true }).click()
  await expect.poll(() => composer().inputValue()).toBe('')
  await page
    .getByRole('region', { name: '草稿' })
    .getByRole('button', { name: '端午礼盒怎么定价', exact: true })
    .click()
  await expect.poll(() => composer().inputValue()).toBe('端午礼盒怎么定价')
  // The draft brings back more than its words: the file, the folder and the chosen assistant have
  // to be there as well.
  for (const kept of [shown('价目.txt'), folder, adviser]) await kept.waitFor()
})

test('“新对话” leaves behind what an empty conversation was allowed, also on another device', async () => {
  const trusted = host.talk('session-trusted')
  host.talk('session-stock', { title: '进货清单', blank: false })
  await page.goto(host.url)
  // The page opens the empty conversation by itself. Waiting for its id makes sure that it is
  // really the one the page would return to.
  await page.locator('[data-session=session-trusted]').waitFor()
  await page.getByRole('button', { name: '进货清单', exact: true }).click()
  await page.locator('[data-session=session-stock]').waitFor()
  // The permission is changed while another conversation is open, as by a second device. The page
  // must take note of it though it isn't showing this one.
  trusted.log({ type: 'permission/preset', data: { preset: 'full-access' } })
  await page.getByRole('button', { name: '新对话', exact: true }).click()
  await page.getByRole('heading', { name: '新对话' }).waitFor()
  await composer().fill('清理桌面')
  await composer().press('Enter')
  await expect.poll(() => host.prompts.length).toBe(1)
  // Normally an empty conversation could serve again. Here it would carry full access into a new
  // task, so the prompt must go to another one.
  expect(host.prompts[0]?.sessionId).not.toBe('session-trusted')
})

test('another conversation opens, however many hold something that is typed and not sent', async () => {
  const titles = Array.from({ length: 7 }, (_, at) => `进货${at}`)
  for (const title of titles) host.talk(`session-${title}`, { title, blank: false })
  await page.goto(host.url)
  for (const title of titles) {
    await page.getByRole('button', { name: title, exact: true }).click()
    // This wait is the test's check. Each conversation keeps unsent words, so none is free to be
    // dropped, and the last must open all the same.
    await page.getByRole('heading', { name: title }).waitFor()
    await composer().fill('再来两箱')
  }
})

test('a first conversation that couldn’t be made is made at the second try', async () => {
  // Set before the page is opened, because it makes its first conversation while loading. The
  // retry then meets a host that no longer refuses.
  host.refuse('session/create', '磁盘空间不足')
  await page.goto(host.url)
  await shown('磁盘空间不足').waitFor()
  await page.getByRole('button', { name: '重试' }).click()
  await composer().waitFor()
})

test('many files leave the composer in sight, and one that failed is no message', async () => {
  await page.setViewportSize({ width: 912, height: 632 })
  await page.goto(host.url)
  await composer().waitFor()
  const picker = page.getByLabel('选择要添加的文件')
  const send = page.getByRole('button', { name: '发送' })
  const file = (name: string, text: string) => ({ name, mimeType: 'text/csv', buffer: Buffer.from(text) })
  await picker.setInputFiles(file('空表.csv', ''))
  await shown('文件是空的').waitFor()
  // The composer holds a file, but it failed and there is no text, so there is nothing to send.
  expect(await send.isEnabled()).toBe(false)
  await picker.setInputFiles(Array.from({ length: 30 }, (_, at) => file(`第${at}周各门店销售汇总.csv`, '可颂,3')))
  await expect.poll(() => send.isEnabled()).toBe(true)
  const { y = 0, height = 0 } = (await send.boundingBox()) ?? {}
  // The button's lower edge must lie within the window's 632 pixels, so the thirty files have to
  // scroll or shrink instead of pushing it out.
  expect(y + height).toBeLessThan(632)
})

test('a talk that is still being opened isn’t scrolled: a blank one would begin with half a portrait', async () => {
  await page.setViewportSize({ width: 824, height: 444 })
  const release = await holdCalls('session/page')
  await page.goto(host.url)
  await shown('正在打开对话').waitFor()
  // The auto-scroll acts within two frames.
  await page.evaluate(() => new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done))))
  expect(await page.locator('.talk-scroll').evaluate(element => element.scrollTop)).toBe(0)
  release()
  await page.locator('.hero').waitFor()
})

test('a long talk opens at its end, stays where it is read, and grows at the top on sight', async () => {
  const talk = host.talk('session-long', { title: '很长的对话', blank: false })
  // Four entries a turn make 480. `问题 60` is entry 4 × 59 + 2 = 238, too far back for the first
  // page of the log, as the check below confirms.
  for (let turn = 1; turn <= 120; turn++)
    talk.log(
      begins(turn),
      asked(`u${turn}`, `问题 ${turn}`),
      answered(`a${turn}`, `回答 ${turn}\n\n第二段`),
      ends(turn),
    )
  await page.goto(host.url)
  await page.getByRole('button', { name: '很长的对话', exact: true }).click()
  await shown('回答 120').waitFor()
  const top = (text: string) => shown(text).evaluate(element => element.getBoundingClientRect().top)
  expect(await top('回答 120')).toBeLessThan(800)
  expect(await shown('问题 60').count()).toBe(0)
  // Resizing the window keeps the end in view.
  for (const height of [1100, 500, 910]) {
    await page.setViewportSize({ width: 1456, height })
    await expect.poll(() => top('回答 120')).toBeLessThan(height)
    await page.waitForTimeout(100)
  }

  const scroller = page.locator('.talk-scroll')
  // Two frames: what the page does in reaction to a scroll may itself have to be laid out before
  // positions can be measured.
  const settled = () =>
    page.evaluate(() => new Promise(done => requestAnimationFrame(() => requestAnimationFrame(() => done(true)))))
  await scroller.evaluate(element => element.scrollTo(0, 900))
  await settled()
  const first = await top('问题 95')
  await scroller.evaluate(element => element.scrollBy(0, -150))
  await shown('问题 62').waitFor({ state: 'attached' })
  await settled()
  // Scrolling up by 150 moves the text down by 150. The older entries that were added above must
  // not move it further; the comparison allows less than half a pixel.
  expect(await top('问题 95')).toBeCloseTo(first + 150, 0)
  await page.getByRole('button', { name: '回到最新' }).waitFor()

  const before = await top('问题 95')
  // The user is reading further up, so a new answer must neither scroll to the end nor shift what
  // is in view.
  talk.log(begins(121), asked('u121', '问题 121'), answered('a121', '新的回答'))
  await shown('新的回答').waitFor({ state: 'attached' })
  expect(await top('问题 95')).toBeCloseTo(before, 0)

  await scroller.hover()
  // Scrolls with a real wheel, as older entries are loaded on sight. At most 40 turns of 1500
  // pixels are tried, so a page that stops loading fails the test instead of running on.
  for (let turns = 0; turns < 40 && (await shown('问题 1').count()) === 0; turns++) {
    await page.mouse.wheel(0, -1500)
    await page.waitForTimeout(50)
  }
  expect(await shown('问题 1').count()).toBe(1)
})

test('what draws answers is loaded for the first of them; without it their words are there as written', async () => {
  // The star at the end also covers the packed copy, so neither form of the script can be loaded.
  const drawing = '**/page-markdown.js*'
  let loads = 0
  await page.route(drawing, route => {
    loads++
    return route.abort()
  })
  await page.goto(host.url)
  await composer().waitFor()
  // An empty conversation has no answer to draw, so the script isn't requested yet.
  expect(loads).toBe(0)
  await composer().fill('礼盒怎么定价')
  await composer().press('Enter')
  await expect.poll(() => host.prompts.length).toBe(1)
  const talk = host.talk(host.prompts[0]?.sessionId ?? '', { title: '礼盒', blank: false })
  talk.log(begins(1), answered('a1', '先看**成本**'), ends(1))
  // The asterisks are part of the expected text: without the script the words appear unformatted,
  // but they appear.
  await shown('先看**成本**').waitFor()

  await page.unroute(drawing)
  await page.reload()
  // Matches an element with exactly this text, so the asterisks are gone and the word is drawn as
  // an element of its own.
  await shown('成本').waitFor()
})

// Each row has a name, a preparation and the scripts expected in the order of their requests. The
// copies of another build unpack without fault but throw when run. The page must therefore compare
// the content before using it; a thrown error would be collected and fail the test.
test.each<[string, () => Promise<unknown>, string[]]>([
  ['packed', async () => {}, ['page.js.gz', 'page-markdown.js.gz']],
  [
    'plain to a web view that can’t unpack',
    () => page.addInitScript(() => Reflect.deleteProperty(globalThis, 'DecompressionStream')),
    ['page.js', 'page-markdown.js'],
  ],
  [
    'plain where the packed copies are of another build',
    () => page.route('**/*.gz', route => route.fulfill({ body: gzipSync('throw new Error("Not allowed")') })),
    ['page.js.gz', 'page.js', 'page-markdown.js.gz', 'page-markdown.js'],
  ],
  [
    'plain where the packed copies are damaged',
    () => page.route('**/*.gz', route => route.fulfill({ body: 'half a file' })),
    ['page.js.gz', 'page.js', 'page-markdown.js.gz', 'page-markdown.js'],
  ],
  [
    'plain to the program’s own window',
    () => page.addInitScript(() => Object.assign(globalThis, { morviaContext: {} })),
    ['page.js', 'page-markdown.js'],
  ],
])('the page’s scripts come %s, and modules that were faster wait for them', async (_, prepare, expected) => {
  // Init scripts and routes take effect only for what is loaded after them, so this comes before
  // the page is opened.
  await prepare()
  const loaded: string[] = []
  page.on('request', request => loaded.push(...(/page[^/]*\.js.*/.exec(request.url()) ?? [])))
  const modules = page.waitForResponse('**/modules.js')
  // Holds the page's own script until the modules have arrived, so they are the faster ones in
  // each case. `fallback` hands the request on to the routes of the preparation, which `continue`
  // would bypass.
  await page.route('**/page.js*', async route => {
    await (await modules).finished()
    await route.fallback()
  })
  const talk = host.talk('session-road', { title: '礼盒', blank: false })
  talk.log(begins(1), answered('a1', '先看**成本**'), ends(1))
  await page.goto(host.url)
  await page.getByRole('button', { name: '礼盒', exact: true }).click()
  await shown('成本').waitFor()
  // The modules are in use when the skill's name can be offered here, though they came before the
  // script they depend on.
  await composer().fill('/')
  await shown('活动策划').waitFor()
  // Compares the order too, and would show a script that was fetched twice or a plain copy that
  // wasn't needed.
  expect(loaded).toEqual(expected)
})

test('what the helper asks can be answered in the composer', async () => {
  const talk = host.talk('session-ask', { title: '开业活动', blank: false, waiting: true, running: true })
  const question = { question: '最想要什么？', choices: [{ label: '更多人进店' }], multiple: false }
  talk.log(begins(1), asked('u1', '做个活动'), {
    type: 'interaction/asked',
    data: { kind: 'question', id: 'i1', callId: 'c1', ...question },
  })
  await page.goto(host.url)
  await page
    .getByRole('button', { name: /开业活动/ })
    .first()
    .click()
  await page.getByRole('button', { name: '更多人进店' }).waitFor()
  await composer().fill('卖储值卡')
  // The answer reaches the host, but the page is told that the call failed. It shows a notice and
  // can't know yet that the question is settled.
  await loseAnswerOnce('session/answer')
  await composer().press('Enter')
  const answer = { kind: 'question' as const, choices: [], text: '卖储值卡' }
  await expect.poll(() => host.answers).toEqual([{ sessionId: 'session-ask', id: 'i1', answer }])
  await shown('连不上生意帮手，请稍后重试').waitFor()
  // Left in the field, the next Enter would make a task of it.
  talk.log({ type: 'interaction/answered', data: { id: 'i1', answer } })
  await expect.poll(() => composer().inputValue()).toBe('')
  expect(host.prompts).toEqual([])
})

test('a question comes into view once when typed words would answer it', async () => {
  const question = { question: '最想要什么？', choices: [{ label: '更多人进店' }], multiple: false }
  // The answer above the question has sixty paragraphs, so the question is out of view when the
  // user reads at the top.
  host
    .talk('session-read', { title: '开业活动', blank: false })
    .log(begins(1), asked('u1', '做个活动'), answered('a1', '先看这几点\n\n'.repeat(60)), {
      type: 'interaction/asked',
      data: { kind: 'question', id: 'i1', callId: 'c1', ...question },
    })
  await page.goto(host.url)
  await page.getByRole('button', { name: '开业活动', exact: true }).click()
  const isInView = () =>
    page.getByLabel('帮手的问题').evaluate(element => element.getBoundingClientRect().bottom < innerHeight)
  await expect.poll(isInView).toBe(true)
  // Scrolls up again with each poll, since the page may still be on its way down to the question.
  // The button for the latest entries appears once the scrolling up has held.
  const readAbove = () =>
    expect
      .poll(async () => {
        await page.locator('.talk-scroll').evaluate(element => element.scrollTo(0, 0))
        return page.getByRole('button', { name: '回到最新' }).count()
      })
      .toBe(1)
  await readAbove()
  await composer().fill('再做一张海报')
  await expect.poll(isInView).toBe(true)

  // Typing on doesn't scroll down a second time.
  await readAbove()
  // Emptying the field and writing anew mustn't count as a new beginning; the question has been
  // brought into view once already.
  for (const text of ['', '卖储值卡']) await composer().fill(text)
  await page.evaluate(() => new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done))))
  expect(await page.getByRole('button', { name: '回到最新' }).count()).toBe(1)
})

test.each(['选好了', '发送'])('what is ticked of a question goes with what is typed below it: %s', async button => {
  const talk = host.talk('session-tick', { title: '团餐', blank: false, waiting: true, running: true })
  const choices = ['汤', '凉菜', '甜品'].map(label => ({ label }))
  talk.log(begins(1), asked('u1', '配一份团餐'), {
    type: 'interaction/asked',
    data: { kind: 'question', id: 'i1', callId: 'c1', question: '要配什么？', choices, multiple: true },
  })
  await page.goto(host.url)
  await page.getByRole('button', { name: /团餐/ }).first().click()
  // `汤` is pressed twice and so is off again. The answer must hold the other two, in the order of
  // the choices.
  for (const name of ['汤', '凉菜', '甜品', '汤']) await page.getByRole('checkbox', { name }).click()
  await composer().fill('都不要辣')
  const release = await holdCalls('session/answer')
  await page.getByRole('button', { name: button }).click()
  // The field empties at once, while the call is still held, so the next message can be written
  // before the host has confirmed.
  await expect.poll(() => composer().inputValue()).toBe('')

  // The next message may begin like the answer, whose entry in the log may be faster than its confirmation.
  const answer = { kind: 'question' as const, choices: ['凉菜', '甜品'], text: '都不要辣' }
  await composer().fill('都不要辣')
  talk.log({ type: 'interaction/answered', data: { id: 'i1', answer } })
  await shown('凉菜、甜品、都不要辣').waitFor()
  await composer().press('Enter')
  await expect.poll(() => host.prompts.map(({ content }) => content)).toEqual([said('都不要辣')])
  // The late confirmation is for the answer `都不要辣`, and the field now starts with just these
  // words. Removing them, or the whole text, would destroy a new message.
  await composer().fill('都不要辣，另外要发票')
  const confirmed = page.waitForResponse('**/api/session/answer')
  release()
  await (await confirmed).finished()
  await page.evaluate(() => new Promise(requestAnimationFrame))
  expect(host.answers).toEqual([{ sessionId: 'session-tick', id: 'i1', answer }])
  expect(await composer().inputValue()).toBe('都不要辣，另外要发票')
})

test('a file whose name would read backwards is named by its true ending', async () => {
  const name = '报价单\u202efdp.exe'
  const talk = host.talk('session-name', { title: '报价', blank: false })
  const folder = { name: 'read', label: '读取文件', callId: 'c1', arguments: '{"path":"客户"}' }
  // `toolCallId` ties the result to the call above. The name is inside plain text here, not in a
  // field for names, and has to be treated there as well.
  const listed = { toolCallId: 'c1', isError: false, content: [{ type: 'text' as const, text: `客户/${name}` }] }
  talk.log(
    begins(1),
    asked('u1', '存下来'),
    { type: 'tool/call', data: folder },
    { type: 'tool/result', data: { message: listed } },
    { type: 'file/granted', data: { path: `/店/${name}`, name, presented: true } },
  )
  await page.goto(host.url)
  await page.getByRole('button', { name: '报价', exact: true }).click()
  await shown('报价单fdp.exe').waitFor()
  await shown('读取文件').click()
  await shown('客户/报价单fdp.exe').waitFor()
  await page.getByLabel('选择要添加的文件').setInputFiles({ name, mimeType: '', buffer: Buffer.from('MZ') })
  await page.getByRole('button', { name: '移除报价单fdp.exe' }).waitFor()
  // The name is changed not just on screen but also in the upload.
  await expect.poll(() => host.attached.map(({ name }) => name)).toEqual(['报价单fdp.exe'])
})

test('a workbook that the helper hands over opens as a table, and so does a list in which a name was cut', async () => {
  // Each cell has its own trap: the barcode's 13 digits must not turn into an exponent, the date
  // must not shift, a time is stored as a part of the day (10 / 24 is 10:00), and 0.1 + 0.2 isn't
  // exactly 0.3 in binary.
  const cells = [
    ['品类', '条码', '日期', '出炉', '金额'].map(value => ({ value })),
    [
      { value: '可颂' },
      { value: 6901234567892 },
      { value: new Date('2026-06-01T00:00:00Z'), format: 'yyyy-mm-dd' },
      { value: 10 / 24, format: 'h:mm' },
      { value: 0.1 + 0.2 },
    ],
  ]
  host.files.set('/店/汇总.xlsx', { body: await writeWorkbook(cells).toBuffer() })
  // Ends the name after two of a character's three UTF-8 bytes. The file must still be read as
  // UTF-8: one replacement character stands for the torn one, and the comma after it still
  // separates the cells.
  const cut = Buffer.concat([Buffer.from('姓名,电话\n王小'), Buffer.of(0xe6, 0x98), Buffer.from(',138')])
  host.files.set('/店/客户.csv', { body: cut })
  const talk = host.talk('session-table', { title: '销售汇总', blank: false })
  talk.log(
    begins(1),
    asked('u1', '汇总一下'),
    answered('a1', '好了'),
    { type: 'file/granted', data: { path: '/店/汇总.xlsx', name: '六月汇总.xlsx', presented: true } },
    { type: 'file/granted', data: { path: '/店/客户.csv', name: '客户.csv', presented: true } },
  )
  await page.goto(host.url)
  await page.getByRole('button', { name: '销售汇总', exact: true }).click()
  await page.getByRole('button', { name: /六月汇总/ }).click()
  await page.getByRole('cell', { name: '可颂' }).waitFor()
  expect(await page.getByRole('row').allInnerTexts()).toEqual([
    '品类\t条码\t日期\t出炉\t金额',
    '可颂\t6901234567892\t2026-06-01\t10:00\t0.3',
  ])
  await page.getByRole('button', { name: /客户.csv/ }).click()
  await page.getByRole('cell', { name: '138' }).waitFor()
  expect(await page.getByRole('row').allInnerTexts()).toEqual(['姓名\t电话', '王小\ufffd\t138'])
})

test('an open file follows the helper’s changes, and leaves the user where he was', async () => {
  const path = '/店/价目.xlsx'
  const prices = (croissant: number) =>
    Array.from({ length: 60 }, (_, at) => [{ value: `第${at}款` }, { value: at === 40 ? croissant : 5 }])
  // Writes the workbook anew under the same path, so the page can notice the change by the content
  // alone.
  const store = async (...sheets: { sheet: string; data: ReturnType<typeof prices> }[]) =>
    host.files.set(path, { body: await writeWorkbook(sheets).toBuffer() })
  const talk = host.talk('session-prices', { title: '调价', blank: false })
  const turn = (at: number) =>
    talk.log(begins(at), asked(`u${at}`, '再改改'), answered(`a${at}`, `改好了${at}`), ends(at))
  // The first name holds a whole sheet, which stays the same; the second is just the title of the
  // sheet whose price changes.
  const [drinks, cakes] = [{ sheet: '饮品', data: prices(9) }, '糕点']
  // Counts whole transfers. Requests that ask for the mark end in `?mark` and so aren't among
  // them.
  const reads: string[] = []
  page.on('request', request => request.url().endsWith('.xlsx') && reads.push(request.url()))

  await store(drinks, { sheet: cakes, data: prices(12) })
  talk.log(begins(1), asked('u1', '看看价目'), {
    type: 'file/granted',
    data: { path, name: '价目.xlsx', presented: true },
  })
  talk.log(ends(1))
  await page.goto(host.url)
  await page.getByRole('button', { name: '调价', exact: true }).click()
  await page.getByRole('button', { name: /价目.xlsx/ }).click()
  await page.getByRole('tab', { name: cakes }).click()
  const price = page
    .getByRole('row', { name: /第40款/ })
    .getByRole('cell')
    .last()
  const table = page.getByRole('region', { name: '表格内容' })
  await table.evaluate(element => element.scrollTo(0, 900))
  expect(await price.innerText()).toBe('12')

  // A new sheet stands in front, so `糕点` moves from the second to the third place. The page must
  // keep the chosen sheet by its name and not by its position.
  await store({ sheet: '汇总', data: prices(1) }, drinks, { sheet: cakes, data: prices(15) })
  turn(2)
  await expect.poll(() => price.innerText()).toBe('15')
  expect(await page.getByRole('tab', { selected: true }).innerText()).toBe(cakes)
  expect(await table.evaluate(element => element.scrollTop)).toBe(900)
  // The file is unchanged in this turn. Waiting for the mark's answer makes sure that the page has
  // looked before the file is taken away.
  const looked = page.waitForResponse(response => response.url().endsWith('?mark'))
  turn(3)
  await (await looked).finished()

  // The host now answers 404. The page has to say so and yet leave the former table in view.
  host.files.delete(path)
  turn(4)
  await shown('文件已不在原处，可能改了名或被删除').waitFor()
  expect(await price.innerText()).toBe('15')
  await store({ sheet: cakes, data: prices(18) })
  // The user opens the file again himself. The new content replaces the old, and the notice about
  // it goes; the first opening, the second turn and this one make three transfers.
  await page.getByRole('button', { name: /价目.xlsx/ }).click()
  await expect.poll(() => price.innerText()).toBe('18')
  expect(await shown('下面是之前的内容').count()).toBe(0)
  // A phone transfers the file only when it has changed.
  expect(reads).toHaveLength(3)
  expect(await table.evaluate(element => element.scrollTop)).toBe(900)
})

test('an open file arrives on a slow line, though turns end faster', async () => {
  const path = '/店/价目.txt'
  host.files.set(path, { body: '可颂 12 元' })
  const talk = host.talk('session-slow', { title: '调价', blank: false })
  talk.log(begins(1), asked('u1', '看看价目'), {
    type: 'file/granted',
    data: { path, name: '价目.txt', presented: true },
  })
  talk.log(ends(1))
  const requests: string[] = []
  // Keeps what follows the last dot of each address: a whole transfer becomes `txt`, a look at the
  // mark `txt?mark`.
  page.on('request', request => requests.push(request.url().replace(/.*\./, '')))
  const reads = (of: string) => requests.filter(each => each === of).length
  let arrive = () => {}
  const arrived = new Promise<void>(resolve => {
    arrive = resolve
  })
  // The pattern ends at `.txt`, so it holds the transfer itself while requests for the mark pass.
  await page.route(/\.txt$/, async route => {
    await arrived
    await route.continue()
  })
  await page.goto(host.url)
  await page.getByRole('button', { name: '调价', exact: true }).click()
  await page.getByRole('button', { name: /价目.txt/ }).click()
  await expect.poll(() => reads('txt')).toBe(1)
  // Two turns end while the transfer is held. If each of them started it anew, the file would
  // never arrive on a line that is slower than the turns.
  for (const at of [2, 3]) {
    talk.log(begins(at), asked(`u${at}`, '再改改'), answered(`a${at}`, `改好了${at}`), ends(at))
    await shown(`改好了${at}`).waitFor()
  }
  arrive()
  await shown('可颂 12 元').waitFor()
  // Both turns are followed by a look at the mark, but the one transfer that was under way is
  // used, as the file hasn't changed.
  await expect.poll(() => reads('txt?mark')).toBe(2)
  expect(reads('txt')).toBe(1)
})

test('a picture that the helper hands over again is shown as it is now', async () => {
  const path = '/店/海报.png'
  // The width serves as the version: `naturalWidth` tells which content an image on the page was
  // made from, though the path stays the same.
  const draw = (width: number) =>
    host.files.set(path, {
      body: `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="9"/>`,
      type: 'image/svg+xml',
    })
  const talk = host.talk('session-poster', { title: '海报', blank: false })
  const hand = () => talk.log({ type: 'file/granted', data: { path, name: '海报.png', presented: true } })
  const widths = () =>
    page
      .getByRole('button', { name: '放大查看海报.png' })
      .locator('img')
      .evaluateAll(all => all.map(one => (one as HTMLImageElement).naturalWidth))
  draw(20)
  talk.log(begins(1), asked('u1', '画张海报'))
  hand()
  await page.goto(host.url)
  await page.getByRole('button', { name: '海报', exact: true }).click()
  await expect.poll(widths).toEqual([20])
  draw(30)
  hand()
  // The earlier picture keeps its 20 and the one handed over later has 30. A picture taken from a
  // cache by its path would give 20 twice.
  await expect.poll(widths).toEqual([20, 30])
  // Also within an answer's text.
  const inText = page.locator('.markdown img')
  for (const width of [40, 50]) {
    draw(width)
    talk.log(answered(`a${width}`, `![](${path})`))
    await expect.poll(() => inText.last().evaluate(one => (one as HTMLImageElement).naturalWidth)).toBe(width)
  }
})

test('an answer can neither load from strangers nor run anything', async () => {
  const requests: string[] = []
  page.on('request', request => requests.push(request.url()))
  const talk = host.talk('session-safe', { title: '可疑的回答', blank: false })
  // A picture from elsewhere, a link that holds script, and raw HTML with a handler, in one
  // answer.
  const picture = '![销量图](https://stranger.example/a.png) [点我](javascript:alert(1)) <img src=x onerror=alert(1)>'
  talk.log(begins(1), asked('u1', '看图'), answered('a1', picture), ends(1))
  await page.goto(host.url)
  await page.getByRole('button', { name: '可疑的回答', exact: true }).click()
  // The picture's description becomes a link, so nothing is loaded before the user asks for it.
  await page.getByRole('link', { name: '销量图' }).waitFor()
  expect(await page.locator('.markdown img, .markdown a[href^="javascript"]').count()).toBe(0)
  // Gathered from before the page was opened, so loading the page itself is included: all
  // addresses must begin with the host's.
  expect(requests.filter(url => !url.startsWith(host.url))).toEqual([])
})

test('a web page that the helper hands over is shown without what would connect to a server', async () => {
  // Upper case, a missing quote around `rel` and markup within an attribute: the elements have to
  // be found as a browser parses them, not by their spelling.
  const connects = '<LINK rel=preconnect href="https://a.example"><iframe srcdoc="<link>"></iframe>'
  host.files.set('/店/报告.html', { body: Buffer.from(`<title>报告</title>${connects}<h1>六月卖得最好</h1>`) })
  const talk = host.talk('session-page', { title: '网页报告', blank: false })
  const file = { path: '/店/报告.html', name: '报告.html', presented: true }
  talk.log(begins(1), asked('u1', '做个网页'), answered('a1', '好了'), { type: 'file/granted', data: file })
  await page.goto(host.url)
  await page.getByRole('button', { name: '网页报告', exact: true }).click()
  await page.getByRole('button', { name: /报告.html/ }).click()
  // The report is shown in a frame of its own. The check looks inside it, where the heading stays
  // while the link and the inner frame are gone.
  const report = page.frameLocator('iframe')
  await report.getByRole('heading', { name: '六月卖得最好' }).waitFor()
  expect(await report.locator('link, iframe').count()).toBe(0)
})

test('on a phone everything fits, and a finger meets everything', async () => {
  await page.setViewportSize({ width: 390, height: 844 })
  for (let at = 0; at < 30; at++)
    host.talk(`session-${at}`, { title: `一段名字很长很长很长很长的对话 ${at}`, blank: false })
  // Eight columns with long names are wider than the screen, so the table must scroll within
  // itself.
  const table = `| ${'很长的列名 | '.repeat(8)}\n|${' --- |'.repeat(8)}\n| ${'数据 | '.repeat(8)}`
  // The handles share the log by the id. The last call restores a titled row, which the page
  // lists, and keeps the entries logged here.
  host.talk('session-0').log(begins(1), asked('u1', '汇总'), answered('a1', table), ends(1))
  host.talk('session-0', { title: '销售汇总', blank: false })
  await page.goto(host.url)
  await page.getByRole('button', { name: '对话列表' }).click()
  await page.getByRole('button', { name: '销售汇总', exact: true }).click()
  await page.getByRole('table').waitFor()
  // Collects visible buttons, links and summaries lower than 44 pixels, except those in an
  // answer's text. It returns their labels, so a failure names what is too small.
  const small = () =>
    page.evaluate(() =>
      [...document.querySelectorAll('button, a, summary')]
        .filter(element => element.checkVisibility({ visibilityProperty: true }) && !element.closest('.markdown'))
        .filter(element => element.getBoundingClientRect().height < 44)
        .map(element => element.getAttribute('aria-label') ?? element.textContent),
    )
  // The document is exactly as wide as the window, so nothing sticks out in spite of the table and
  // the long titles.
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(390)
  await page.evaluate(() => dispatchEvent(new CustomEvent('morvia:download', { detail: { name: null } })))
  // Less than 30 pixels means that the notice stands on one line even at this width.
  expect(await shown('文件没有保存成功，请重试').evaluate(text => text.getBoundingClientRect().height)).toBeLessThan(30)
  expect(await small()).toEqual([])
  // The list covers other controls than the conversation does, so the sizes are checked again with
  // it open.
  await page.getByRole('button', { name: '对话列表' }).click()
  await page.getByRole('button', { name: '设置' }).waitFor()
  expect(await small()).toEqual([])
})
