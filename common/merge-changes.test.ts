/*
 * Runs the three-way merge over a table of cases that share one base. A row holds two edits and
 * the expected result, null for a conflict, and the test body merges them in both directions,
 * since the outcome mustn't depend on whose edit comes first.
 */
import { expect, test } from 'vitest'
import { mergeChanges } from './merge-changes.ts'

/**
 * `always` and `hours` form one group, so a change of `always` on one side and of `hours` on the
 * other is a conflict.
 */
const rule = { parts: ['data'], together: [['always', 'hours']] }
const rules = { opening: '您好', tone: '亲切', hours: ['早', '晚'] }
const base = { name: '小麦', data: rules }
const of = (data: object, name = '小麦') => ({ name, data: { ...rules, ...data } })

test.each<[string, object, object, object | null]>([
  [
    'each keeps what he has changed',
    of({ opening: '早安' }),
    of({ tone: '活泼' }, '小满'),
    of({ opening: '早安', tone: '活泼' }, '小满'),
  ],
  ['what only the other has changed is taken', base, of({ hours: ['早'] }), of({ hours: ['早'] })],
  [
    'both made the same change',
    of({ opening: '早安' }),
    of({ opening: '早安', tone: '' }),
    of({ opening: '早安', tone: '' }),
  ],
  [
    'a new member, and one that is gone',
    of({ remark: '早班' }),
    { name: '小麦', data: { opening: '您好', hours: ['早', '晚'] } },
    { name: '小麦', data: { opening: '您好', hours: ['早', '晚'], remark: '早班' } },
  ],
  ['null and absent are one', of({ remark: null }), of({ remark: '晚班' }), of({ remark: '晚班' })],
  ['two names', of({}, '小满'), of({}, '大麦'), null],
  ['two texts, though others would fit', of({ opening: '早安', tone: '活泼' }), of({ opening: '晚安' }), null],
  ['a list is one thing: its rows are never mixed', of({ hours: ['早', '晚', '夜'] }), of({ hours: ['晚'] }), null],
  ['one made needless what the other changed', of({ always: true }), of({ hours: ['晚'] }), null],
  ['one changed what the other removed', of({ tone: '活泼' }), { name: '小麦', data: { opening: '您好' } }, null],
])('%s', (_, mine, theirs, merged) => {
  // The rows share `base` and the list in `rules`, so a merge that wrote into its input could
  // distort later cases.
  const before = structuredClone([base, mine, theirs])
  expect(mergeChanges<object>(base, mine, theirs, rule)).toEqual(merged)
  expect(mergeChanges<object>(base, theirs, mine, rule)).toEqual(merged)
  expect([base, mine, theirs]).toEqual(before)
})
