/*
 * Checks how keywords are merged, and both limits from either side.
 */
import { expect, test } from 'vitest'
import { mergeKeywords } from './keywords.ts'

test('keywords: what is added is trimmed and counted once, and too much adds nothing', () => {
  const full = Array.from({ length: 200 }, (_, place) => `词${place}`)
  // Only added entries are trimmed, so ' 留着 ' keeps its spaces.
  expect(mergeKeywords([' 留着 ', '价格'], [' 价格 ', '', ' ', '地址', '地址'])).toEqual([' 留着 ', '价格', '地址'])
  // A duplicate leaves the count at 200, so nothing is thrown.
  expect(mergeKeywords(full, ['词7'])).toEqual(full)
  expect(mergeKeywords([], ['长'.repeat(100)])).toHaveLength(1)
  for (const [existing, added] of [
    [full, '新词'],
    [[], '长'.repeat(101)],
  ] as const)
    expect(() => mergeKeywords(existing, [added])).toThrow('最多200条关键词，每条最多100字')
})
