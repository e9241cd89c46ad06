/*
 * Builds topics from one idea generator in two forms. A planner's request gets them at once as
 * JSON, while a user's wish for next week takes two passes: the first orders a `save_batch` call
 * with dated candidates, the next finds that call in `done` and reports its outcome. Both forms
 * attach the same kind of evidence, drawn from the business context and the first piece.
 */
import { isRecord } from '#common/checks.ts'
import { listOf } from '../../../core/director.ts'
import { newId } from '../../../core/secrets.ts'
import { recordIn, type Talk } from '../../talk.ts'
import type { Answer } from '../../writer.ts'
import { businessOf } from '../helper/business.ts'
import { call, lastCall, reasonOf } from '../helper/flow.ts'
import { tenIdeas } from './ideas.ts'
import type { Piece } from './knowledge.ts'

const evidenceOf = (system: string, [piece]: readonly Piece[]) => [
  ...(businessOf(system).trade ? ['我的资料：行业信息'] : []),
  ...(piece ? [`知识库：${piece.title}`] : []),
]

/** The answer to a planner's request: nothing but its JSON. */
export function topicsAsJson({ words, system }: Talk, pieces: readonly Piece[]): Answer {
  const [, contract, requestId = ''] = /顶层contract=([\w.-]+)，requestId=([^，]+)，/.exec(words) ?? []
  // The brief has to sit on a single line that starts with its brace; the first such line counts,
  // and the text around it is ignored.
  const brief = recordIn(words.split('\n').find(line => line.startsWith('{')) ?? '')
  const recent = Array.isArray(brief.recentTitles) ? brief.recentTitles.map(String) : []
  const ideas = tenIdeas(system, requestId, { direction: String(brief.direction ?? '').trim(), recent })
  const topics = ideas.map((idea, at) => ({ id: String(at + 1), ...idea, evidence: evidenceOf(system, pieces) }))
  return { text: JSON.stringify({ contract, requestId, topics }) }
}

const dayMs = 86_400_000

/** The days of next week, from the date that the prompt names. */
function nextWeek(system: string): string[] {
  const [, year, month, day] = /今天是(\d+)年(\d+)月(\d+)日/.exec(system) ?? []
  // The date is built in UTC because the weekday and the ISO strings below are read in UTC too; a
  // local midnight could shift the day. `Date.UTC` counts months from 0.
  const today = year ? Date.UTC(Number(year), Number(month) - 1, Number(day)) : Date.now()
  const untilMonday = (8 - new Date(today).getUTCDay()) % 7 || 7
  return Array.from({ length: 7 }, (_, at) => new Date(today + (untilMonday + at) * dayMs).toISOString().slice(0, 10))
}

/** Puts ten candidates for next week where the user can choose among them. */
export function topicsForNextWeek(talk: Talk, pieces: readonly Piece[]): Answer {
  const saved = lastCall(talk, 'ip_companion')
  if (saved?.failed) return { text: `十条选题想好了，但没有存成候选：${reasonOf(saved)}` }
  if (saved) {
    const { input } = saved.input
    const [first] = listOf(isRecord(input) ? input.topics : [])
    return {
      text: `下周的十条候选准备好了，从“${first?.title}”开始。它们还没有进日历：按上面的“选择并排期”，挑中的才会排进去。`,
    }
  }
  const id = `mentor-${newId().slice(0, 12)}`
  const days = nextWeek(talk.system)
  // The dates wrap after Sunday: the eighth topic, at index 7, falls on Monday again.
  const topics = tenIdeas(talk.system, id).map(({ suggestedTypes, ...idea }, at) => ({
    id: `${id}:${at + 1}`,
    ...idea,
    date: days[at % days.length],
    targets: suggestedTypes,
    evidence: evidenceOf(talk.system, pieces),
  }))
  return call('ip_companion', { action: 'save_batch', input: { id, topics } }, '我先按你的资料准备十条候选。')
}
