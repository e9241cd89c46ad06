/*
 * Tests which answers of a writing agent are accepted and what a refusal says. A table pairs
 * changes to a common request with an answer and a piece of the expected refusal, and each answer
 * is passed as JSON text. The small fixtures are shared, so cases spread them into new objects and
 * don't alter them. The expression check is then called directly with an object.
 */
import { expect, test } from 'vitest'
import type { GrowthHostAsk, GrowthResultSpec } from '#common/agent/article-request.ts'
import { EXPRESSION_POLICY } from '#common/articles/method/index.ts'
import type { GrowthConstraints } from '#common/articles/tasks.ts'
import { refusalText } from '../../growth/requests.ts'
import { checkContent, checkExpression } from './check.ts'

const paragraph = (text: string) => ({ tag: 'p' as const, children: [{ text }] })
const picture = (src: string) => ({ tag: 'img' as const, src, alt: '' })
/**
 * This picture is part of the base request's article and context, so an answer may use it. Other
 * addresses count as new unless the request lists them.
 */
const given = picture('https://pictures.invalid/1')
const article = { title: '桂花', blocks: [paragraph('开了'), paragraph('三天')], sources: [] }
/**
 * The block holds the article's first paragraph, which makes 开了 a valid quote and 谢了 an invalid
 * one.
 */
const documents = { A: { title: '', blocks: [{ blockId: 'block-0', text: '开了' }] } }
const keeps = { imagePolicy: 'existing_only' } as GrowthConstraints
const part = { editScope: 'block_ids', blockIds: ['block-0'] } as GrowthConstraints
const expression = { kind: 'detect' as const, policy: EXPRESSION_POLICY, documents }

function request(spec: Partial<GrowthResultSpec>): GrowthHostAsk {
  // The case's fields replace these whole, not merged: a case with its own article also loses the
  // given picture, and one with constraints starts from those alone.
  const base = {
    phase: 'compose',
    workflow: 'write',
    constraints: {},
    presentation: {},
    sourceUrls: [],
    article: { title: '', blocks: [given] },
    requestUrls: ['https://a.cn/shop.jpg'],
  }
  return {
    operation: 'ask',
    key: '',
    sessionId: '',
    instruction: '按给定引用配图',
    context: JSON.stringify({ blocks: [given] }),
    allowSearch: true,
    referenceUrl: '',
    resultSpec: { ...base, ...spec } as GrowthResultSpec,
  }
}

// Columns are the name, the changes to the request, the answer and the expected piece of the
// refusal, left empty for an accepted answer. In the layout row the letters are the same and only
// the paragraph break differs, which still counts as changed text. In the row on numbers 五天 has
// become 三天.
test.each<[string, Partial<GrowthResultSpec>, unknown, string]>([
  ['an article', {}, { ...article, blocks: [...article.blocks, given] }, ''],
  [
    'a new picture',
    {},
    { ...article, blocks: [...article.blocks, picture('https://a.cn/1.jpg')] },
    'https://a.cn/1.jpg',
  ],
  [
    'a picture of the user’s request',
    {},
    { ...article, blocks: [...article.blocks, picture('https://a.cn/shop.jpg')] },
    '',
  ],
  [
    'a rewrite without its picture',
    { constraints: keeps },
    article,
    '原有图片须各保留一次：https://pictures.invalid/1',
  ],
  [
    'only the changed paragraph',
    { constraints: part, article },
    { ...article, blocks: [paragraph('谢了')] },
    '全部2个',
  ],
  ['a heading outside of its children', {}, { ...article, blocks: [{ tag: 'h2', text: '桂花' }] }, 'children'],
  ['an outline', { phase: 'plan' }, { outline: [] }, ''],
  ['an article in place of the outline', { phase: 'plan' }, article, '创作提纲不完整'],
  ['a review without its checks', { phase: 'review', qualityRequired: true }, article, '审稿检查项不完整'],
  [
    'another text in a new layout',
    { phase: 'layout', previous: { ...article, blocks: [paragraph('开了三天')] } },
    article,
    '排版改变了正文内容',
  ],
  [
    'another number in a rewrite',
    { expressionSource: { ...article, blocks: [paragraph('开了'), paragraph('五天')] } },
    article,
    '数字',
  ],
  ['an article in place of a check', { expression }, article, 'submit_expression'],
])('%s', (_, spec, answer, fault) => {
  let said = ''
  try {
    checkContent(JSON.stringify(answer), request(spec))
  } catch (error) {
    // Compares the text made for the refusal, not the raw error, so the cases also cover that
    // conversion.
    said = refusalText(error, '')
  }
  // Accepted answers need their own branch, because toContain with an empty piece would pass for
  // any refusal.
  if (fault) expect(said).toContain(fault)
  else expect(said).toBe('')
})

test('a check is taken only where one was asked for, and only with quotes from the text', () => {
  const issue = { ruleId: 'slogan', blockId: 'block-0', severity: 'mild', reason: '口号', suggestion: '删去' }
  const check = (quote: string) => ({ issues: [{ ...issue, quote }], summary: '好' })
  expect(() => checkExpression(check('开了'), request({ expression }))).not.toThrow()
  expect(() => checkExpression(check('谢了'), request({ expression }))).toThrow('不存在的句子')
  // Without an expression in the request even a well-formed check is refused, and the message
  // points to the other tool.
  expect(() => checkExpression(check('开了'), request({}))).toThrow('submit_content')
})
