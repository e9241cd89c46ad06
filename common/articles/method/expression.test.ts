/*
 * Exercises expression checks from a model's answer to the score, and the guard that compares a
 * rewrite with its source. Small builders make documents, issues and samples that are valid by
 * default, so a refused case breaks one thing and the expected sentence tells which check caught
 * it. Scoring cases call evaluateExpression directly, audit cases pass JSON text through
 * parseExpression, and the last table hands block trees to protectExpression.
 */
import { expect, test } from 'vitest'
import type { ArticleBlock } from '../blocks.ts'
import {
  EXPRESSION_POLICY,
  type ExpressionSpec,
  evaluateExpression,
  parseExpression,
  protectExpression,
} from './index.ts'

const document = (...texts: string[]) => ({
  title: '',
  blocks: texts.map((text, index) => ({ blockId: `block-${index}`, text })),
})
/**
 * Strong by default, so the cap of 25 doesn't hide what the coverage gives. The second argument
 * overrides fields or adds occurrence and related.
 */
const issue = (quote: string, more = {}) => ({
  ruleId: 'slogan',
  blockId: 'block-0',
  quote,
  severity: 'strong',
  reason: '空',
  suggestion: '删',
  ...more,
})
const check = (issues: object[], ...texts: string[]) =>
  evaluateExpression({ issues, summary: '可以更具体' }, document(...texts), EXPRESSION_POLICY)
const long = (cited: number) => `${'甲'.repeat(cited)}${'乙'.repeat(1000 - cited)}`

test('the score follows from how much of the text is cited, up to what the severity allows', () => {
  // 30 of 1000 characters is a coverage of 0.03: above the band of 0.02 and within that of 0.08,
  // which gives 10.
  expect(check([issue('甲'.repeat(30))], long(30)).score).toBe(10)
  // The quotes start at 0, 160 and 320 and cover 480 of 1000 characters. That reaches the last
  // band, worth 25, but mild issues stop at 10.
  const halves = [0, 1, 2].map(occurrence => issue('甲'.repeat(160), { severity: 'mild', occurrence }))
  expect(check(halves, long(500)).score).toBe(10)
  const clean = check([], long(0))
  expect([clean.score, clean.dimensions[3]?.evidence]).toEqual([0, '未发现需要修改的表达'])
})

test('a passage counts once, for its most serious issue', () => {
  // The weaker issue is reported first, yet the strong one is counted first and takes all five
  // characters. Nothing is left for the other, so it drops out of the report.
  const weaker = issue('未来已来', { ruleId: 'abstract_claim', severity: 'mild' })
  const { issues } = check([weaker, issue('未来已来，')], '未来已来，一起出发')
  expect(issues.map(({ ruleId, covered }) => [ruleId, covered])).toEqual([['slogan', 5]])
})

// Plain objects inherit toString, so a severity lookup must look at own keys only. In the overlap
// case the quotes span 0 to 3 and 1 to 4.
test.each<[string, object, string]>([
  ['an invented quotation', issue('没有的话'), '请从指定样本逐字复制'],
  ['a quotation of another block', issue('豆浆现磨'), '此原句实际位于block-1，'],
  ['a quotation that is too long', issue('一'.repeat(241)), '段落或原句无效'],
  ['a blank quotation', issue('  '), '段落或原句无效'],
  ['a third place of two', issue('包子', { occurrence: 2 }), '原句出现位置无效'],
  ['an unknown rule', issue('包子', { ruleId: 'toString' }), '规则、程度或修改建议无效'],
  ['an unknown severity', issue('包子', { severity: 'toString' }), '规则、程度或修改建议无效'],
  ['a repetition at one place', issue('包子', { ruleId: 'repeated_frame' }), '需要两处不同原句'],
  [
    'a repetition that overlaps itself',
    issue('包子和', { ruleId: 'repeated_frame', related: [{ blockId: 'block-0', quote: '子和包' }] }),
    '需要两处不同原句',
  ],
])('refuses %s', (_name, given, sentence) => {
  expect(() => check([given], '包子和包子', '豆浆现磨')).toThrow(sentence)
})

test('takes the place that is meant, and a repetition in two blocks', () => {
  const { issues } = check([issue('包子', { occurrence: 1 })], '包子和包子')
  expect(issues[0]?.locations[0]?.start).toBe(3)
  const related = [{ blockId: 'block-1', quote: '豆浆' }]
  expect(check([issue('包子', { ruleId: 'repeated_frame', related })], '包子', '豆浆').issues).toHaveLength(1)
})

const spec: ExpressionSpec = {
  kind: 'audit',
  policy: EXPRESSION_POLICY,
  originalKey: 'B',
  candidateKey: 'A',
  documents: { A: document('未来已来。', '豆浆现磨。'), B: document('未来已来。', '豆浆赋能早晨。') },
}
const sample = (...issues: object[]) => ({ issues, summary: '好' })
const fidelity = { status: 'pass', note: '原意不变' }

// Sample A reports nothing but takes over the issue in the shared first paragraph: 4 of its 10
// characters, which scores 20.
test('an audit scores a shared paragraph alike in both texts', () => {
  const samples = { A: sample(), B: sample(issue('未来已来'), issue('赋能', { blockId: 'block-1' })) }
  const { beforeDetection, afterDetection } = parseExpression(JSON.stringify({ samples, fidelity }), spec)
  expect([beforeDetection.issues.length, afterDetection.issues.length]).toEqual([2, 1])
  expect(afterDetection.score).toBeGreaterThan(0)
})

// An empty blocks array is truthy and therefore refused. JSON.stringify drops the undefined
// samples, so that case is an answer without the key.
test.each<[string, object, string]>([
  ['a rewrite', { blocks: [] }, '不得再次改稿'],
  ['three samples', { samples: { A: sample(), B: sample(), C: sample() } }, '不得再次改稿'],
  ['no samples', { samples: undefined }, '请完成两篇表达检查和事实核对'],
  ['no verdict', { fidelity: {} }, '请完成两篇表达检查和事实核对'],
])('an audit refuses %s', (_name, more, sentence) => {
  const answer = { samples: { A: sample(), B: sample() }, fidelity, ...more }
  expect(() => parseExpression(JSON.stringify(answer), spec)).toThrow(sentence)
})

const p = (text: string): ArticleBlock => ({
  tag: 'p',
  style: { color: '#111', 'font-size': '16px' },
  children: [{ text }],
})

// A null sentence means that the rewrite has to pass. In the last row block-0 changes while only
// block-1 may.
test.each<[string, ArticleBlock[], string | null, object?]>([
  ['other words', [p('某个早上卖出3个包子，他说“好”')], null],
  ['the styles in another order', [{ ...p('3个“好”'), style: { 'font-size': '16px', color: '#111' } }], null],
  ['a number in words', [p('卖出三个，“好”')], '改变了数字、日期或引文'],
  ['a lost quotation', [p('卖出3个，好')], '改变了数字、日期或引文'],
  ['a new emphasis', [{ tag: 'p', children: [{ tag: 'strong', children: [] }] }], '改变了段落、图片'],
  ['one paragraph more', [p('3个“好”'), p('')], '改变了段落、图片'],
  ['a block that was not chosen', [p('就3个“好”')], '未选中的段落', { editScope: 'block_ids', blockIds: ['block-1'] }],
])('a rewrite with %s', (_name, blocks, sentence, scope) => {
  const source = { title: '早餐', blocks: [p('一个早上卖了3个包子，他说“好”')] }
  const protect = () => protectExpression(source, { title: '早餐', blocks }, scope)
  if (sentence) expect(protect).toThrow(sentence)
  else expect(protect).not.toThrow()
})
