/*
 * Checks the search with three small articles: how words are matched and ranked, and how a snippet
 * is cut.
 */
import { expect, test } from 'vitest'
import type { HelpArticle, HelpSection } from './content.ts'
import { searchHelpArticles } from './search.ts'

const article = (id: string, title: string, summary: string, ...sections: Partial<HelpSection>[]): HelpArticle => ({
  id,
  title,
  summary,
  group: 'start',
  sources: [],
  target: null,
  related: [],
  sections: sections.map(section => ({ title: '步骤', ...section })),
})
/**
 * 300 characters with the word at index 100, so that the snippet has to be cut at both ends.
 */
const long = `${'前'.repeat(100)}签名${'后'.repeat(198)}`
const articles = [
  article('sign', '怎么调用', '讲清 API 的每一步', { paragraphs: [long] }),
  article('api', 'API 密钥', '先拿到密钥', { table: { headers: ['字段', '签名'], rows: [['key', '密钥']] } }),
  article('other', '标签', '没有别的'),
]
const found = (query: string) => searchHelpArticles(articles, query).map(({ article }) => article.id)

// For 'api 签名' both articles contain both words. 'api' has the first in its title and scores 2,
// 'sign' has it in its summary and scores 1, so the order of the input is reversed.
test('every word must be there, and titles come first', () => {
  expect([found('ＡＰＩ'), found('api 签名'), found('api 标签'), found('  ')]).toEqual([
    ['api', 'sign'],
    ['api', 'sign'],
    [],
    [],
  ])
})

// The cut begins at 100 − 36 = 64 and ends at 64 + 150 = 214. '字段' occurs only in a table's
// header, which never serves as a snippet.
test('what is shown begins shortly before the word; a heading alone shows the summary', () => {
  const [shown] = searchHelpArticles(articles, '签名')
  expect(shown?.snippet).toBe(`…${long.slice(64, 214)}…`)
  expect(searchHelpArticles(articles, '字段')[0]?.snippet).toBe('先拿到密钥')
})
