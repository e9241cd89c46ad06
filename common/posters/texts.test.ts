/*
 * Pins down when a price gets its own row below the headline, and where lines break.
 */
import { expect, test } from 'vitest'
import { breakText, rowsBelow } from './texts.ts'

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
  // Headline and body swap places here, since a price said in either one must suppress the row.
  expect(rowsBelow(body, '早安', { price })).toEqual(isPrinted ? ['早安', price] : ['早安'])
})

/** The lines where every character is one wide; they are joined by "/". */
const lines = (text: string, room: number) => breakText(text, line => [...line].length <= room).join('/')

// In "仅需99元" with room for 4, "仅需99" would fit, but a number keeps its unit, so the break moves
// back to before "99".
test.each([
  ['电话13912345678', 12, '电话/13912345678'],
  ['电话 139 1234 5678', 14, '电话 /139 1234 5678'],
  ['新款HUAWEI手机', 7, '新款/HUAWEI手/机'],
  ['现烤现卖，早上七点出炉', 4, '现烤现/卖，早上/七点出炉'],
  ['今日特价（限前十名）', 5, '今日特价/（限前十/名）'],
  ['原价1,299.9元，现价99元', 9, '原价/1,299.9元，/现价99元'],
  ['仅需99元', 4, '仅需/99元'],
  ['13912345678，早', 11, '13912345678，/早'],
  ['小满abcdefghij，早', 5, '小满/abcde/fghi/j，早'],
  ['！！！！！！', 4, '！！！！/！！'],
])('"%s" breaks in a room of %i as %s', (text, room, broken) => {
  expect(lines(text, room)).toBe(broken)
})
