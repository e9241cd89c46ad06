/*
 * Tests the three outcomes of `readWish`: a title or price to print, `texts` or `picture`.
 */
import { expect, test } from 'vitest'
import { readWish } from './wishes.ts'

test.each([
  ['价格改成99元', '99元'],
  ['把价格改成99元吧。', '99元'],
  ['请把价格换成 ¥9.9 ，谢谢！', '¥9.9'],
  ['价格调整为第二杯半价', '第二杯半价'],
  ['把标题改成冬日热饮。', '冬日热饮'],
  ['标题改成：新店开业，全场八折！', '新店开业，全场八折！'],
  ['标题改成红色星期五', '红色星期五'],
  ['标题换成“来一杯吧”', '来一杯吧'],
])('"%s" prints "%s"', (request, text) => {
  // A request that is read as a title or price is never compared with the printed words, so they
  // can be empty.
  expect(readWish(request, '')).toEqual({ name: request.includes('标题') ? 'headline' : 'price', text })
})

test.each([
  '价格改成99元，背景换成粉色',
  '价格改成99元吧，太贵了',
  '价格改成比原来低10元',
  '标题改成冬日热饮，别的不动',
  '标题改成冬日热饮并放大',
  '标题改成冬日热饮\n亮一点',
  '标题换成“冬日热饮”就行',
  '标题换成红色',
  '标题换成更醒目的',
  '标题大一点',
  '副标题改成现烤现卖',
  '加上电话13912345678',
  '把9.9改成8.8',
  '把小满改成大满',
  '去掉现烤现卖。',
  '背景不要有文字',
])('"%s" prints nothing, and isn\'t ordered at the first press', request => {
  // `把小满改成大满` has none of the words about texts; it gets here because `小满` is printed.
  expect(readWish(request, '小满周年庆\n现烤现卖\n¥9.9')).toBe('texts')
})

test.each(['商品放大一点，背景换成庭院', '换成微笑的女生', '去掉左边的杯子'])('"%s" is ordered at once', request => {
  expect(readWish(request, '小满周年庆\n现烤现卖')).toBe('picture')
})
