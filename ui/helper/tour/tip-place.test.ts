/*
 * Checks which place `tipPlace` chooses, with a margin of 14 and a gap of 18. A hole from 40 with
 * a height of 100 ends at 140, so the tip below it starts at 158.
 */
import { expect, test } from 'vitest'
import { tipPlace } from './tip-place.ts'

const area = { width: 1000, height: 600 }
const tip = { width: 300, height: 160 }
const hole = (left: number, top: number, width: number, height: number) => ({
  left,
  top,
  right: left + width,
  bottom: top + height,
})

test.each([
  ['no hole: a little above the middle', [], false, { x: 350, y: 188 }],
  ['below the hole', [hole(40, 40, 200, 100)], false, { x: 40, y: 158 }],
  ['beside it on the step with the form', [hole(40, 40, 200, 100)], true, { x: 258, y: 40 }],
  ['above one at the bottom', [hole(40, 500, 200, 90)], false, { x: 40, y: 322 }],
  ['right of a tall one', [hole(20, 20, 200, 570)], false, { x: 238, y: 20 }],
  ['in a corner, away from a second one', [hole(20, 20, 200, 570), hole(230, 0, 400, 590)], false, { x: 686, y: 14 }],
  ['nowhere free: as without a hole', [hole(10, 10, 980, 580)], false, { x: 350, y: 188 }],
])('%s', (_, holes, besideFirst, expected) => expect(tipPlace(area, tip, holes, besideFirst)).toEqual(expected))

// The lowest allowed top would be 600 - 900 - 14 = -314, so the margin of 14 has to win.
test('a tip that is too tall keeps its head on the screen', () => {
  expect(tipPlace(area, { width: 300, height: 900 }, [], false).y).toBe(14)
})
