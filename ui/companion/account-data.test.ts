/*
 * Pins down the figures, facts and prompts that are derived from a captured account, and the rules
 * by which the mentor's answer is accepted. The early tests run small hand-made snapshots through
 * the statistics and compare exact results, so a fact that shouldn't appear fails them as well.
 * The later ones check the prompt's size limit and parse answers whose cited ids must exist among
 * the facts of the same snapshot.
 */
import { expect, test } from 'vitest'
import type { DiagnosisSnapshot } from '#common/companion/state.ts'
import { cadenceOf, diagnosisFacts, diagnosisMetrics, followerTrend, interactionMix } from './account-data.ts'
import { diagnosisPrompt, MOST_PROMPT, parseDiagnosisAnswer } from './mentor-client/analysis.ts'

/**
 * Entries of `more` replace whole top-level fields: an `account` given there without followers has
 * none, rather than the default 1234.
 */
const snapshotOf = (works: object[], more: object = {}) =>
  ({
    id: 's1',
    platform: 'douyin',
    account: { id: 'x', followers: 1234 },
    capturedAt: 100,
    insights: [],
    works: works.map((work, index) => ({ id: `w${index}`, ...work })),
    ...more,
  }) as DiagnosisSnapshot
const factsOf = (snapshot: DiagnosisSnapshot) =>
  Object.fromEntries(diagnosisFacts(snapshot, diagnosisMetrics(snapshot)).map(({ id, text }) => [id, text]))

test('what the platform hasn’t returned counts nowhere', () => {
  // Likes 3 and 9 are valid, -1 and the missing one aren't: sum 12, median 6, 2 of 4. Only the
  // first work has both figures, hence 1 / 3 = 33.33%. The top fifth of two likes rounds up to one
  // work: 9 / 12 = 75%.
  const gaps = [{ likes: 3, comments: 1 }, { likes: 9, comments: null }, { likes: -1, comments: 4 }, {}]
  expect(factsOf(snapshotOf(gaps))).toEqual({
    followers: '账号主页粉丝 1,234，来源：账号主页快照',
    sample: '本次作品样本 4 条；未覆盖的作品不计入统计',
    'likes-sum': '样本点赞合计 12，2/4 条返回有效值',
    'likes-median': '样本点赞中位数 6，口径同上',
    'comments-sum': '样本评论合计 5，2/4 条返回有效值',
    'comments-median': '样本评论中位数 2.5，口径同上',
    'comments-per-like': '样本评论／点赞 33.33%（1 条，评论 1／点赞 3；不是播放互动率）',
    'likes-concentration': '样本前 1 条贡献点赞占比 75%（含置顶／较早作品，不能直接推断近期流量依赖）',
    'views-unavailable': '缺少同作品的完整播放与互动分母，不能计算播放互动率、完播率或涨粉转化。',
  })
})

test('shares of interactions need every figure, a rate needs views', () => {
  // One work totals 10 interactions. The one with 0 views drops out of the rate, giving 10 / 100,
  // but still counts in the mix, where likes are 6 + 6. Shares add up to 0 and so get no entry.
  const whole = { likes: 6, comments: 2, saves: 2, shares: 0 }
  const metrics = diagnosisMetrics(
    snapshotOf([
      { ...whole, views: 100 },
      { ...whole, views: 0 },
    ]),
  )
  expect(metrics.engagement).toEqual({ value: 0.1, works: 1, actions: 10, views: 100 })
  expect(interactionMix(metrics).map(({ name, value }) => [name, value])).toEqual([
    ['likes', 12],
    ['comments', 4],
    ['saves', 4],
  ])
  expect(interactionMix(diagnosisMetrics(snapshotOf([whole, { ...whole, shares: null }])))).toEqual([])
})

test('days are those of Beijing, and a trend has one point a capture', () => {
  // 15:59 and 16:00 in London are two days in Beijing; platforms also count in milliseconds.
  const works = [{ publishedAt: 1_700_063_999_000 }, { publishedAt: 1_700_064_000 }, { publishedAt: 0 }]
  // The first time exceeds 10^12 and is divided by 1000; 0 means unknown, so the third work counts
  // on no day.
  expect(cadenceOf(snapshotOf(works))).toEqual([
    { day: '11-15', count: 1 },
    { day: '11-16', count: 1 },
  ])
  // The runs are out of order on purpose. The one with a cursor and the one of account `y` are
  // left out, and the latest has no follower figure, which gives null instead of a gap.
  const runs = [
    snapshotOf([], { id: 's2', capturedAt: 300, account: { id: 'x' } }),
    snapshotOf([]),
    snapshotOf([], { id: 's3', capturedAt: 200, cursor: '40' }),
    snapshotOf([], { id: 's4', capturedAt: 200, account: { id: 'y', followers: 9 } }),
  ]
  expect(followerTrend(runs, snapshotOf([])).map(({ followers }) => followers)).toEqual([1234, null])
})

test('an account can be analysed however many of its works were read', () => {
  const work = { title: '题'.repeat(80), likes: 1234, comments: 56, saves: 78, shares: 9 }
  const askedOf = (count: number) => {
    const snapshot = snapshotOf(Array(count).fill(work))
    const prompt = diagnosisPrompt(snapshot, diagnosisMetrics(snapshot))
    expect(prompt.length).toBeLessThanOrEqual(MOST_PROMPT)
    const { metrics, facts } = JSON.parse(prompt.slice(prompt.indexOf('\n')))
    return [metrics.interactions.length, metrics.likes.sum, facts.length]
  }
  // With 200 works the prompt lists only 30 of them, yet the sum still covers all 200. The 13
  // facts are followers, sample, a sum and a median for four actions, comments per like,
  // concentration and the missing views.
  expect([askedOf(60), askedOf(200)]).toEqual([
    [60, 60 * 1234, 13],
    [30, 200 * 1234, 13],
  ])
})

/**
 * Both cited ids exist even for a snapshot whose only work is empty, which is what the parsing
 * tests use.
 */
const insight = {
  title: '问题',
  evidence: '解读',
  evidenceIds: ['sample', 'followers'],
  hypothesis: '原因',
  principle: '原则',
  knowledgeTitle: '先看前三秒',
  strategy: '策略',
  direction: '方向',
}
const answer = (insights: unknown, actions: unknown = ['改简介']) => JSON.stringify({ insights, actions, works: [] })
const knowledge = [{ title: '先看前三秒', content: '内容' }]

test('an analysis brings its facts and its knowledge, and changes nothing else', () => {
  const fenced = `\`\`\`json\n${answer([insight])}\n\`\`\``
  const analysis = parseDiagnosisAnswer({ answer: fenced, knowledge }, snapshotOf([{}]))
  expect(Object.keys(analysis)).toEqual(['insights', 'actions', 'knowledge'])
  expect(analysis.insights[0]?.facts.map(({ id }) => id)).toEqual(['sample', 'followers'])
  expect(analysis.insights[0]?.knowledge).toEqual(knowledge[0])
})

const broken = '分析结果结构不完整，原回复已保留'
const incomplete = '诊断结果缺少事实或策略，请查看原回复'
const unfounded = '诊断缺少可核对的数据依据，原回复已保留'
// The three sentences separate an unreadable structure, incomplete content and unfounded evidence.
// A snapshot with one empty work has no `likes-sum` fact, so citing it counts as unfounded.
test.each([
  ['a fence in capitals', `\`\`\`JSON\n${answer([insight])}\n\`\`\``, broken],
  ['no answer', undefined, broken],
  ['seven insights', answer(Array(7).fill(insight)), incomplete],
  ['an insight without strategy', answer([{ ...insight, strategy: undefined }]), incomplete],
  ['actions that are no texts', answer([insight], [1]), incomplete],
  ['a fact that this account doesn’t have', answer([{ ...insight, evidenceIds: ['likes-sum'] }]), unfounded],
  ['no fact', answer([{ ...insight, evidenceIds: [] }]), unfounded],
  ['five facts', answer([{ ...insight, evidenceIds: Array(5).fill('sample') }]), unfounded],
])('%s is refused', (_, given, sentence) => {
  expect(() => parseDiagnosisAnswer({ answer: given }, snapshotOf([{}]))).toThrow(sentence)
})
