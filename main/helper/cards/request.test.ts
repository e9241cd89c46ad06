/*
 * Tests which card requests `validateCard` refuses, with which sentence, and how `buildCardHTML`
 * treats text and pictures. The refused objects each change one field of `card`, which holds just
 * the two required fields, so a failing row points to one rule.
 */
import { expect, test } from 'vitest'
import { buildCardHTML } from './page.ts'
import { validateCard } from './request.ts'

const card = { title: '今早摘的桃', outputPath: '/shop/card.png' }

// The title of 33 characters is one over the limit. "toString" is a name that objects inherit, so
// a plain lookup in the table would find it.
test.each([
  [null, '图片参数无效'],
  [[card], '图片参数无效'],
  [{ ...card, size: 1 }, '图片参数含未知字段'],
  [{ ...card, title: '桃'.repeat(33) }, 'title 超出长度或不是文字'],
  [{ ...card, price: 39 }, 'price 超出长度或不是文字'],
  [{ ...card, title: ' ' }, '请提供标题'],
  [{ ...card, layout: 'toString' }, '不支持的画幅或主题'],
  [{ ...card, theme: 'red' }, '不支持的画幅或主题'],
  [{ ...card, outputPath: '/shop/card.jpg' }, '输出必须为 PNG 文件路径'],
  [{ ...card, imagePath: 3 }, '图片路径无效'],
])('%j is refused: %s', (input, sentence) => {
  expect(() => validateCard(input)).toThrow(sentence)
})

test('a letter beyond the basic plane counts once; layout and theme have defaults', () => {
  // Each of these characters takes two UTF-16 units: the title's `length` is 64, yet it counts as
  // 32, exactly the limit.
  expect(validateCard({ ...card, title: '𠮷'.repeat(32), outputPath: '/shop/CARD.PNG' })).toMatchObject({
    layout: 'square',
    theme: 'warm',
  })
})

test('what the request says is text on the card, never markup, and only an embedded picture is taken', () => {
  const { html } = buildCardHTML(validateCard({ ...card, title: `<img src=x onerror="a('b')">&` }), '')
  expect(html).toContain('&lt;img src=x onerror=&quot;a(&#39;b&#39;)&quot;&gt;&amp;')
  expect(html).not.toContain('id="price"')
  expect(() => buildCardHTML(validateCard(card), 'https://example.com/a.png')).toThrow('仅支持内嵌本地图片')
})
