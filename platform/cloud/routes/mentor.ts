import { isFilledText } from '#common/checks.ts'
import { mentorAdvice } from '../catalog/mentor-advice.ts'
import { type Family, refusal, route } from '../core/route.ts'

const MOST_FOUND = 5

const rules = [
  '先给明确判断，再按问题复杂度提供充分、可执行的步骤。',
  '判断要说明依据：来自用户的资料、来自知识库，还是一般经验。',
  '一次只推动一件事，让用户本周就能开始。',
  '不评价同行，不承诺流量和成交。',
].join('\n')

/** Neighbouring characters in pairs: Chinese has no gaps between its words. */
const pairsOf = (text: string) =>
  new Set(text.match(/[\p{Script=Han}a-z\d]+/giu)?.flatMap(run => [...run].slice(1).map((next, at) => run[at] + next)))

const pieces = mentorAdvice.map(item => ({ item, title: pairsOf(item.title), all: pairsOf(item.title + item.content) }))
/** A pair that few pieces have says more than one that stands everywhere. */
const weightOf = (pair: string) => 1 / Math.max(1, pieces.filter(({ all }) => all.has(pair)).length)

/** The pieces that share words with the question, the closest first. */
export function findAdvice(question: string) {
  const asked = [...pairsOf(question)].map(pair => ({ pair, weight: weightOf(pair) }))
  const found = pieces.map(({ item, title, all }) => ({
    item,
    score: asked.reduce((sum, { pair, weight }) => sum + (all.has(pair) ? weight * (title.has(pair) ? 2 : 1) : 0), 0),
  }))
  return found
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score)
    .slice(0, MOST_FOUND)
    .map(({ item }) => item)
}

/** The mentor's rules and her knowledge base. */
export const mentorRoutes: Family = () => [
  route({ method: 'GET', path: '/v1/mentor/agent-config', handle: () => ({ version: 1, rules }) }),
  route({
    method: 'POST',
    path: '/v1/mentor/knowledge/search',
    handle({ body: { text } }) {
      if (!isFilledText(text, 2000)) throw refusal(422, '请输入要查的问题')
      return { status: 'available', mode: 'words', items: findAdvice(text) }
    },
  }),
]
