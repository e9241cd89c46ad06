/*
 * Feeds `staffDataOf` one record that mixes sound, broken and unknown members at several depths,
 * then data that is null.
 */
import { expect, test } from 'vitest'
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
  // Broken values vanish at their own level: 'monday' leaves the schedule and `role: 3` leaves the
  // lead skill, while their sound neighbours stay. A null filter falls back to the default.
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
