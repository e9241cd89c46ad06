/*
 * Compares the whole output of `renderMarkdown` with exact strings, so blank lines, escapes and
 * list indents are all pinned. One article mixes headings, links, nested lists, a quote and an
 * uneven table; a second call covers a title without a body.
 */
import { expect, test } from 'vitest'
import type { ArticleBlock } from '#common/articles/blocks.ts'
import { renderMarkdown } from './markdown.ts'

const p = (...children: ArticleBlock[]): ArticleBlock => ({ tag: 'p', children })

test('an article as Markdown', () => {
  const item = (...children: ArticleBlock[]): ArticleBlock => ({ tag: 'li', children })
  const cell = (text: string): ArticleBlock => ({ tag: 'td', children: [{ text }] })
  const blocks: ArticleBlock[] = [
    { tag: 'h2', children: [{ text: '标*题' }] },
    p({ tag: 'b', children: [{ text: '粗' }] }, { tag: 'a', href: 'https://a.cn/(b)', children: [{ text: '链' }] }),
    {
      tag: 'ul',
      children: [item({ text: '一' }, { tag: 'ol', children: [item({ text: '二' }), item({ text: '三' })] })],
    },
    { tag: 'blockquote', children: [p({ text: '甲' }), p({ text: '乙' })] },
    {
      tag: 'table',
      children: [
        { tag: 'tr', children: [cell('a|b'), cell('c')] },
        { tag: 'tr', children: [cell('d')] },
      ],
    },
  ]
  // The empty title falls back to the untitled heading, and the one-cell row is padded to the
  // table's two columns.
  expect(renderMarkdown({ title: '', blocks })).toBe(
    [
      '# 未命名文章\n\n## 标\\*题\n\n**粗**[链](https://a.cn/(b%29)\n\n',
      '\n- 一\n  1. 二\n  2. 三\n\n',
      '\n> 甲\n> \n> 乙\n\n',
      '\n| a\\|b | c |\n| --- | --- |\n| d |  |\n',
    ].join(''),
  )
  // The line break would end the heading, so it becomes a space.
  expect(renderMarkdown({ title: 'a\nb', blocks: [] })).toBe('# a b\n\n\n')
})
