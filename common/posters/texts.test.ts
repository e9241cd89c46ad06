import { expect, test } from 'vitest'
import { rowsBelow } from './texts.ts'

test.each([
  ['99元', '原价199元，现烤现卖', true],
  ['9.9元', '原价19.9元', true],
  ['299元', '原价1,299元', true],
  ['¥99', '¥99.9 起', true],
  ['1391234567', '电话13912345678', true],
  ['99元', '原价199元，现价99元', false],
  ['99元', '买2件99元', false],
  ['小满', '小满3周年', false],
])('%s is printed below "%s": %s', (price, body, isPrinted) => {
  expect(rowsBelow('早安', body, { price })).toEqual(isPrinted ? [body, price] : [body])
  expect(rowsBelow(body, '早安', { price })).toEqual(isPrinted ? ['早安', price] : ['早安'])
})
