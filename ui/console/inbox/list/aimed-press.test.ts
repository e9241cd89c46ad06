/*
 * Checks createAim alone, with times as plain numbers. The cases share one start: a single row at
 * 0, a pointer that rests from 500, and a new row on top at 1000. Each then acts and asks which
 * row place 0 means.
 */
import { expect, test } from 'vitest'
import { createAim } from './aimed-press.ts'

type Aim = ReturnType<typeof createAim<string>>

// A press at 1499 looks back to 999 and finds 林; at 1500 it looks back to 1000 and finds 陈. From
// 10,10 to 12,13 is about 3.6 pixels, within the tremble of 4.
test.each<[what: string, act: (aim: Aim) => void, pressed: number, meant: string]>([
  ['the row that stood there before the news', () => {}, 1499, '林'],
  ['the row that stands there, once it could be read', () => {}, 1500, '陈'],
  ['the row that the pointer went to after the news', aim => aim.move(40, 80, 1200), 1300, '陈'],
  ['the row before in spite of a trembling hand', aim => aim.move(12, 13, 1200), 1300, '林'],
  [
    'the row that the pointer came back to',
    aim => {
      aim.leave()
      aim.move(10, 10, 1200)
    },
    1300,
    '陈',
  ],
  ['the row that was scrolled to', aim => aim.scroll(1200), 1300, '陈'],
  ['what stood there first when news follow each other', aim => aim.show(['周', '陈', '林'], 1200), 1300, '林'],
])('a press means %s', (_, act, pressed, meant) => {
  const aim = createAim<string>()
  aim.show(['林'], 0)
  aim.move(10, 10, 500)
  aim.show(['陈', '林'], 1000)
  act(aim)
  expect(aim.at(0, pressed)).toBe(meant)
})
