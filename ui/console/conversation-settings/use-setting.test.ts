/*
 * Checks the pure helpers of the settings forms at their limits, without rendering a component.
 */
import { expect, test } from 'vitest'
import { checkExpressions, seconds, withPhrases } from './use-setting.ts'

// Zero and NaN fall back to one, negative numbers are raised to it, and fractions are cut off.
test('thresholds stay within a second and ten minutes', () => {
  expect([0, -3, Number.NaN, 601, 12.7].map(seconds)).toEqual([1, 1, 1, 600, 12])
})

test('phrases are trimmed, kept once, and cut where there are too many', () => {
  expect(withPhrases(['a'], [' b ', 'a', '', 'b'])).toEqual({ list: ['a', 'b'], cut: false })
  // One distinct phrase more than the limit, so exactly one is dropped.
  const many = withPhrases(
    [],
    Array.from({ length: 20_001 }, (_, place) => `${place}`),
  )
  expect([many.list.length, many.cut]).toEqual([20_000, true])
  expect(() => withPhrases([], ['x'.repeat(1001)])).toThrow('固定短语内容过长')
})

test('expressions must compile', () => {
  expect(() => checkExpressions(['wx\\d+'])).not.toThrow()
  expect(() => checkExpressions([' '])).toThrow('正则表达式不能为空')
  expect(() => checkExpressions(['(a'])).toThrow('请输入有效的正则表达式')
})
