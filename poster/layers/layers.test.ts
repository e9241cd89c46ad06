/*
 * Checks how text is wrapped and how layers are fitted into a poster, with a made-up typeface
 * instead of a canvas, so every break can be worked out by hand. The builders give a complete
 * layer that each case overrides in part. `fitLayer` changes the layer it gets, so those tests
 * inspect their own object afterwards, while `shrinkToBox` returns either the same object or a
 * resized copy.
 */
import { expect, test } from 'vitest'
import { type ImageLayer, plainText, type TextLayer } from '../state/records.ts'
import { textBacking } from './art.ts'
import { breakLines, fitLayer, shrinkToBox } from './fitting.ts'

/** A typeface in which every character is as wide as its size. */
const textLines = (layer: TextLayer) => breakLines(layer, text => [...text].length * layer.fontSize)
const text = (more: Partial<TextLayer>): TextLayer => ({
  id: 1,
  type: 'text',
  text: '',
  x: 0,
  y: 0,
  w: 100,
  h: 0,
  font: 'sans',
  fontSize: 20,
  bold: false,
  color: '#000000',
  ...plainText,
  ...more,
})
const image = (more: Partial<ImageLayer>): ImageLayer => ({
  id: 1,
  type: 'image',
  role: '图片',
  name: '',
  src: '',
  aspect: 1,
  x: 0,
  y: 0,
  w: 200,
  h: 200,
  ...more,
})
const tall = { width: 1080, height: 1440 }

// The default box of 100 at size 20 holds five characters. An outline of 2 leaves 96 and a padding
// of 10 leaves 80, so only four fit.
test.each<[string, Partial<TextLayer>, string[]]>([
  ['between any two characters', { text: '第二 杯 half' }, ['第二 杯 ', 'half']],
  ['at the paragraphs, also at empty ones', { text: '早\n\n晚' }, ['早', '', '晚']],
  ['around a character wider than the box', { text: '大字', fontSize: 200 }, ['大', '字']],
  ['between whole characters only', { text: '👍👍👍👍👍👍' }, ['👍👍👍👍👍', '👍']],
  ['earlier where an outline takes room', { text: '一二三四五', stroke: true, strokeWidth: 2 }, ['一二三四', '五']],
  ['before the edge of the box that is painted behind it', { text: '一二三四五', textPadding: 10 }, ['一二三四', '五']],
  ['as the cloud has broken it', { text: '一二三', w: 24, exactLines: ['一二三'] }, ['一二三']],
])('a text breaks %s', (_case, layer, lines) => {
  expect(textLines(text(layer))).toEqual(lines)
})

test('a text that is taller than the poster first widens, then shrinks', () => {
  // The width grows in steps of 60 from 100. At 580 there are five characters a line, so 12 lines
  // need 1620; at 640 there are six, and 10 lines need 1350.
  const wide = text({ text: '字'.repeat(60), fontSize: 100 })
  fitLayer(wide, tall, textLines)
  expect(wide).toMatchObject({ w: 640, fontSize: 100, h: 1350 })

  const long = text({ text: '字'.repeat(300), fontSize: 200 })
  fitLayer(long, tall, textLines)
  expect(long.w).toBe(1080)
  expect(long.fontSize).toBeLessThan(100)
  expect(long.h).toBeLessThanOrEqual(1440)

  // 150 lines need 2430 even at the smallest size, 12, so the height is cut to the poster's.
  const endless = text({ text: '字\n'.repeat(149), fontSize: 200 })
  fitLayer(endless, tall, textLines)
  expect(endless).toMatchObject({ fontSize: 12, h: 1440, y: 0 })
})

test('a longer title stays in its box, and one that fits keeps its size', () => {
  const title = text({ text: '周末半价', w: 400, h: 130, fontSize: 100, lineHeight: 120 })
  expect(shrinkToBox(title, textLines)).toBe(title)
  // The halving ends between 28 and 29: at 28, three lines end at 2 * 34 + 33.6 = 101.6, within
  // 130; at 29, a fourth line ends at 139.8.
  const longer = shrinkToBox({ ...title, text: '字'.repeat(40) }, textLines)
  expect(longer).toMatchObject({ fontSize: 28, lineHeight: 34 })
  expect(textLines(longer)).toHaveLength(3)
  const typeset = { ...title, h: 10, exactLines: ['周末半价'] }
  expect(shrinkToBox(typeset, textLines)).toBe(typeset)
})

test.each<[string, Partial<ImageLayer>, Partial<ImageLayer>]>([
  ['beyond the edge', { x: 2000, y: -50 }, { x: 880, y: 0, w: 200, h: 200 }],
  ['taller than the poster', { aspect: 0.5, w: 900 }, { w: 720, h: 1440 }],
  ['too narrow to be grasped', { w: 1 }, { w: 24, h: 24 }],
])('a picture %s is brought back whole', (_case, layer, fitted) => {
  const picture = image(layer)
  fitLayer(picture, tall, textLines)
  expect(picture).toMatchObject(fitted)
})

test('a plate is dark under a light text and white under any other', () => {
  expect(['#ffffff', '#ffe0a0', '#191e23', 'red"/>'].map(textBacking)).toEqual(['#191e23', '#191e23', 'white', 'white'])
})
