import { expect, test } from 'vitest'
import type { PosterPanel, ReceiptLayer } from '#common/posters/orders.ts'
import { sceneDefaults } from '../state/scenes.ts'
import { layersOfPanel, layersOfReceipt } from './base-layers.ts'

const fields = { ...sceneDefaults('activity'), name: '小满', price: '八折', conditions: '到店可用', cta: '' }
const style = { font: 'serif', size: 60, weight: 900, color: '#111111', line_height: 1.2 }
const panel: PosterPanel = {
  label: '',
  prompt: '',
  headline: '小满周年庆',
  subtitle: '全场八折',
  font: 'neon',
  color: '#222222',
  headline_box: [0.1, 0.1, 0.5, 0.1],
  subtitle_box: [0.1, 0.5, 0.5, 0.2],
}
/** One line for every ten characters. */
const textLines = ({ text }: { text: string }) => text.match(/.{1,10}/g) ?? []

test('a designed poster tells every fact once', () => {
  const design = { text_mode: 'page', headline: style, body: { ...style, background: '#ffffff', radius: 999 } }
  const [headline, body] = layersOfPanel({ ...panel, design }, fields, textLines)
  expect(headline).toMatchObject({ text: '小满周年庆', x: 108, y: 144, w: 540, h: 144, lineHeight: 72, bold: true })
  expect(body).toMatchObject({ text: '全场八折\n到店可用', textPadding: 16, regionRadius: 144 })
})

test('a text that is too long for its box is set smaller, and an unknown typeface is replaced', () => {
  const [headline] = layersOfPanel({ ...panel, headline: '长'.repeat(40) }, fields, textLines)
  expect(headline).toMatchObject({ font: 'sans', fontSize: 26 })
})

test('numbers that are none do no harm', () => {
  const layer = { text: '春茶', box: ['"><script>', null, 400, 100], font_size: 'large', lines: ['春茶'] }
  expect(layersOfReceipt([layer as unknown as ReceiptLayer])).toMatchObject([{ x: 0, y: 0, w: 400, fontSize: 36 }])
})
