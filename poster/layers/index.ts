import type { Item, Layer, TextLayer } from '../state/records.ts'
import { currentItem, dimensions } from '../state/state.ts'
import { html, type Markup, pictureAddress } from '../view/index.ts'
import { posterArt } from './art.ts'
import { breakLines, fitLayer, fontOf, shrinkToBox } from './fitting.ts'
import type { Fonts } from './rewording.ts'
import '../fonts/fonts.css'

/** Draws posters. The preview, the editor and the saved file share this code. */

const context = document.createElement('canvas').getContext('2d')
// The same setting as in the SVG, so that widths aren't rounded to whole pixels.
if (context) context.textRendering = 'geometricPrecision'

function measure(text: string, font: string): number {
  if (!context) return 0
  if (context.font !== font) context.font = font
  return context.measureText(text).width
}

/** LRU cache of wrapped texts, so that moving a layer doesn't wrap its text again. */
const known = new Map<string, readonly string[]>()
const kept = 500

/** The wrapped lines of a text layer. */
export function textLines(layer: TextLayer): readonly string[] {
  if (layer.exactLines) return layer.exactLines
  const { text, w, font, fontSize, bold, stroke, strokeWidth, textPadding } = layer
  const name = JSON.stringify([w, font, fontSize, bold, stroke && strokeWidth, textPadding, text])
  const lines = known.get(name) ?? breakLines(layer, measure)
  known.delete(name)
  known.set(name, lines)
  const [oldest] = known.keys()
  if (known.size > kept && oldest !== undefined) known.delete(oldest)
  return lines
}

export const fonts: Fonts = { textLines, widthOf: (layer, line) => measure(line, fontOf(layer)) }

/** Moves and resizes the layer so that it is completely inside the item's poster. */
export function constrainLayer(layer: Layer, item: Item | undefined = currentItem()): void {
  if (item) fitLayer(layer, dimensions(item), textLines)
}

/** Cache of fitted base layers, which are immutable. */
const fitted = new WeakMap<TextLayer, TextLayer>()
function fittedLayer(layer: TextLayer): TextLayer {
  const known = fitted.get(layer) ?? shrinkToBox(layer, textLines)
  fitted.set(layer, known)
  return known
}

const drawn = (item: Item, extra: readonly Layer[], addressOf = pictureAddress): Markup =>
  item.src
    ? posterArt(dimensions(item), item.src, [...item.baseLayers.map(fittedLayer), ...extra], { textLines, addressOf })
    : nothingYet

const nothingYet = html`<div class="face"><span class="star" aria-hidden="true">✦</span><h2>从一句话开始创作</h2>
  <p>提供素材与需求，AI 会先整理创意方案。<br />生成后可在这里查看、调整并下载海报。</p></div>`

/** The poster as it was generated, with the text that belongs to it. */
export const posterSvg = (item: Item): Markup => drawn(item, [])

/** The poster with the layers being edited. */
export const draftSvg = (item: Item): Markup => drawn(item, item.attachmentDraft ?? [])

/** The poster with the user's confirmed layers, or without them. */
export const compositeSvg = (item: Item, original: boolean): Markup => drawn(item, original ? [] : item.attachments)

/** The same with embedded pictures, for a self-contained file. */
export const compositeFile = (item: Item, original: boolean): Markup =>
  drawn(item, original ? [] : item.attachments, source => source)

/** Compares two lists of layers, which are flat records. */
export const isSameList = (some: readonly Layer[], others: readonly Layer[]): boolean =>
  some.length === others.length &&
  some.every((layer, index) => {
    const other = { ...others[index] } as Record<string, unknown>
    const values = Object.entries(layer)
    return values.length === Object.keys(other).length && values.every(([name, value]) => other[name] === value)
  })
