/*
 * Has a phone and the computer work together through the cloud: a task goes one way, words and
 * files come back, and lost answers, a cut line or a change of account happen in between.
 * withPhone prepares both sides under one account and hands them to the steps. Replies that halt
 * keep an answer unfinished until their order ends, which gives the steps time to disturb it.
 */
import { randomBytes } from 'node:crypto'
import { readdirSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { expect } from 'vitest'
import { openHelper } from '../helper/moves.ts'
import { journey, patient } from '../support/journey-shared.ts'
import type { RunningProgram } from '../support/program.ts'
import { isOnline, openPhone, type Phone } from './phone.ts'

/**
 * The computer has to be online before the phone signs in, since it is the computer that answers
 * the phone's calls. The phone is a browser of its own and is closed even when a step fails.
 */
const withPhone = (name: string, steps: (phone: Phone, program: RunningProgram) => Promise<void>) =>
  journey(name, patient, async ({ program }) => {
    await program.signIn()
    await isOnline(program)
    const phone = await openPhone(program)
    try {
      await phone.signIn()
      await steps(phone, program)
    } finally {
      await phone.close()
    }
  })

const lines = (phone: Phone) => phone.page.locator('.markdown').allInnerTexts()

withPhone('a task from the phone is worked on here, and its file comes back to the phone', async (phone, program) => {
  const { cloud, page: desk } = program
  // Only the part after the # is replaced, so the screen changes without the page being loaded
  // again.
  await desk.goto(`${desk.url().split('#')[0]}#/account`)
  await desk.getByText('电脑连接已就绪').waitFor()

  const write = { name: 'write', input: { path: '端午礼盒素材.txt', content: '草稿' } }
  const order = cloud.order({
    do: 'say',
    replies: [
      { text: '我先列出礼盒，', calls: [write] },
      { text: '再配上文案', halt: true },
    ],
  })
  await phone.send('准备端午礼盒的素材')
  await phone.shown('我先列出礼盒，')
  await phone.shown('再配上文案')
  // force skips the wait for an enabled button, so this tap lands on the disabled one, as a hasty
  // second tap would.
  await phone.page.getByRole('button', { name: '发送', disabled: true }).tap({ force: true })
  const desktop = await openHelper(program)
  await desktop.shown('再配上文案')
  // The second tap on "发送" has not opened the keyboard over the answer.
  expect(await phone.page.getByLabel('消息').evaluate(field => field === document.activeElement)).toBe(false)
  order.end()

  // The file that the helper has written leads to its working folder. The archive has to lie
  // there, too, because it is presented by a relative path.
  const made = readdirSync(program.userData, { recursive: true }).find(path =>
    String(path).endsWith('端午礼盒素材.txt'),
  )
  const folder = dirname(join(program.userData, String(made)))
  // Random bytes make a missing, repeated or swapped piece show up in the comparison, where
  // uniform content could hide it.
  const bytes = randomBytes(1_000_000)
  writeFileSync(join(folder, '端午礼盒素材.zip'), bytes)
  cloud.order({
    do: 'say',
    replies: [{ calls: [{ name: 'present', input: { path: '端午礼盒素材.zip' } }] }, { text: '素材好了。' }],
  })
  await phone.page.getByLabel('消息').fill('打包给我')
  await phone.press('发送')
  await phone.shown('素材好了。')
  await phone.press(/端午礼盒素材.zip/)
  await phone.press(/^保存到手机/)
  const answer = (name: string) => phone.page.getByRole('dialog').getByRole('button', { name, exact: true }).tap()
  // Listens before the tap, as the download could otherwise start unnoticed.
  const arriving = phone.page.waitForEvent('download')
  await answer('保存')
  const download = await arriving
  expect(download.suggestedFilename()).toBe('端午礼盒素材.zip')
  expect((await readFile(await download.path())).equals(bytes)).toBe(true)
  await phone.shown('已保存到手机')

  await phone.press(/^保存到手机/)
  await answer('取消')
  await phone.shown('已取消保存')
})

withPhone('a lost answer sends no task twice, and a cut line costs no word', async (phone, program) => {
  const { cloud } = program
  const text = '写一条端午朋友圈'
  const order = cloud.order({ do: 'say', replies: [{ text: '粽子上架，', halt: true }] })
  // The computer receives the calls, but the phone gets no answer until lost.end().
  const lost = cloud.order({ do: 'lose', when: 'after', times: 'all', path: '/v1/desktop-relay/rpc' })
  await phone.send(text)
  await phone.shown('结果待确认，正在向电脑查询…')
  await phone.press('不再查询')
  // The user gives up asking and sends the same text again, although the computer already works on
  // it. Both have to end up as one task, with a single bubble.
  await phone.press('发送')
  await phone.shown('结果待确认，正在向电脑查询…')
  lost.end()
  await phone.shown('粽子上架，')
  expect(await phone.page.locator('.bubble.ours').allInnerTexts()).toEqual([text])

  cloud.order({ do: 'desktop', code: 1011 })
  await phone.shown('连接断开了，正在重新连接…')
  // The rest of the answer is released while the line is down, so the phone can only get it after
  // the reconnection.
  order.end()
  await isOnline(program)
  // lines() reads at once and doesn't wait, so the end of the answer is awaited here.
  await phone.page.getByRole('button', { name: '复制回答' }).waitFor()
  expect(await lines(phone)).toEqual(['粽子上架，'])
  // A single request to the model shows that neither sending again nor the reconnection has
  // started the task twice.
  expect(cloud.requests.filter(({ path }) => path === '/v1/assistant/messages')).toHaveLength(1)
})

withPhone('the phone of one account hears nothing of another', async (phone, program) => {
  const { cloud } = program
  const order = cloud.order({ do: 'say', replies: [{ text: '第一步', halt: true }] })
  await phone.send('怎么留住老客')
  await phone.shown('第一步')
  // A separate browser, so that both phones stay signed in side by side.
  const other = await openPhone(program)
  try {
    await program.call('logout')
    await program.signIn('13800000002')
    // Released only after the computer has changed accounts, so whatever still arrives would have
    // to appear on one of the two phones.
    order.end()
    await isOnline(program)
    await other.signIn('13800000002')
    await other.shown('还没有对话。写下第一个任务，电脑会马上开始。')
    await phone.shown('电脑不在线，请在电脑上打开 Morvia AI 并登录')
    // The first phone keeps what it had received and gets nothing more.
    expect(await lines(phone)).toEqual(['第一步'])
    await phone.home()
    await phone.shown('电脑不在线，请在电脑上打开 Morvia AI 并登录')
    expect(await phone.page.getByText('不在线', { exact: true }).count()).toBe(1)
  } finally {
    await other.close()
  }
})
