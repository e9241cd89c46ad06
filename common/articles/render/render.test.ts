/*
 * Checks the HTML of rendered articles and the CSS for the editor against a few themes, chosen by
 * number. Small helpers build blocks, render them and reduce the HTML to its text, so that
 * numbering can be compared as one string. The other tests look for single declarations or tags
 * with patterns, which leaves the rest of a theme's styles free to change.
 */
import { expect, test } from 'vitest'
import type { ArticleBlock, ArticleTag } from '../blocks.ts'
import { editorTitleTypography, editorTypography, renderPreview, renderWechat } from './index.ts'

/**
 * Strings among the children become text blocks, so that a test can write a paragraph as a tag and
 * its words.
 */
const of = (tag: ArticleTag, ...children: (ArticleBlock | string)[]): ArticleBlock => ({
  tag,
  children: children.map(child => (typeof child === 'string' ? { text: child } : child)),
})
/**
 * The title holds markup characters and the title template's own placeholder, so each render that
 * includes it also exercises escaping and filling.
 */
const render = (theme: number, blocks: ArticleBlock[], options = {}) =>
  renderWechat({ title: 'A & B <{{TITLE}}>', theme, blocks }, options)
/**
 * Each tag becomes a bar and adjacent bars merge, so nesting depth doesn't matter: two spans in a
 * section give "|01|甲|".
 */
const textOf = (html: string) => html.replace(/<[^>]*>/g, '|').replace(/\|+/g, '|')

/**
 * The first and last are h2, the two between h3, which shows that both levels share one count. The
 * last one's words look like a placeholder and have to survive the filling.
 */
const headings = ['甲', '乙', '丙', '{{INDEX}}'].map((words, at) => of(at % 3 ? 'h3' : 'h2', words))
test.each([
  [0, '|01|甲|02|乙|03|丙|04|{{INDEX}}|'],
  [6, '|I|甲|II|乙|III|丙|IV|{{INDEX}}|'],
  [11, '|其一|甲|其二|乙|其三|丙|其四|{{INDEX}}|'],
  [18, '|壹|甲|贰|乙|叁|丙|肆|{{INDEX}}|'],
  [20, '|甲|乙|丙|{{INDEX}}|'],
])('theme %i numbers its headings in one sequence', (theme, text) => {
  expect(textOf(render(theme, headings, { includeTitle: false }))).toBe(text)
})

test('an indented item takes no number from the others', () => {
  const item = (words: string) => of('li', words)
  // The outer list's own items are 乙 and 丁 and get 01 and 02; each inner list starts again at 01.
  const list = of('ol', of('ol', item('甲')), item('乙'), of('ol', item('丙')), item('丁'))
  expect(textOf(render(6, [list], { includeTitle: false }))).toBe('|01|甲|01|乙|01|丙|02|丁|')
})

test('titles and texts stay text, whatever they hold', () => {
  expect(render(6, [of('p', 'a\n<b>')])).toContain('A &amp; B &lt;{{TITLE}}&gt;')
  expect(render(6, [of('p', 'a\n<b>')])).toContain('a<br>&lt;b&gt;')
})

test('pictures are written as the sync looks for them, and only drawings fall away for the platform', () => {
  // The query's ampersand and the quotation mark check both escapes in a source: &amp; and %22.
  const src = 'https://a.cn/b.png?c=1&d="'
  const blocks = [of('h2', '甲'), { tag: 'img', src, alt: '' } as const]
  const whole = render(17, blocks)
  const compatible = render(17, blocks, { wechatCompatible: true })
  expect(whole).toContain('<svg')
  expect(compatible).not.toContain('svg')
  expect(textOf(compatible)).toBe(textOf(whole))
  expect(compatible).toContain(`src="https://a.cn/b.png?c=1&amp;d=%22"`)
})

test('what lies in a box takes the look of the box; own styles come last', () => {
  // The first of the two paragraphs isn't the last in its box, so it keeps a bottom margin of 8px.
  const lead: ArticleBlock = { tag: 'section', variant: 'lead', children: [of('p', of('strong', '甲')), of('p')] }
  const html = render(6, [lead, { tag: 'p', style: { color: '#123456' } }, of('ol', of('li', '一'))])
  expect(html).toMatch(/<p style="[^"]*;margin:0 0 8px;color:inherit;font-size:inherit;line-height:inherit;">/)
  expect(html).toMatch(/<strong style="[^"]*;color:inherit;">/)
  expect(html).toMatch(/<p style="[^"]*;color:#123456"><\/p>/)
  expect(html).toMatch(/<span aria-hidden="true" style="[^"]*">01<\/span><section style="min-width:0;flex:1">一/)
})

test('a heading that is set apart keeps its place and its words their style', () => {
  const heading: ArticleBlock = { tag: 'h2', style: { 'text-align': 'center' }, children: [{ text: '甲' }] }
  expect(render(8, [heading])).toMatch(
    /<section style="padding-left:0;text-align:center">.*<span style="text-align:center">甲<\/span>/,
  )
})

test('rules and closing blocks end as their theme says', () => {
  const outro: ArticleBlock = { tag: 'section', variant: 'outro' }
  // This border occurs in the small tail under a closing block, which theme 6 has and theme 0
  // lacks.
  const tail = 'border-right:24px solid transparent'
  expect(render(8, [of('hr')])).toContain('◆ ◆ ◆')
  expect(render(0, [of('hr')])).toMatch(/<hr style="[^"]*border-top:1px solid #dc2626/)
  expect([render(6, [outro]).includes(tail), render(0, [outro]).includes(tail)]).toEqual([true, false])
})

test.each([
  [0, '18px', '900', '1.35'],
  [5, '18px', 'bold', '1.5'],
  [13, '26px', '900', '1.45'],
  [17, '22px', '900', '1.35'],
  [19, '19px', '900', '1.55'],
  [99, '22px', '900', '1.5'],
])('the title of theme %i is typed in its own type', (theme, fontSize, fontWeight, lineHeight) => {
  expect(editorTitleTypography(theme, null)).toEqual({ fontSize, fontWeight, lineHeight })
})

test('the editor draws what the article will show', () => {
  expect(editorTypography(6)).toContain('counter(wg-heading,upper-roman)')
  expect(editorTypography(18)).toContain('trad-chinese-formal')
  expect(editorTypography(20)).not.toContain('wg-item')
  expect(editorTypography(8)).toContain('content:"◆ ◆ ◆"')
})

test('a link in a preview asks for another window', () => {
  expect(renderPreview({ title: '', theme: 6, blocks: [] })).toMatch(/^<!doctype html>.*<base target="_blank">/)
})
