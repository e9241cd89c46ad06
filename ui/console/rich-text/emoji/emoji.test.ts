/*
 * Checks the emoji data that ships with the list, and the search over it. The fixed counts make a
 * lost, added or doubled row show up, so they must change together with the rows.
 */
import { expect, test } from 'vitest'
import { ALL, EMOJI_TABLE, emojisFor } from './emoji-list.tsx'

const { categories, all_preview } = EMOJI_TABLE
const all = categories.flatMap(({ items }) => items)
const labelOf = (emoji: string) => all.find(each => each.emoji === emoji)?.label

test('every category is whole, and nothing stands in it twice', () => {
  expect(categories.map(({ category, items }) => `${category} ${items.length}`)).toEqual([
    ...[
      '符号 274',
      '人类 346',
      '动物和自然 177',
      '食物和饮品 105',
      '活动 95',
      '旅游和地点 119',
      '物件 202',
      '旗帜 252',
    ],
  ])
  // 1570 is the sum of the eight counts above; equal set sizes mean that no emoji and no label
  // occurs twice.
  for (const part of ['emoji', 'label'] as const) expect(new Set(all.map(each => each[part])).size).toBe(1570)
  // With the u flag the dot takes one whole code point, so this counts single characters followed
  // by a variation selector.
  expect(all.filter(({ emoji }) => /^.\ufe0f$/u.test(emoji))).toHaveLength(148)
  expect(all.filter(({ emoji }) => emoji.includes('\u200d'))).toHaveLength(125)
  // Labels have no underscores, hyphens or stray spaces; "-1" is the one exception.
  expect(all.filter(({ label }) => /[_-]|^ | {2}| $/.test(label) && label !== '-1')).toEqual([])
  expect(['🇨🇳', '🆗', '⛩', '🎃', '\u{1f3f4}\u200d\u2620\ufe0f'].map(labelOf)).toEqual([
    ...['cn', '确定', 'shinto shrine', 'jack o lantern', 'pirate flag'],
  ])
})

test('a search looks through everything, and only at the labels', () => {
  const hearts = emojisFor(ALL, 'HEART').map(({ label }) => label)
  expect(hearts).toHaveLength(24)
  expect(hearts).toEqual(expect.arrayContaining(['heart', 'heart eyes']))
  expect(emojisFor('动物和自然', 'heart')).toEqual([])
  // The name of a category isn't searched, or all 274 signs would be found here.
  expect(emojisFor(ALL, '符号')).toEqual([{ emoji: '🔣', label: '符号' }])
  // toBe demands the very same array, so nothing may be filtered or copied without a search.
  expect(emojisFor(ALL, '')).toBe(all_preview)
  expect([all_preview.length, all_preview.at(-1)?.emoji]).toEqual([300, '👩‍👧‍👦'])
})
