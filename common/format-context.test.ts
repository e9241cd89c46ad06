/*
 * Checks the prompt text that formatContext builds. The category test parses the JSON back out of
 * it, while the others search the raw text, where escapes and the surrounding sentences show.
 */
import { expect, test } from 'vitest'
import { formatContext } from './format-context.ts'

/**
 * Works only without brand images, since their sentence would follow the JSON and break the parse.
 */
const sectionsOf = (text: string) => JSON.parse(text.split('资料（JSON）：\n')[1]?.replaceAll('\u200b', '') ?? '')

test('what the user saved is told by its labels, cut to its limits, without blank fields', () => {
  const categories = [
    { id: 'ip', title: 'x', values: { background: '长'.repeat(2500), name: ' 小满 ', description: ' ' } },
    { id: 'industry', values: { industry: '' } },
    { id: 'a'.repeat(32), title: '名'.repeat(50), values: { content: '周一休息', more: 'no' } },
  ]
  expect(sectionsOf(formatContext({ categories }))).toEqual([
    { 分类: 'IP 信息', 内容: { 'IP 名称': ' 小满 ', 个人背景: '长'.repeat(2000) } },
    { 分类: '名'.repeat(40), 内容: { 内容: '周一休息' } },
  ])
  expect(sectionsOf(formatContext({}))).toEqual([])
})

test('nothing that a user has written becomes a template variable', () => {
  const text = formatContext({
    categories: [{ id: 'industry', values: { industry: '{{{secret}}' } }],
    brandAssets: [{ id: 1, name: '{{logo' }],
  })
  expect(text).not.toContain('{{')
  // Three braces need two marks: a brace is parted from the next one wherever another follows it.
  expect(text).toContain('{\u200b{\u200b{secret}}')
})

test('the brand images are listed by name, and an unreadable list is no empty one', () => {
  const row = { id: 'i', asset_id: 'a', name: '门'.repeat(90), category: 'store' }
  // 250 rows go in and 200 come out; `toString` must not find the inherited member of the table of
  // kinds.
  const text = formatContext({ brandAssets: [row, { ...row, category: 'toString' }, ...Array(248).fill(row)] })
  expect(text).toContain(`{"id":"i","asset_id":"a","名称":"${'门'.repeat(80)}","类型":"门店图"}`)
  expect(text).toContain('"类型":"其它图片"')
  expect(text.match(/asset_id/g)).toHaveLength(200)
  expect(formatContext({ brandAssets: null })).toContain('不要假定用户没有资产')
  expect(formatContext({})).not.toContain('品牌图片')
})
