import type { PosterBox, PosterPanel, PosterTextStyle, ReceiptLayer } from '#common/posters/orders.ts'
import { placesOf, rowsBelow } from '#common/posters/texts.ts'
import type { TextLines } from '../layers/fitting.ts'
import { type Fonts, rewordLayers } from '../layers/rewording.ts'
import { fontRole } from '../state/fonts.ts'
import { type Item, plainText, type TextLayer, type Words } from '../state/records.ts'
import type { Draft } from '../state/scenes.ts'
import { dimensions, state } from '../state/state.ts'

/** The text layers that belong to a poster: typeset by the cloud, or made from the plan's panel. */

/** These records come from models and the cloud: an invalid number is replaced by the fallback. */
const number = (value: unknown, fallback = 0): number => {
  const found = typeof value === 'number' ? value : Number.NaN
  return Number.isFinite(found) ? found : fallback
}

const string = (value: unknown): string => (value === null || value === undefined ? '' : String(value))

/** Limits the radius to half the shorter side, beyond which SVG draws an ellipse. */
const corner = (radius: unknown, [, , w, h]: PosterBox) => Math.max(0, Math.min(number(radius), w / 2, h / 2))

type Look = Omit<TextLayer, 'id' | 'type' | 'text' | 'x' | 'y' | 'w' | 'h' | keyof typeof plainText>

const text = (content: string, [x, y, w, h]: PosterBox, look: Look): TextLayer => ({
  id: state.layerId++,
  type: 'text',
  text: content,
  x,
  y,
  w,
  h,
  ...plainText,
  ...look,
})

const boxOf = (box: readonly unknown[] | undefined): PosterBox => [
  number(box?.[0]),
  number(box?.[1]),
  number(box?.[2]),
  number(box?.[3]),
]

/** Converts a panel's box from fractions of the canvas to pixels. */
function pixelBox(box: readonly unknown[] | undefined, fields: Draft): PosterBox {
  const [x, y, w, h] = boxOf(box)
  const { width, height } = dimensions({ fields })
  return [Math.round(x * width), Math.round(y * height), Math.round(w * width), Math.round(h * height)]
}

export const layersOfReceipt = (layers: readonly ReceiptLayer[]): TextLayer[] =>
  layers.map(layer => {
    const [size, box] = [number(layer.font_size, 36), boxOf(layer.box)]
    return text(string(layer.text), box, {
      font: layer.font,
      fontSize: size,
      color: layer.color,
      weight: number(layer.weight, 400),
      bold: number(layer.weight) >= 700,
      lineHeight: number(layer.line_height, size * 1.35),
      exactLines: layer.lines?.map(String),
      lineOffsets: Array.isArray(layer.line_offsets) ? layer.line_offsets.map(offset => number(offset)) : undefined,
      backing: layer.backing ?? true,
      backingColor: layer.backing_color,
      textPadding: number(layer.text_padding),
      regionBackground: layer.region_background,
      regionRadius: corner(layer.region_radius, box),
    })
  })

const factNames = ['price', 'start', 'end', 'conditions', 'contact', 'cta'] as const

function designedLayer(content: string, box: PosterBox, style: Partial<PosterTextStyle>): TextLayer {
  const size = Math.round(number(style.size, 36))
  return text(content, box, {
    font: string(style.font),
    fontSize: size,
    weight: number(style.weight, 400),
    bold: number(style.weight) >= 700,
    color: string(style.color),
    lineHeight: Math.round(number(style.size, 36) * number(style.line_height, 1.35)),
    backing: false,
    regionBackground: style.background,
    regionRadius: corner(style.radius, box),
    textPadding: style.background ? 16 : 0,
  })
}

/** Ensures that all required texts of a panel are strings, since a model wrote it. */
export const soundPanel = (panel: PosterPanel): PosterPanel => ({
  ...panel,
  label: string(panel.label),
  prompt: string(panel.prompt),
  headline: string(panel.headline),
  subtitle: string(panel.subtitle),
  color: string(panel.color),
})

function shrinkToFit(layer: TextLayer, textLines: TextLines): TextLayer {
  while (layer.fontSize > 16 && textLines(layer).length * layer.fontSize * 1.35 > layer.h) layer.fontSize -= 2
  return layer
}

function plainLayers(panel: PosterPanel, fields: Draft, textLines: TextLines): TextLayer[] {
  const { width, height } = dimensions({ fields })
  const made: TextLayer[] = []
  const add = (content: string, box: PosterBox, look: Pick<TextLayer, 'font' | 'fontSize' | 'bold'>) => {
    if (content) made.push(shrinkToFit(text(content, box, { ...look, color: panel.color, backing: true }), textLines))
  }
  const font = fontRole(panel.font)
  add(panel.headline, pixelBox(panel.headline_box, fields), { font, fontSize: 88, bold: true })
  add(panel.subtitle, pixelBox(panel.subtitle_box, fields), { font, fontSize: 36, bold: true })
  const facts = factNames.map(name => fields[name]).filter(Boolean)
  const line: PosterBox = [65, Math.round(height * 0.83), width - 130, Math.round(height * 0.15)]
  add(facts.join(' · '), line, { font: 'sans', fontSize: 28, bold: false })
  return made
}

/** The texts as the page sets them. */
function layersOfPanel({ panel, fields }: Worded, textLines: TextLines): TextLayer[] {
  const { design } = panel
  if (!design) return plainLayers(panel, fields, textLines)
  if (design.text_mode === 'none' || design.text_mode === 'native') return []
  const { headline, benefits } = wordsOf({ panel, fields })
  const rows = rowsBelow(headline, benefits, fields).join('\n')
  return [
    designedLayer(headline, pixelBox(panel.headline_box, fields), design.headline ?? {}),
    designedLayer(rows, pixelBox(panel.subtitle_box, fields), design.body ?? {}),
  ].filter(layer => layer.text)
}

export type Worded = Pick<Item, 'panel' | 'fields' | 'receipt' | 'copyEdited'>

/** The texts that the cloud has set itself, line by line, or null if that is left to the page. */
export function typesetLayers({ receipt }: Worded): readonly ReceiptLayer[] | null {
  const layers = receipt?.text_layers
  return Array.isArray(layers) && layers.every(layer => Array.isArray(layer?.lines)) ? layers : null
}

/** The printed words that the user can correct. */
export function wordsOf(item: Worded): Words {
  const { panel, fields } = item
  const typeset = typesetLayers(item)
  const isPrinted = !typeset?.length || typeset.some(({ text }) => placesOf(panel.subtitle, string(text)).length > 0)
  const own = panel.design && (fields.fullCopy || fields.benefits)
  return {
    headline: (panel.design && fields.headline) || panel.headline,
    benefits: own || (isPrinted ? panel.subtitle : ''),
    price: fields.price,
  }
}

/** The text layers over a poster's picture, with the user's corrections. */
export function baseLayersOf(item: Worded, fonts: Fonts): TextLayer[] {
  const typeset = typesetLayers(item)
  if (!typeset || (typeset.length === 0 && item.copyEdited)) return layersOfPanel(item, fonts.textLines)
  const layers = layersOfReceipt(typeset)
  return item.copyEdited ? rewordLayers(layers, item.copyEdited, wordsOf(item), fonts) : layers
}

/** Applies an edited text to a poster. Typing the old words again takes the correction back. */
export function correctWords(item: Item, name: keyof Words, text: string, fonts: Fonts): void {
  const { fields, panel } = item
  const { copyEdited: before = wordsOf(item) } = item
  // The former title of an offer would be printed again below the new one, as its subject.
  if (name === 'headline' && state.route === 'activity' && panel.headline === fields.name) fields.name = text
  fields[name] = text
  if (name === 'headline') panel.headline = text
  if (name === 'benefits') panel.subtitle = text
  const now = wordsOf(item)
  const isCorrected = now.headline !== before.headline || now.benefits !== before.benefits || now.price !== before.price
  item.copyEdited = isCorrected ? before : undefined
  item.baseLayers = baseLayersOf(item, fonts)
}
