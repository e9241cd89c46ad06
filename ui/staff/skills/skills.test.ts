/*
 * Checks the formula helpers and the merging of askable fields on plain values, without rendering
 * anything.
 */
import { expect, test } from 'vitest'
import { fitting, putToken, readFormula } from './formula.ts'
import { fieldChoices } from './rules.ts'

// A row holds a text, a cursor counted in tokens, and the tokens that fit there. `1 且 ( 2` has
// four tokens, so 4 is its end, where `)`, 且 and 或 fit.
test.each([
  ['', 0, 'number ('],
  ['1 且 ( 2 或 3 )', 7, '且 或'],
  // A condition already follows the parenthesis.
  ['1 且 ( 2', 3, '('],
  ['1 且 ( 2', 4, ') 且 或'],
  ['1 且 ( 2 )', 5, '且 或'],
  ['1 且 2', 0, '('],
  ['1 且', 2, 'number ('],
])('into "%s" at %i fits: %s', (text, cursor, fits) => {
  // Both sides are sorted, so the order in which `fitting` lists its tokens doesn't matter.
  const found = Object.entries(fitting(readFormula(text), cursor)).filter(([, fit]) => fit)
  expect(found.map(([token]) => token).sort()).toEqual(fits.split(' ').sort())
})

// 条件, the spaces and the comma are dropped, while 10 stays one number. Index 6 lies behind the
// last of six tokens, so `)` is appended.
test('a formula is read token by token, whatever stands between them, and written with single spaces', () => {
  const tokens = readFormula('条件10且(2  或,3')
  expect(tokens).toEqual(['10', '且', '(', '2', '或', '3'])
  expect(putToken(tokens, 6, ')')).toBe('10 且 ( 2 或 3 )')
})

// `budget` stays first but takes the staff member's name and rule; `b2` has no key and gets
// `field_b2`; `pickup` keeps its options; `city`, which the catalogue lacks, comes last; the entry
// with an empty key is left out.
test('what can be asked of customers: the words of a staff member replace those of the shop, in their place', () => {
  const record = (id: string, name: string, data: object) => ({
    id,
    name,
    version: 1,
    updated_at: 0,
    data: { ...data },
  })
  const catalogue = [
    record('a1', '预算', { key: 'budget', description: '愿意花多少钱' }),
    record('b2', '口味', { key: '', description: null }),
    record('c3', '取货', { key: 'pickup', type: '单选', options: ['到店自取', '配送'] }),
    record('d4', '喜好', { key: 'taste', type: '多选', options: ['少糖', '茶味'] }),
  ]
  const own = [
    { key: 'city', name: '城市', mode: 'passive', rule: '' },
    { key: 'budget', name: '婚礼预算', mode: 'passive', rule: '整场' },
    { key: 'pickup', name: '取货方式', mode: 'passive', rule: '' },
    { key: '', name: '', mode: 'passive', rule: '还没选' },
  ] as const
  expect(fieldChoices(catalogue, own)).toEqual([
    { key: 'budget', name: '婚礼预算', rule: '整场' },
    { key: 'field_b2', name: '口味', rule: '' },
    { key: 'pickup', name: '取货方式', rule: '', options: ['到店自取', '配送'] },
    { key: 'taste', name: '喜好', rule: '', options: ['少糖', '茶味'], several: true },
    { key: 'city', name: '城市', rule: '' },
  ])
})
