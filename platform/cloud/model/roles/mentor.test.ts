/*
 * Runs the mentor role without a model or tool runtime. The helper calls `next` twice: once to
 * collect the queries that it wants searched, then again with the advice found for them laid into
 * `done` as a finished call. The tests parse the text of that second answer as JSON, one for a
 * planner's topics and one for an account diagnosis.
 */
import { expect, test } from 'vitest'
import { TOPIC_CONTRACT, validateTopicResult } from '#common/companion/topics.ts'
import { findAdvice } from '../../routes/companion.ts'
import type { Talk } from '../talk.ts'
import { mentor } from './mentor.ts'

/** The mentor's answer after the search. */
function answerTo(words: string): string {
  const talk: Talk = { system: '', tools: ['search_ip_knowledge'], serverTool: null, words, done: [], said: [words] }
  const [search] = mentor.next(talk, () => null).calls ?? []
  const { queries = [] } = (search?.input ?? {}) as { queries?: string[] }
  const items = queries.flatMap(findAdvice)
  const result = JSON.stringify({ status: 'available', items })
  const done = [{ name: 'search_ip_knowledge', input: {}, result, failed: false }]
  return mentor.next({ ...talk, done }, () => null).text ?? ''
}

test('ten topics keep to the planner’s contract, and repeat none of the last', () => {
  const ask = (requestId: string, recentTitles: string[]) => {
    const brief = JSON.stringify({ direction: '中秋', recentTitles })
    const answer = answerTo(
      `本次只准备恰好10条选题。\n${brief}\n只输出合法JSON。顶层contract=${TOPIC_CONTRACT}，requestId=${requestId}，topics为10项。`,
    )
    return validateTopicResult(JSON.parse(answer), { requestId }).map(({ title }) => title)
  }
  const first = ask('topics-1', [])
  // The request id stays the same, so the two calls differ only in the recent titles, and a title
  // in both answers is a repeat.
  expect(first.filter(title => ask('topics-1', first).includes(title))).toEqual([])
})

test('a diagnosis names facts that it was given, and knowledge that it has found', () => {
  // These ids touch each of the four views: `likes-sum`, `likes-median` and `saves-sum` one
  // apiece, `sample` and `views-unavailable` the last one together.
  const facts = ['sample', 'likes-sum', 'likes-median', 'saves-sum', 'views-unavailable'].map(id => ({ id, text: id }))
  const { insights } = JSON.parse(answerTo(`请基于以下账号真实快照做诊断。\n${JSON.stringify({ facts })}`))
  expect(insights).toHaveLength(4)
  for (const { evidenceIds, knowledgeTitle } of insights) {
    expect(facts.map(({ id }) => id)).toEqual(expect.arrayContaining(evidenceIds))
    expect(findAdvice(knowledgeTitle)[0]?.title).toBe(knowledgeTitle)
  }
})
