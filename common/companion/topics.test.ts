/*
 * Checks how `validateTopicResult` turns a generator's answer into calendar topics, and when it
 * refuses the whole answer. `answer` builds ten valid topics for the request `r1`, and the cases
 * override single topics or outer members. The last test covers the step before, where
 * `buildTopicRequest` refuses an incomplete profile.
 */
import { expect, test } from 'vitest'
import { buildTopicRequest, normalizeTargets, TOPIC_CONTRACT, validateTopicResult } from './topics.ts'

const request = { requestId: 'r1' }
const topicAt = (index: number) => ({
  id: `${index}`,
  title: `选题${index}`,
  angle: '角度',
  goal: '目标',
  rationale: '理由',
  evidence: [],
  suggestedTypes: ['digital'],
})
/** An answer with ten valid topics. `changes` overrides some of them by index. */
const answer = (changes: Record<number, object> = {}, more: object = {}) => ({
  contract: TOPIC_CONTRACT,
  requestId: 'r1',
  topics: Array.from({ length: 10 }, (_, index) => ({ ...topicAt(index + 1), ...changes[index] })),
  ...more,
})

test('ten topics get names that the calendar can store, and known targets', () => {
  // The alias and `digital` merge into one target, and the unknown `film` is dropped. The second
  // id can't be stored even with the prefix `r1:`, so its place in the list replaces it: index 1
  // gives `r1:2`.
  const changes = {
    0: { id: 'r1:a', title: ' 早点 ', suggestedTypes: ['digital免训练数字人口播', 'digital', 'film', 'copy文案创作'] },
    1: { id: '选题二', suggestedTypes: ['xiaohongshu'] },
  }
  const topics = validateTopicResult(answer(changes), request)
  expect(topics.map(({ id }) => id)).toEqual(['r1:a', ...[2, 3, 4, 5, 6, 7, 8, 9, 10].map(place => `r1:${place}`)])
  expect(topics[0]).toMatchObject({
    title: '早点',
    targets: ['digital', 'copy'],
    source: 'ai',
    version: 0,
    status: 'idea',
  })
  // A bare string isn't a list, so it yields no targets even though it names a valid one.
  expect(normalizeTargets('digital')).toEqual([])
})

const mismatch = '选题结果与本次请求不匹配，请查询原请求'
const incomplete = 'AI 结果需要包含完整的 10 条选题，请检查原请求结果'
const faulty = '选题结果缺少必要信息或存在重复，请检查原请求结果'

// Duplicates are compared after normalizing: the first topic's id `1` becomes `r1:1`, which
// collides with the second's, and trimming makes `选题1 ` equal to the first title.
test.each([
  ['another request', answer({}, { requestId: 'r2' }), mismatch],
  ['another contract', answer({}, { contract: 'morvia.ip-topics.v2' }), mismatch],
  ['no record', null, mismatch],
  ['nine topics', answer({}, { topics: answer().topics.slice(1) }), incomplete],
  ['the same id in two forms', answer({ 1: { id: 'r1:1' } }), faulty],
  ['the same title but for spaces', answer({ 1: { title: '选题1 ' } }), faulty],
  ['a blank reason', answer({ 4: { rationale: ' ' } }), faulty],
  ['unknown targets only', answer({ 4: { suggestedTypes: ['film'] } }), faulty],
  ['evidence that is no text', answer({ 4: { evidence: [1] } }), faulty],
  ['an id that is no text', answer({ 4: { id: 5 } }), faulty],
])('an answer with %s is refused whole', (_, given, sentence) => {
  expect(() => validateTopicResult(given, request)).toThrow(sentence)
})

// The audience is a single space, which counts as blank because the text is trimmed before the
// test.
test('nothing is asked for a brand without customers', () => {
  expect(() => buildTopicRequest({ profile: { brand: '小满', audience: ' ' }, requestId: 'r1' })).toThrow(
    '请先补全品牌与目标客户',
  )
})
