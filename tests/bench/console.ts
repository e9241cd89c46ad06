/*
 * Measures three moments of the "AI客服" console: its first opening after a program start, a new
 * message arriving above a long list, and a key typed under a long conversation. The first runs on
 * its own local cloud through several program starts and finishes before the shared program for
 * the other two begins. That program is then filled step by step: conversations up to the target
 * number, the whole list loaded, arrivals measured, and last one long thread opened for typing.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { createLocalCloud } from '#platform/cloud/index.ts'
import { press, startHurried } from '../support/moves.ts'
import { samples, startProgram } from '../support/program.ts'
import { median, ms, type Row, type Rows, withinOneFrame } from '../tools/measures.ts'

const CONVERSATIONS = 1000
const ROUNDS = 12
const STARTS = 5
const REST_MS = 1500

/** The longest time for which the page's main thread is blocked in each round. */
async function longestPause(page: Page, round: (at: number) => Promise<unknown>): Promise<Row> {
  // The page posts messages to itself without a break, so the gap between two of them shows how
  // long other work held the main thread. The handle refers to the live object the port's listener
  // writes to, which lets later calls reset and read it.
  const watch = await page.evaluateHandle(() => {
    const state = { longest: 0, last: performance.now(), stopped: false }
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      const now = performance.now()
      state.longest = Math.max(state.longest, now - state.last)
      state.last = now
      if (!state.stopped) port2.postMessage(null)
    }
    port2.postMessage(null)
    return state
  })
  const pauses: number[] = []
  for (let at = 0; at < ROUNDS; at++) {
    // Clears the maximum alone; the message loop runs on between rounds.
    await watch.evaluate(state => Object.assign(state, { longest: 0 }))
    await round(at)
    pauses.push(await watch.evaluate(({ longest }) => longest))
  }
  // Ends the message loop, which would otherwise keep the page busy during the typing measured
  // later.
  await watch.evaluate(state => Object.assign(state, { stopped: true }))
  return { measured: ms(median(pauses)), beside: `${ms(Math.max(...pauses))} (slowest)`, aim: 'at most 16 ms' }
}

/**
 * From the click on "AI客服" until its figures are shown, the first time after a start of the program. The very first
 * round isn't counted: only then the local cloud has to create the account's shop.
 */
async function firstOpening(): Promise<Row> {
  const folder = mkdtempSync(join(tmpdir(), 'morvia-bench-'))
  const codes = new Map<string, string>()
  const cloud = await createLocalCloud({ folder, samples, onSms: (to, code) => void codes.set(to, code) })
  const times: number[] = []
  // With STARTS at 5 the program starts six times, and the median covers the last five.
  for (let start = 0; start <= STARTS; start++) {
    const program = await startProgram({ cloud, codes })
    await program.signIn()
    const { page } = program
    // Waits until the start screen is idle.
    await page.waitForTimeout(REST_MS)
    // evaluateHandle waits for a promise that is returned directly. Wrapped in an object, it stays
    // pending until the click below; returned bare, it would block here before the click could
    // happen.
    const opened = await page.evaluateHandle(() => {
      let pressed = 0
      // The event's own time stamp is on the same clock as performance.now(), so the time spent
      // finding the link before the press isn't counted.
      addEventListener(
        'pointerdown',
        ({ timeStamp }) => {
          pressed = timeStamp
        },
        { once: true },
      )
      const took = new Promise<number>(resolve => {
        new MutationObserver((_, observer) => {
          if (!document.querySelector('.console-home .figures')) return
          observer.disconnect()
          // Waits until the figures have been painted.
          requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - pressed)))
        }).observe(document.body, { subtree: true, childList: true })
      })
      return { took }
    })
    await page.getByRole('link', { name: 'AI客服' }).click()
    const took = await opened.evaluate(state => state.took)
    if (start > 0) times.push(took)
    await program.stop()
  }
  await cloud.close()
  rmSync(folder, { recursive: true })
  return { measured: ms(median(times)), beside: `${ms(Math.max(...times))} (slowest)`, aim: 'at most 300 ms' }
}

/** A busy shop: all conversations are loaded in the list, and a long one is open. */
export async function rows(): Promise<Rows> {
  const opening = await firstOpening()
  const program = await startHurried()
  const { page, cloud } = program
  await page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, '对话')
  const list = page.getByRole('region', { name: '聊天列表' })
  const total = list.locator('header .quiet')
  // Waits for a digit other than 0, so that the number read next is that of a loaded list.
  await total.getByText(/[1-9]/).waitFor()
  const known = Number(await total.innerText())
  const isThere = (count: number) => total.getByText(String(count), { exact: true }).waitFor()
  // Adds just the missing ones: with 12 known, the names run from 顾客12 to 顾客999.
  for (let at = known; at < CONVERSATIONS; at++) cloud.order({ do: 'customer', name: `顾客${at}`, text: '在吗' })
  await isThere(CONVERSATIONS)
  const scroller = list.locator('.rows')
  const more = list.getByRole('button', { name: /^加载/ })
  // The button can vanish or be replaced between the count and the click. A failed click is
  // therefore ignored after two seconds, and the loop looks again.
  while (await more.count()) {
    await scroller.evaluate(element => element.scrollTo(0, element.scrollHeight))
    await more.click({ timeout: 2000 }).catch(() => {})
  }
  await scroller.evaluate(element => element.scrollTo(0, 0))
  // Round 0 ends when the header shows 1001, round 11 when it shows 1012, so every pause includes
  // showing the new total.
  const arriving = await longestPause(page, async at => {
    cloud.order({ do: 'customer', name: `新客${at}`, text: '请问几点关门' })
    await isThere(CONVERSATIONS + at + 1)
  })

  await list.getByLabel('搜索对话').fill('团长老徐')
  await list.getByRole('button', { name: '团长老徐' }).click()
  const thread = page.getByRole('list', { name: '对话内容' })
  const older = page.getByRole('button', { name: '加载更早消息' })
  await thread.waitFor()
  while (await older.count()) await older.click({ timeout: 2000 }).catch(() => {})
  const count = await thread.locator('.bubble').count()
  const cover = page.getByRole('button', { name: /激活输入框/ })
  if (await cover.count()) await cover.click()
  // The field isn't empty, since the first letter would start the send button's transition.
  await page.getByLabel('输入消息').pressSequentially('好的')
  const typing = await withinOneFrame(page, round => page.keyboard.press(round % 2 ? 'Backspace' : 'a'))
  await program.stop()
  return {
    'the first opening after a start': opening,
    'a new message above 1,000 conversations': arriving,
    [`a key in the composer under ${count} messages`]: typing,
  }
}
