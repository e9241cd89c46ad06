/*
 * Covers the way from a model's raw answer to a draft: parsing and refusing answers, planning and
 * placing pictures, tidying a new draft's headings, comparing texts and reading a review. Small
 * builders make the answers as JSON strings, since the parser takes text. The expectations show
 * which flaws are trimmed away and which fail the whole answer.
 */
import { expect, test } from 'vitest'
import type { ArticleBlock } from '../blocks.ts'
import {
  fallbackMediaPlan,
  normalizeNewDraft,
  parseModelResult,
  placeMedia,
  readQuality,
  requestedImageCount,
  sameText,
  validateMediaPlan,
} from './index.ts'

const p = (text: string): ArticleBlock => ({ tag: 'p', children: [{ text }] })
const h2 = (text: string): ArticleBlock => ({ tag: 'h2', children: [{ text }] })
/**
 * `more` is spread last, so it can replace the title and blocks as well as add fields.
 */
const article = (text: string, more = {}) => JSON.stringify({ title: '早餐', blocks: [p(text)], ...more })
/**
 * With `imageCount` null the plan may choose its number of pictures; a number makes it binding.
 */
const planned = { mediaPlan: true, smartTheme: false, imageCount: null }
/**
 * The prompt has 13 characters, above the minimum of 10, so the same entry also serves as an
 * answer for `image`.
 */
const entry = (afterBlock: number, more = {}) => ({
  afterBlock,
  prompt: '一笼刚出锅、冒着热气的包子',
  alt: '包子',
  ...more,
})
const topics = (count: number, more = {}) => JSON.stringify({ topics: Array(count).fill({ title: '包子', ...more }) })
/**
 * Spreading a string gives one title per character, so `...'一二三'` makes three.
 */
const titles = (...texts: string[]) => JSON.stringify({ titles: texts.map(title => ({ type: '实用型', title })) })

// Text before the fence stays in place and breaks the JSON. The blank ninth title fails the answer
// although just eight are kept, because checking comes before cutting. 一二 三四 counts as 4
// characters against a limit of 3.
test.each<[string, Parameters<typeof parseModelResult>, string]>([
  ['words before the fence', [`好的：\n\`\`\`json\n${article('好')}\n\`\`\``, 'write'], '格式不完整'],
  ['twelve topics', [topics(12), 'topic'], '选题结果格式不完整'],
  ['a topic without title', [topics(1, { title: ' ' }), 'topic'], '选题标题为空'],
  ['a ninth title that is blank', [titles(...'一二三四五六七八 '), 'title'], '标题不符合'],
  ['a long title', [titles('一二 三四'), 'title', { maxVisibleChars: 3 }], '标题不符合'],
  ['a short description', ['{"prompt":"包子"}', 'cover'], '图片描述不完整'],
  ['an answer that is a list', ['[]', 'write'], '文章生成结果不完整'],
  ['foreign tags', [JSON.stringify({ title: '', blocks: [{ tag: 'script' }] }), 'write'], '不支持的格式'],
  ['an invented picture', [article('', { blocks: [{ tag: 'img', src: 'file:///a.png' }] }), 'write'], '图片格式无效'],
  ['an empty body', [article(' '), 'write'], '未生成正文'],
  ['a body that is too long', [article('一'.repeat(501)), 'write', { maxVisibleChars: 500 }], '超过设置的字数'],
  ['no design', [article('好'), 'write', {}, { smartTheme: true }], '智能排版配色不完整'],
  ['an empty plan', [article('好', { mediaPlan: [] }), 'write', {}, planned], '请安排1至6张'],
  [
    'a picture too few',
    [article('好', { mediaPlan: [entry(0)] }), 'write', {}, { ...planned, imageCount: 3 }],
    '本次需安排3张配图',
  ],
])('refuses %s', (_name, given, sentence) => {
  // `toThrow` with a string looks for it within the message, so the rows give just a part of each
  // sentence.
  expect(() => parseModelResult(...given)).toThrow(sentence)
})

test('keeps what fits of an answer, within its limits', () => {
  const sources = [{ title: '指南', url: 'https://a.cn' }, { title: '本地', url: 'http://a.cn' }, null]
  // Exactly 500 characters still fit, and an empty title is allowed for an article. A missing plan
  // becomes an empty one here, whereas an explicit `[]` is refused above.
  const given = `\`\`\`json\n${article('一'.repeat(500), { title: '', sources })}\n\`\`\``
  expect(parseModelResult(given, 'write', { maxVisibleChars: 500 }, planned)).toMatchObject({
    title: '',
    mediaPlan: [],
    sources: [{ title: '指南', url: 'https://a.cn/' }],
  })
  // 14 is clamped to 10, the text '9' is no number and becomes null, and the 1 is removed before
  // the titles are cut to three.
  const row = { relevance: 14, score: '9', titles: ['a', 1, 'b', 'c', 'd'] }
  expect(parseModelResult(topics(1, row), 'topic')).toEqual({
    topics: [{ title: '包子', angle: '', emotion: '', genre: '', relevance: 10, score: null, titles: ['a', 'b', 'c'] }],
  })
  expect(parseModelResult(titles(...'一二三四五六七八九'), 'title')).toHaveProperty('titles.length', 8)
  expect(parseModelResult(JSON.stringify(entry(0)), 'image')).toHaveProperty('alt', '包子')
})

test('a media plan names different paragraphs and comes back in their order', () => {
  const blocks = [p('一'), h2('二'), p('三')]
  expect(validateMediaPlan([entry(2), entry(0, { ratio: '1:1' })], blocks)).toMatchObject([
    { afterBlock: 0, ratio: '1:1' },
    { afterBlock: 2, ratio: '16:9' },
  ])
  // In turn: a heading as the place, one paragraph twice, an index past the end, an unknown ratio,
  // and no object at all.
  for (const plan of [[entry(1)], [entry(0), entry(0)], [entry(3)], [entry(0, { ratio: '2:1' })], [null]])
    expect(() => validateMediaPlan(plan, blocks)).toThrow('配图方案需包含有效且不同')
  const image = { src: 'https://a.cn/1.png', alt: '包子' }
  // The second item has no picture and leaves no gap. `afterBlock` refers to the blocks before any
  // insertion.
  const items = [{ spec: entry(0), image }, { spec: entry(2) }]
  expect(placeMedia(blocks, items)).toEqual([blocks[0], { tag: 'img', ...image }, blocks[1], blocks[2]])
})

test('pictures that nobody planned are spread over the text, as many as it bears or the user wants', () => {
  const of = (count: number, length: number) => Array.from({ length: count }, () => p('一'.repeat(length / count)))
  const places = (blocks: ArticleBlock[], wish = '') =>
    fallbackMediaPlan({ title: '早餐', blocks }, wish).map(({ afterBlock }) => afterBlock)
  // Ten paragraphs of 140 characters bear three pictures; with 1,390 characters in total there are
  // two, with 650 one.
  expect(places(of(10, 1400))).toEqual([2, 5, 9])
  expect([650, 1390].map(length => places(of(10, length)).length)).toEqual([1, 2])
  // Six are wished for, but the heading and the blank paragraph offer no place, so one remains.
  expect(places([h2('一'), p('二'), p(' ')], '配6张图')).toEqual([1])
  // 16 must not be read as its last digit 6, and a bare 三张 is no request for pictures.
  const wishes = ['配上 3 张图', '生成五张', '配两张', '配16张', '三张']
  expect(wishes.map(requestedImageCount)).toEqual([3, 5, null, null, null])
})

test('a new draft loses the heading numbers that its theme draws, and nothing else', () => {
  const task = (theme: number, workflow = 'write') => ({
    input: { workflow, constraints: {} },
    context: { article: { theme } },
  })
  const blocks = ['一、备料', '三、上锅', '3. 出锅', '4.5 元一份'].map(h2)
  // Splitting `{"tag":"h2","children":[{"text":"备料"}]}` at the quotes puts the heading at index 9.
  // Another attribute or key order would shift it.
  const headings = (theme: number, workflow?: string) =>
    normalizeNewDraft({ blocks }, task(theme, workflow)).blocks.map(block => JSON.stringify(block).split('"')[9])
  // 一 and 3 match the positions of their headings and go. 三 on the second heading doesn't match,
  // and 4.5 is a price, so both stay.
  expect(headings(6)).toEqual(['备料', '三、上锅', '出锅', '4.5 元一份'])
  for (const kept of [headings(1), headings(6, 'rewrite')]) expect(kept[0]).toBe('一、备料')
})

test('only a change of the look leaves the text the same', () => {
  const img: ArticleBlock = { tag: 'img', src: 'https://a.cn/1.png' }
  const text = [p('一 二'), img, p('三')]
  const section: ArticleBlock = { tag: 'section', variant: 'callout', children: [p('一二'), img] }
  // Spaces, wrappers and the kind of block don't count as text.
  expect(sameText(text, [section, h2('三')])).toBe(true)
  // A moved picture, a split paragraph and a changed character each count as a change.
  for (const other of [
    [p('一二'), p('三'), img],
    [p('一'), p('二'), img, p('三')],
    [p('一二'), img, p('四')],
  ])
    expect(sameText(text, other)).toBe(false)
})

test('a review needs each of its five checks once', () => {
  const row = (id: string, more = {}) => ({ id, status: 'pass', note: '已核对', ...more })
  const rows = ['facts', 'brand', 'request', 'expression'].map(id => row(id))
  const read = (...checks: object[]) => readQuality(JSON.stringify({ quality: { checks } }))
  // The checks keep the order of the answer, so `facts` comes first, and one `revise` is enough to
  // fail the review.
  const revised = read(...rows, row('publication', { status: 'revise' }))
  expect([revised.passed, revised.checks[0]?.id]).toEqual([false, 'facts'])
  // Four rows, a repeated `brand` and a note of 301 characters each leave fewer than five valid
  // checks.
  for (const last of [[], [row('brand')], [row('publication', { note: '一'.repeat(301) })]])
    expect(() => read(...rows, ...last)).toThrow('审稿检查项不完整')
  expect(() => readQuality('写好了')).toThrow('生成内容格式不完整，请保留当前稿件后重试')
})
