import { expect, test } from 'vitest'
import { mergeKeywords } from './keywords.ts'
import { defaultStaffData } from './records.ts'
import { staffDataOf } from './stored.ts'

test('a stored record keeps what is sound and what nobody knows; the rest is as for a new one', () => {
  const stored = {
    opening: '您好',
    hours: 'weekly',
    schedule: [{ day: 1 }, 'monday'],
    exclusion_filter: null,
    channel_ids: 'all',
    skills: { lead: { role: 3, knowledge_ids: [], flow: '先问需求', more: 1 }, silence: [] },
    pause_platforms: { douyin: { enabled: true, whitelist: 'none' } },
    later: { any: 'thing' },
  }
  expect(staffDataOf({ data: stored as object })).toEqual({
    ...defaultStaffData(),
    opening: '您好',
    hours: 'weekly',
    schedule: [{ day: 1, periods: [] }],
    skills: { lead: { knowledge_ids: [], flow: '先问需求', more: 1 } },
    pause_platforms: { douyin: { enabled: true } },
    later: { any: 'thing' },
  })
  expect(staffDataOf({ data: null as unknown as object })).toEqual(defaultStaffData())
})

test('keywords: what is added is trimmed and counted once, and too much adds nothing', () => {
  const full = Array.from({ length: 200 }, (_, place) => `词${place}`)
  expect(mergeKeywords([' 留着 ', '价格'], [' 价格 ', '', ' ', '地址', '地址'])).toEqual([' 留着 ', '价格', '地址'])
  expect(mergeKeywords(full, ['词7'])).toEqual(full)
  expect(mergeKeywords([], ['长'.repeat(100)])).toHaveLength(1)
  for (const [existing, added] of [
    [full, '新词'],
    [[], '长'.repeat(101)],
  ] as const)
    expect(() => mergeKeywords(existing, [added])).toThrow('最多200条关键词，每条最多100字')
})
