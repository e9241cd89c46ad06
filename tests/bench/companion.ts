import { randomUUID } from 'node:crypto'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { CompanionState, CompanionTopic } from '#common/companion/state.ts'
import { createCompanionStore } from '#main/helper/host/plugins/ip-mentor/store.ts'
import { writeAtomic } from '#platform/node/index.ts'
import { button } from '../support/moves.ts'
import { startProgram } from '../support/program.ts'
import { median, ms, type Rows, withinOneFrame } from '../tools/measures.ts'

const TOPICS = 5000
/** Two years, the present month in their middle: seven topics a day. */
const DAYS = 730
const ROUNDS = 15
const DAY_MS = 86_400_000

const stateIn = (home: string) => join(home, 'ip-companion/state-v1.json')
const dayAt = (index: number) => new Date(Date.now() + ((index % DAYS) - DAYS / 2) * DAY_MS).toISOString().slice(0, 10)
const inputAt = (index: number) => ({
  ...{ id: randomUUID(), title: `第一次来门店，先看哪三个细节？之${index}`, date: dayAt(index), targets: ['digital'] },
  ...{ source: 'manual', angle: '从一位老顾客的问题讲起，回答第一次来的人最担心的事。', goal: '建立信任' },
})

/** Fills the calendar of this home as 5,000 saves would. */
async function fill(home: string): Promise<CompanionTopic[]> {
  const [pattern] = (await createCompanionStore(home).execute('save_topic', { topic: inputAt(0) })).topics
  const state = JSON.parse(readFileSync(stateIn(home), 'utf8')) as CompanionState
  const topics = Array.from({ length: TOPICS }, (_, index) => ({ ...pattern, ...inputAt(index) }) as CompanionTopic)
  writeFileSync(stateIn(home), JSON.stringify({ ...state, topics }))
  return topics
}

/** Saving a topic that is there already, beside one plain write of the same file. */
async function saving() {
  const home = mkdtempSync(join(tmpdir(), 'morvia-companion-'))
  const [topic] = await fill(home)
  const store = createCompanionStore(home)
  const [saves, writes]: [number[], number[]] = [[], []]
  let version = topic?.version ?? 0
  for (let round = 0; round < ROUNDS; round++) {
    const begun = performance.now()
    await store.execute('save_topic', { topic: { ...topic, version: version++ } })
    saves.push(performance.now() - begun)
    const text = readFileSync(stateIn(home), 'utf8')
    const again = performance.now()
    await writeAtomic(`${stateIn(home)}.copy`, text)
    writes.push(performance.now() - again)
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
  await program.call('mentorAgent', { operation: 'companion', action: 'save_topic', input: { topic: inputAt(0) } })
  const accounts = join(program.userData, 'business-helper/accounts')
  for (const name of readdirSync(accounts)) await fill(join(accounts, name))
  await page.evaluate(() => location.assign('#/ip-companion/calendar'))
  const [next, previous] = [button(program, '下一个时间范围'), button(program, '上一个时间范围')]
  await next.click()
  const row = await withinOneFrame(page, round => (round % 2 ? next : previous).click(), 'click')
  await program.stop()
  return row
}

/** The content calendar of somebody who has filled it. */
export const rows = async (): Promise<Rows> => ({
  [`saving a topic among ${TOPICS}`]: await saving(),
  [`the next month of ${TOPICS} topics, from the click to its paint`]: await turning(),
})
