/*
 * Measures two things about the helper: opening it from the running program, and drawing one more
 * piece of a streamed answer. The opening uses the whole program, killed and started again in each
 * round. The streaming uses a chat host and a browser of its own, where a prepared conversation is
 * loaded in full before the pieces are sent.
 */
import { chromium } from 'playwright-core'
import { findChromium } from '#platform/shell/chromium/browser/launch.ts'
import { answered, asked, begins, ends, startChatHost } from '../helper/chat-host.ts'
import { startProgram } from '../support/program.ts'
import { median, ms, type Rows, withinOneFrame } from '../tools/measures.ts'

/** Some 60 characters with Markdown. */
const paragraph =
  '先看**成本**，再看老顾客：每天早上六点，和睦路第一盏亮起来的灯，就是我们小满面包房，刚出炉的可颂又香又酥。\n\n'
const list = '1. 开门前把礼盒摆到收银台左边\n2. 结账时问一句要不要带一份\n\n'
/**
 * Half are questions and half are answers, so 200 messages are turns 1 to 100. The streamed turn
 * is numbered 101 and has to move along if this changes.
 */
const MESSAGES = 200

/** Rendering another piece of a long answer in a long conversation. */
async function piece(): Promise<Rows> {
  const host = await startChatHost()
  const talk = host.talk('session-long', { title: '很长的对话', blank: false })
  for (let turn = 1; turn <= MESSAGES / 2; turn++)
    talk.log(begins(turn), asked(`u${turn}`, paragraph), answered(`a${turn}`, (paragraph + list).repeat(4)), ends(turn))
  const browser = await chromium.launch({ executablePath: findChromium() })
  const page = await browser.newPage({ viewport: { width: 1456, height: 910 } })
  // Dispatches an event for every message, so that its paint can be measured like a key's.
  await page.addInitScript(() => {
    // Replaces the setter of onmessage so that each listener assigned is wrapped. This has to run
    // before the page's own scripts, and sockets that use addEventListener aren't covered.
    const { prototype } = WebSocket
    const handler = Object.getOwnPropertyDescriptor(prototype, 'onmessage')
    Object.defineProperty(prototype, 'onmessage', {
      set(listener: (event: MessageEvent) => void) {
        handler?.set?.call(this, (event: MessageEvent) => {
          window.dispatchEvent(new Event('piece'))
          listener.call(this, event)
        })
      },
    })
  })
  await page.goto(host.url)
  await page.getByRole('button', { name: '很长的对话', exact: true }).click()
  await page.getByRole('button', { name: '复制回答' }).last().waitFor()
  const scroller = page.locator('.talk-scroll')
  await scroller.hover()
  // Scrolls up until all 100 questions are in the document, so that the long conversation really
  // is rendered.
  while ((await page.locator('.talk-items > [data-kind="user"]').count()) < MESSAGES / 2) {
    await page.mouse.wheel(0, -20_000)
    await page.waitForTimeout(100)
  }
  await page.getByRole('button', { name: '回到最新' }).click()

  talk.log(begins(101), asked('u101', '写长一点'))
  talk.begin('try')
  talk.stream('try', { type: 'text-delta', text: (paragraph + list).repeat(60).slice(0, 6000) })
  await page.waitForTimeout(3000)
  // Sends six characters per round from the first 48 of the paragraph: round 7 takes those from 42
  // on, and round 8 starts at 0 again.
  const row = await withinOneFrame(
    page,
    async round =>
      talk.stream('try', { type: 'text-delta', text: paragraph.slice((round * 6) % 48, ((round * 6) % 48) + 6) }),
    'piece',
  )
  await browser.close()
  await host.close()
  return { [`one more piece of a 6,000-character answer, after ${MESSAGES} messages`]: row }
}

/** From the click until the composer is usable, after the first opening of the account. */
async function opening(): Promise<Rows> {
  const program = await startProgram()
  await program.signIn()
  // Reads the page on each call, since the program is started anew between rounds.
  const entry = () => program.page.getByRole('link', { name: '生意帮手' })
  const open = async () => {
    await entry().click()
    await (await program.helperPage()).getByLabel('消息').click()
  }
  await open()
  const starts: number[] = []
  const openings: number[] = []
  for (let round = 0; round < 5; round++) {
    await program.kill()
    const began = Date.now()
    await program.startAgain()
    await entry().waitFor()
    const stands = Date.now()
    // Clicking the composer is the end point, because the click waits until the field can be used.
    await open()
    starts.push(stands - began)
    openings.push(Date.now() - stands)
  }
  await program.stop()
  const [start, opened] = [median(starts), median(openings)]
  return {
    'from the click on the helper to its composer': {
      measured: ms(opened),
      beside: `${ms(start)} (the program’s own start)`,
      ratio: (opened / start).toFixed(2),
      aim: 'at most 1.5',
    },
  }
}

/**
 * The opening is awaited first, so the other measurement's browser and host don't run beside it.
 */
export const rows = async (): Promise<Rows> => ({ ...(await opening()), ...(await piece()) })
