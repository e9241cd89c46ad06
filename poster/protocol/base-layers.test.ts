/*
 * Checks how a poster's text layers are made and how the user's corrections change them.
 * Characters have a fixed width here, so the expected positions can be worked out by hand. `offer`
 * builds a poster whose receipt holds typeset lines, while `itemOf` without a receipt gives one
 * that is laid out from its panel. Corrections go through `correctWords` one after the other, and
 * the layers it leaves on the item or those built anew are compared.
 */
import { beforeEach, expect, test } from 'vitest'
import type { PosterPanel, ReceiptLayer } from '#common/posters/orders.ts'
import type { Fonts } from '../layers/rewording.ts'
import type { Item, TextLayer, Words } from '../state/records.ts'
import { type Draft, sceneDefaults } from '../state/scenes.ts'
import { state } from '../state/state.ts'
import { baseLayersOf, correctWords, layersOfReceipt, wordsOf } from './base-layers.ts'

/**
 * The price 八折 is also part of the subtitle 全场八折, so the body must not print it on a row of its
 * own.
 */
const activity = { ...sceneDefaults('activity'), name: '小满', price: '八折', conditions: '到店可用', cta: '' }
const style = { font: 'serif', size: 60, weight: 900, color: '#111111', line_height: 1.2 }
const plain: PosterPanel = {
  label: '',
  prompt: '',
  headline: '小满周年庆',
  subtitle: '全场八折',
  font: 'neon',
  color: '#222222',
  headline_box: [0.1, 0.1, 0.5, 0.1],
  subtitle_box: [0.1, 0.5, 0.5, 0.2],
}
/**
 * The body's box is 540 by 288 pixels, so a radius of 999 has to come out as 144, half its height.
 */
const design = { text_mode: 'page', headline: style, body: { ...style, background: '#ffffff', radius: 999 } }
const panel = { ...plain, design }
/** Every character is as wide as its size; a plain panel has one line for every ten characters. */
const widthOf = ({ fontSize }: TextLayer, line: string) => [...line].length * fontSize
const fonts: Fonts = {
  textLines: ({ text, w, fontSize, textPadding = 0 }) => {
    // A count of 0 would give the pattern `.{1,0}`, which is a syntax error. An empty line has no
    // match and still counts as one line.
    const count = Math.max(1, Math.floor((w - 2 * textPadding) / fontSize))
    return text.split('\n').flatMap(line => line.match(new RegExp(`.{1,${count}}`, 'g')) ?? [''])
  },
  widthOf,
}
/**
 * Copies the panel, because `correctWords` writes headline and subtitle into it, and a shared one
 * would carry a correction into the next test.
 */
const itemOf = (fields: Partial<Draft>, more: Partial<Item> = {}) =>
  ({ panel: { ...panel }, fields: { ...activity, ...fields }, ...more }) as Item

beforeEach(() => {
  // `correctWords` renames the offer along with its title on this scene only.
  state.route = 'activity'
})

test('a designed poster tells every fact once', () => {
  const [headline, body] = baseLayersOf(itemOf({}), fonts)
  expect(headline).toMatchObject({ text: '小满周年庆', x: 108, y: 144, w: 540, h: 144, lineHeight: 72, bold: true })
  expect(body).toMatchObject({ text: '全场八折\n到店可用', textPadding: 16, regionRadius: 144 })
})

test('a text that is too long for its box is set smaller, and an unknown typeface is replaced', () => {
  // The box is 540 by 144. At size 36 the 40 characters take 3 lines of 15, and 3 × 36 × 1.35 =
  // 145.8 is too high; at 34 it is 137.7, which fits.
  const [headline] = baseLayersOf(itemOf({}, { panel: { ...plain, headline: '长'.repeat(40) } }), fonts)
  expect(headline).toMatchObject({ font: 'sans', fontSize: 34 })
})

test('numbers that are none do no harm', () => {
  // The left edge is a string and the top is null, so both become 0, while the unusable size falls
  // back to 36.
  const layer = { text: '春茶', box: ['"><script>', null, 400, 100], font_size: 'large', lines: ['春茶'] }
  expect(layersOfReceipt([layer as unknown as ReceiptLayer])).toMatchObject([{ x: 0, y: 0, w: 400, fontSize: 36 }])
})

/** An offer as the cloud sets it: centred, with the price on a plate. */
function offer(price: string, benefits: string): Item {
  const layer = { font: 'sans', color: '#222222', weight: 700, backing: false }
  const line = (text: string, y: number, size: number): ReceiptLayer => {
    // Centres the line in a box of 936: five characters at size 100 take 500, which leaves 218 on
    // the left.
    const offset = (936 - [...text].length * size) / 2
    const box = [72, y, 936, size * 1.25]
    return { ...layer, text, box, font_size: size, line_height: size * 1.25, lines: [text], line_offsets: [offset] }
  }
  const onPlate = (text: string, y: number, size: number): ReceiptLayer => {
    // The plate is 40 wider than its text on either side. "99元 · 原价199元" has 12 characters at size
    // 40, so it is 480 + 80 = 560 wide and starts at 72 + 188 = 260.
    const wide = [...text].length * size + 80
    const box = [72 + (936 - wide) / 2, y, wide, size * 1.25 + 32]
    return { ...line(text, y, size), box, line_offsets: [40], text_padding: 16, region_background: '#8a2c0a' }
  }
  const offer = [price, benefits].filter(Boolean).join(' · ')
  const layers = [line('小满周年请', 80, 100), onPlate(offer, 220, 40), line('活动时间：12月30日', 320, 40)]
  return itemOf(
    { name: '小满周年请', price, benefits },
    { panel: { ...panel, headline: '小满周年请' }, receipt: { status: 'succeeded', text_layers: layers } },
  )
}
/**
 * Drops the ids, since building the layers again hands out new ones.
 */
const shown = (item: Item) => baseLayersOf(item, fonts).map(({ id, ...layer }) => layer)

// `place` is the index of the one layer that may differ. The long title shows the limit: twelve
// characters at size 100 exceed the width of 936, so the size drops to 936 / 12 = 78 and the
// offset to 0.
test.each<[string, [name: keyof Words, text: string][], place: number, changed: Partial<TextLayer>]>([
  ['a letter of the title', [['headline', '小满周年庆']], 0, { text: '小满周年庆', lineOffsets: [218], fontSize: 100 }],
  [
    'a title that was empty in between',
    [
      ['headline', ''],
      ['headline', '新春'],
    ],
    0,
    { text: '新春', y: 80, lineOffsets: [368] },
  ],
  ['a long title', [['headline', '小满'.repeat(6)]], 0, { w: 936, fontSize: 78, lineOffsets: [0] }],
  ['the price', [['price', '89元']], 1, { text: '89元 · 原价199元', x: 260, w: 560, lineOffsets: [40] }],
  ['the price away', [['price', '']], 1, { text: '原价199元', x: 380, w: 320, lineOffsets: [40] }],
  [
    'price and text',
    [
      ['price', ''],
      ['benefits', '99元起'],
      ['price', '买一送一'],
    ],
    1,
    { text: '买一送一 · 99元起', exactLines: ['买一送一 · 99元起'] },
  ],
])('an offer keeps its design when the user corrects %s', (_, corrections, place, changed) => {
  const item = offer('99元', '原价199元')
  const before = shown(item)
  for (const [name, text] of corrections) correctWords(item, name, text, fonts)
  // Comparing the full list also proves that the other layers, such as the date line, have stayed
  // as they were.
  expect(shown(item)).toEqual(before.with(place, expect.objectContaining(changed)))

  // The words before the first correction are kept in `copyEdited`, so going back to them one by
  // one must end in the original layers, whatever was typed in between.
  const old = { headline: '小满周年请', price: '99元', benefits: '原价199元' }
  for (const [name, text] of Object.entries(old)) correctWords(item, name as keyof Words, text, fonts)
  expect(shown(item)).toEqual(before)
  expect(item.copyEdited, 'nothing of his own is left on it').toBeUndefined()
})

test('the words to correct are those that are printed, and new ones join them', () => {
  const item = offer('99元', '')
  // The panel's subtitle 全场八折 is in none of the typeset lines, so it is not offered as a text to
  // correct.
  expect(wordsOf(item)).toEqual({ headline: '小满周年请', benefits: '', price: '99元' })
  correctWords(item, 'benefits', '买一送一', fonts)
  expect(item.baseLayers[1]).toMatchObject({ text: '99元 · 买一送一' })
  // Without a receipt the page sets the texts. The name equals the headline, so it has to change
  // with it, or the old title would turn up among the rows below.
  const drawn = itemOf({ name: '小满周年请', benefits: '现烤现卖' }, { panel: { ...panel, headline: '小满周年请' } })
  expect(wordsOf(drawn).benefits).toBe('现烤现卖')
  correctWords(drawn, 'headline', '小满周年庆', fonts)
  expect(drawn.baseLayers.map(({ text }) => text)).toEqual(['小满周年庆', '现烤现卖\n八折\n到店可用'])
})

// Covers a price that is part of the benefits text. It gets its own place on the plate as soon as
// the benefits no longer contain it, and is not repeated while they do.
test.each<[benefits: string, price: string, corrections: [name: keyof Words, text: string][], printed: string]>([
  ['一件99元', '99元', [['benefits', '买一送一']], '99元 · 买一送一'],
  [
    '一件99元',
    '99元',
    [
      ['benefits', '一件89元'],
      ['price', '89元'],
    ],
    '一件89元',
  ],
  ['满20元减5元', '5元', [['price', '买一送一']], '买一送一 · 满20元减5元'],
  ['99元', '99元', [['benefits', '两件99元']], '两件99元'],
])('"%s" names the price %s, which is told once after %j', (benefits, price, corrections, printed) => {
  const item = offer('', benefits)
  // Set after `offer` has run, so that the plate is typeset from the benefits alone.
  item.fields.price = price
  for (const [name, text] of corrections) correctWords(item, name, text, fonts)
  expect(item.baseLayers[1]).toMatchObject({ text: printed })
})
