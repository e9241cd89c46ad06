/*
 * Checks with a single staff member what copyOf drops and what it keeps. The emoji takes two
 * UTF-16 units, so cutting by length would split one.
 */
import { expect, it } from 'vitest'
import { copyOf } from './copy.ts'

it('begins off duty, without channels and business knowledge, under a name that is cut between characters', () => {
  const copy = copyOf({
    name: '🍞'.repeat(60),
    data: {
      opening: '欢迎',
      enabled: true,
      channel_ids: ['c1'],
      knowledge_ids: ['k1'],
      skills: { lead: { role: '店长', knowledge_ids: ['k2'] }, extract: { enabled: false } },
    },
  })
  // 47 emoji and the three characters of the suffix make 50.
  expect(copy).toEqual({
    name: `${'🍞'.repeat(47)}_副本`,
    data: {
      opening: '欢迎',
      enabled: false,
      channel_ids: [],
      knowledge_ids: [],
      skills: { lead: { role: '店长' }, extract: { enabled: false } },
    },
  })
})
