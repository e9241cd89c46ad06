/*
 * Tests the knowledge search through its `execute` with a fake lookup, covering refused input, the
 * limit per turn and the merging of hits. Each test starts its own search, so no cached answers
 * carry over.
 */
import { expect, test, vi } from 'vitest'
import { createKnowledgeSearch } from './knowledge-search.ts'

const piece = (content: string) => ({ title: content, content })
const answer = (...contents: string[]) => ({ status: 'available', mode: 'words', items: contents.map(piece) })

/**
 * A question without a prepared answer finds itself as its only hit, and the answer `lost` makes
 * the lookup throw.
 */
function start(answers: Record<string, unknown> = {}) {
  const lookup = vi.fn(async (query: string) => {
    if (answers[query] === 'lost') throw new Error('lost')
    return answers[query] ?? answer(query)
  })
  const { execute } = createKnowledgeSearch(lookup)
  const { signal } = new AbortController()
  const ask = (args: Record<string, unknown>, turnKey = '1') => execute(args, { sessionId: 's', turnKey, signal })
  return { lookup, ask }
}

// The last case passes the length check but consists only of punctuation, so nothing is left after
// normalising.
test.each([
  [{ query: '一', queries: ['二'] }, '请用 query 或 queries 提供检索问题，不要同时提供。'],
  [{ queries: [] }, '一次请提供 1 至 4 个独立检索问题。'],
  [{ queries: ['一', '二', '三', '四', '五'] }, '一次请提供 1 至 4 个独立检索问题。'],
  [{ query: '长'.repeat(161) }, '每个检索问题须为 1 至 160 字的简短问题。'],
  [{ query: '？！' }, '知识查询内容无效'],
])('%j is refused', async (args, sentence) => {
  const { ask, lookup } = start()
  await expect(ask(args)).rejects.toThrow(sentence)
  expect(lookup).not.toHaveBeenCalled()
})

test('a turn looks up six questions, each once however it is written', async () => {
  const { ask, lookup } = start()
  // The first two are one question after normalising, so three of the six are used. Four more
  // would make seven, and that call is refused as a whole.
  const first = await ask({ queries: ['如何做IP？', ' 如何做ip', '二', '三'] })
  expect(first).toMatchObject({ remaining_queries: 3, queries: [{ query: '如何做IP？' }, {}, {}] })
  await expect(ask({ queries: ['四', '五', '六', '七'] })).rejects.toThrow('本轮最多检索 6 个不同问题')
  // Only the last question is new here: the fourth lookup, with two questions left.
  expect(await ask({ queries: ['二', '三', '四'] })).toMatchObject({ remaining_queries: 2 })
  expect(lookup).toHaveBeenCalledTimes(4)
  // A new turn forgets the cached answer, so the same question is looked up again.
  expect(await ask({ query: '二' }, '2')).toMatchObject({ remaining_queries: 5 })
  expect(lookup).toHaveBeenCalledTimes(5)
})

test('every question has its say, and one that fails spoils no other', async () => {
  const { ask } = start({ 一: answer('甲', '同 样', '乙'), 二: answer('同\n样', '丙', '丁'), 三: 'lost' })
  const found = await ask({ queries: ['一', '二', '三'] })
  // Hits come rank by rank: first 甲 and 同\n样, then 同 样, which differs only in white space and
  // joins the earlier hit, and 丙, then 乙 and 丁.
  expect(found.items.map(({ title, matched_queries }) => [title, ...matched_queries])).toEqual([
    ...[
      ['甲', '一'],
      ['同\n样', '二', '一'],
    ],
    ...[
      ['丙', '二'],
      ['乙', '一'],
      ['丁', '二'],
    ],
  ])
  expect(found).toMatchObject({ status: 'partial', mode: 'words', queries: [{}, {}, { status: 'unavailable' }] })
})
