import { randomUUID } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { CompanionState } from '#common/companion/state.ts'
import { accountHome, ownerKey } from '#main/helper/runtime.ts'
import type { RunningProgram } from '../support/program.ts'

const DAY_MS = 86_400_000

/** A topic for a day relative to today. */
export const topicOn = (days: number, title = '第一次来门店，先看哪三个细节？') => ({
  id: randomUUID(),
  title,
  date: new Date(Date.now() + days * DAY_MS).toISOString().slice(0, 10),
  targets: ['digital'],
  source: 'manual',
  goal: '建立信任',
  angle: '从一位老顾客的问题讲起，回答第一次来的人最担心的事。',
})

/** Replaces the account's one topic with `count` copies, in place of that many saves. */
export function multiply(home: string, count: number, dayOf: (index: number) => number): void {
  const file = join(home, 'ip-companion/state-v1.json')
  const state = JSON.parse(readFileSync(file, 'utf8')) as CompanionState
  const topics = Array.from({ length: count }, (_, index) => ({
    ...state.topics[0],
    ...topicOn(dayOf(index), `第一次来门店，先看哪三个细节？之${index + 1}`),
  }))
  writeFileSync(file, JSON.stringify({ ...state, topics }))
}

/** Fills the signed-in user's calendar. To be called before its screen is opened. */
export async function fillCalendar(program: RunningProgram, count: number, dayOf: (index: number) => number) {
  const input = { topic: topicOn(0) }
  await program.call('mentorAgent', { operation: 'companion', action: 'save_topic', input })
  multiply(accountHome(program.userData, ownerKey(await program.owner())), count, dayOf)
}
