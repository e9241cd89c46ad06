/*
 * Measures a content calendar of thousands of topics in two ways: saving one topic in a temporary
 * store, and changing the shown period in the running program. Both spread their topics with the
 * same `dayOf`. The saving works without the program; the turning needs a signed-in one whose
 * calendar is filled before its page is opened.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createCompanionStore } from '#main/helper/host/plugins/ip-mentor/store.ts'
import { fillCalendar, multiply, topicOn } from '../companion/full-calendar.ts'
import { button } from '../support/moves.ts'
import { startProgram } from '../support/program.ts'
import { median, ms, type Rows, withinOneFrame, writingAgain } from '../tools/measures.ts'

const TOPICS = 5000
/** The day of a topic relative to today: five a day, before and after this month. */
const dayOf = (index: number) => (index % 1000) - 500
const ROUNDS = 15

/** Saving an existing topic, compared with one plain write of the same file. */
async function saving() {
  const home = mkdtempSync(join(tmpdir(), 'morvia-companion-'))
  const store = createCompanionStore(home)
  await store.execute('save_topic', { topic: topicOn(0) })
  multiply(home, TOPICS, dayOf)
  const [topic] = (await store.execute('read')).topics
  const file = join(home, 'ip-companion/state-v1.json')
  const [saves, writes]: [number[], number[]] = [[], []]
  // Raised with each save, as a topic saved at version 1 is taken to be at 2 the next time.
  let version = topic?.version ?? 0
  for (let round = 0; round < ROUNDS; round++) {
    const begun = performance.now()
    await store.execute('save_topic', { topic: { ...topic, version: version++ } })
    saves.push(performance.now() - begun)
    // Taken in turn with the saves, so that a busy moment weighs on both.
    writes.push(await writingAgain(file))
  }
  rmSync(home, { recursive: true, force: true })
  const [save, write] = [median(saves), median(writes)]
  return {
    measured: ms(save),
    beside: `${ms(write)} (writing the same file once)`,
    ratio: (save / write).toFixed(2),
    aim: 'at most 3',
  }
}

async function turning() {
  const program = await startProgram()
  await program.signIn()
  const { page } = program
  await fillCalendar(program, TOPICS, dayOf)
  await page.evaluate(() => location.assign('#/ip-companion/calendar'))
  const [next, previous] = [button(program, '下一个时间范围'), button(program, '上一个时间范围')]
  // Starts one period ahead: round 0 goes back, round 1 forward, and so on.
  await next.click()
  const row = await withinOneFrame(page, round => (round % 2 ? next : previous).click(), 'click')
  await program.stop()
  return row
}

/** A full content calendar. */
export const rows = async (): Promise<Rows> => ({
  [`saving a topic among ${TOPICS}`]: await saving(),
  [`the next month of ${TOPICS} topics, from the click to its paint`]: await turning(),
})
