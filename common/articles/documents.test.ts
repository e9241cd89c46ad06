/*
 * Pins down what `validateBlocks` accepts, drops and refuses, how blocks become plain text and
 * HTML, and how `validateDesign` repairs colours. The limit tests pair the largest accepted input
 * with one just above it. Two tests feed a result back in, because the code validates data again
 * that was validated before.
 */
import { expect, test } from 'vitest'
import { type ArticleBlock, plainText, visibleChars } from './blocks.ts'
import { contrast, designPalette, validateDesign } from './design.ts'
import { renderBody } from './markup.ts'
import { validateBlocks } from './validate.ts'

const p = (...children: ArticleBlock[]): ArticleBlock => ({ tag: 'p', children })
/**
 * `length` is that of the whole data URL, prefix included: `picture(30)` has 22 characters of
 * prefix and 8 letters.
 */
const picture = (length: number) => {
  const start = 'data:image/png;base64,'
  return { tag: 'img', src: start + 'A'.repeat(length - start.length) }
}
/**
 * Depth counts elements; the text at the bottom adds a node but no level.
 */
const nested = (depth: number): unknown =>
  depth === 0 ? { text: '' } : { tag: 'section', children: [nested(depth - 1)] }
/**
 * As top-level blocks these meet the limit of 2,000. Inside one paragraph they count as nodes
 * only, so 14,999 of them and their parent make exactly 15,000.
 */
const lines = (count: number) => Array.from({ length: count }, () => ({ tag: 'p' }))

test.each([
  ['2,000 blocks', lines(2000), lines(2001), '文章内容格式无效'],
  [
    '15,000 nodes',
    [{ tag: 'p', children: lines(14_999) }],
    [{ tag: 'p', children: lines(15_000) }],
    '文章结构过于复杂',
  ],
  ['20 levels', [nested(20)], [nested(21)], '文章结构过于复杂'],
  ['300,000 letters', [{ text: 'a'.repeat(3e5) }], [{ text: 'a'.repeat(3e5) }, { text: 'a' }], '文章内容过长'],
  ['a picture of 2,800,000 characters', [picture(2.8e6)], [picture(2.8e6 + 1)], '图片格式无效'],
  [
    '8,000,000 characters in all',
    // The JSON around each of the three pictures takes 31 characters, brackets and commas 4.
    [picture(2.8e6), picture(2.8e6), picture(2.4e6 - 97)],
    [picture(2.8e6), picture(2.8e6), picture(2.4e6 - 96)],
    '文章图片过大，请压缩后插入',
  ],
])('an article holds %s and no more', (_, most, tooMuch, sentence) => {
  // The total is taken over the JSON: 8,000,000 − 97 characters of pictures, plus 3 × 31 and 4, is
  // exactly the limit.
  const kept = validateBlocks(most)
  expect(JSON.stringify(kept).length).toBeLessThanOrEqual(8_000_000)
  expect(() => validateBlocks(tooMuch)).toThrow(sentence)
})

test.each([
  [null, '文章内容格式无效'],
  [[null], '文章结构过于复杂'],
  [[{ tag: 'script' }], '文章包含不支持的格式'],
  [[{ tag: 'p', variant: '' }], '文章区块样式无效'],
  [[{ tag: 'p', children: {} }], '文章格式无效'],
  [[{ tag: 'a', href: 'http://a.cn' }], '链接格式无效，请使用 HTTPS 链接'],
  [[{ tag: 'a', href: 'https://me@a.cn' }], '链接格式无效，请使用 HTTPS 链接'],
  [[{ tag: 'a', href: 'javascript:alert(1)' }], '链接格式无效，请使用 HTTPS 链接'],
  [[{ tag: 'img', src: 'data:image/svg+xml;base64,AAAA' }], '图片格式无效'],
  [[{ tag: 'img', src: 'data:image/png;base64,AA"onerror="x' }], '图片格式无效'],
])('%j is refused', (blocks, sentence) => {
  expect(() => validateBlocks(blocks)).toThrow(sentence)
})

test('what an element may not carry is gone, and a second look changes nothing', () => {
  // Of these four, the colour and the padding survive. The 192px here is kept, while the 193px
  // below is dropped.
  const style = { color: 'rgb(1, 2, 3)', 'font-size': '37px', 'padding-left': '192px', position: 'fixed' }
  const kept = validateBlocks([
    { tag: 'p', href: 'https://a.cn', onclick: 'x', style, children: [{ text: 'a', bold: true }] },
    { tag: 'a', href: 'HTTPS://A.cn', style: { color: 'red;x:url(y)', 'padding-left': '193px' } },
    { tag: 'img', src: 'https://a.cn/b.png', alt: 'a'.repeat(250) },
  ])
  // A bad style is dropped without failing the article, a link comes back in normalised form, and
  // a long `alt` is cut to 200.
  expect(kept).toEqual([
    { tag: 'p', style: { color: 'rgb(1, 2, 3)', 'padding-left': '192px' }, children: [{ text: 'a' }] },
    { tag: 'a', href: 'https://a.cn/' },
    { tag: 'img', src: 'https://a.cn/b.png', alt: 'a'.repeat(200) },
  ])
  // `renderBody` validates blocks again, so a second pass must not alter stored articles.
  expect(validateBlocks(kept)).toEqual(kept)
})

test('the plain text of an article, and its letters', () => {
  const cell = (text: string): ArticleBlock => ({ tag: 'td', children: [{ text }] })
  // The break inside a paragraph gives one newline, the end of a paragraph two; those after the
  // last paragraph are trimmed.
  expect(plainText([p({ text: 'a' }), p({ text: 'b' }, { tag: 'br' }, { text: 'c' })])).toBe('a\n\nb\nc')
  expect(plainText([{ tag: 'tr', children: [cell('x'), cell('y')] }])).toBe('x\ty')
  // 2 + 5 + 1: both spaces, the full-width one too, are left out, and the emoji counts once
  // although it takes two UTF-16 units.
  expect(visibleChars([p({ text: '你好 world　😀' })])).toBe(8)
})

test("the editor's markup holds text as text", () => {
  expect(renderBody([{ text: 'a<"\nb' }, picture(30)])).toBe(
    'a&lt;&quot;<br>b<img src="data:image/png;base64,AAAAAAAA">',
  )
})

test('the colours of a design can be read, whatever the model chose', () => {
  // The luminance of `#ededed` is about 0.847, just under 0.85, so the background is replaced by a
  // tint of the accent as given, before it is darkened.
  const given = { accent: '#07C160', secondary: '#ffff00', treatment: 'cards', background: '#ededed' }
  const design = validateDesign(given)
  expect(design).toMatchObject({ accent: '#06803f', background: '#f3fcf7', heading: 'label', titleColor: '#06803f' })
  expect(contrast(design.secondary, '#ffffff')).toBeGreaterThanOrEqual(4.5)
  // `designPalette` validates a stored design again, so its colours must not drift.
  expect(validateDesign(design)).toEqual(design)
  // The border mixes 80% white into the darkened accent: for red, 6 + 249 × 0.8 = 205, which is
  // `cd`.
  expect(designPalette(design)).toMatchObject({ border: '#cde6d9', gap: 18, radius: 0 })
  expect(designPalette(null)).toMatchObject({ accent: '#7c3aed', pale: '#f8f5fe', border: '#e5d8fb' })
})

// Short hex colours are refused. An optional field may be missing, but `null` doesn't count as
// missing.
test.each([
  [{ accent: '#333', secondary: '#111111', treatment: 'cards' }, '智能排版配色不完整，请补全主色、辅助色与版式'],
  [{ accent: '#333333', secondary: '#111111', treatment: 'cards', text: '#333' }, '智能排版配色无效'],
  [{ accent: '#333333', secondary: '#111111', treatment: 'cards', heading: null }, '智能排版参数无效'],
])('the design %j is refused', (design, sentence) => {
  expect(() => validateDesign(design)).toThrow(sentence)
})
