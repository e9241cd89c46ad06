import { breakText } from '#common/posters/texts.ts'
import { fontRole, posterFonts } from '../state/fonts.ts'
import type { ImageLayer, Layer, TextLayer } from '../state/records.ts'

/** Measures the width of a text in a font, given in CSS syntax. */
type Measure = (text: string, font: string) => number

/** The CSS font family of a layer, with the system's font as fallback. */
export const familyOf = ({ font }: Pick<TextLayer, 'font'>) => `${posterFonts[fontRole(font)].family}, sans-serif`

export const fontOf = (layer: TextLayer) => `${layer.bold ? 700 : 400} ${layer.fontSize}px ${familyOf(layer)}`

/** Characters that are invalid in XML even if escaped: a saved SVG with one can't be parsed. */
export const unprintable = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff\p{Cs}]/gu

/** The width of the outline on each side of the text. */
export const strokeOf = ({ stroke, strokeWidth }: TextLayer) => (stroke ? strokeWidth : 0)

/** Wraps a text at the width of its box. */
export function breakLines(layer: TextLayer, measure: Measure): readonly string[] {
  if (layer.exactLines) return layer.exactLines
  const font = fontOf(layer)
  const room = layer.w - 2 * (strokeOf(layer) + (layer.textPadding ?? 0))
  return breakText(layer.text.replace(unprintable, ''), line => measure(line, font) <= room)
}

type Size = { width: number; height: number }
/** Wraps a text layer; needs the loaded fonts. */
export type TextLines = (layer: TextLayer) => readonly string[]

export const lineHeightOf = ({ lineHeight, fontSize }: TextLayer) => lineHeight ?? fontSize * 1.35

const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(most, value))

function fitText(layer: TextLayer, { width, height }: Size, textLines: TextLines): void {
  // Rounded before wrapping, as the rounded width could wrap differently.
  layer.w = Math.round(layer.w)
  const needed = () =>
    Math.max(layer.fontSize * 1.35, textLines(layer).length * layer.fontSize * 1.35 + 2 * strokeOf(layer))
  while (needed() > height && layer.w < width) layer.w = Math.min(width, layer.w + 60)
  while (needed() > height && layer.fontSize > 12) layer.fontSize -= 1
  layer.h = needed()
}

function fitImage(layer: ImageLayer, { height }: Size): void {
  layer.w = Math.min(layer.w, height * layer.aspect)
  layer.h = layer.w / layer.aspect
}

/** Moves and resizes the layer so that it is completely inside a poster of this size. */
export function fitLayer(layer: Layer, size: Size, textLines: TextLines): void {
  layer.w = clamp(layer.w, 24, size.width)
  if (layer.type === 'text') fitText(layer, size, textLines)
  else fitImage(layer, size)
  layer.h = Math.min(layer.h, size.height)
  layer.x = Math.round(clamp(layer.x, 0, size.width - layer.w))
  layer.y = Math.round(clamp(layer.y, 0, size.height - layer.h))
  layer.w = Math.round(layer.w)
  layer.h = Math.round(layer.h)
}

/** The bottom of the last line, measured from the top of the box. */
const textEnd = (layer: TextLayer, lines: number) =>
  (layer.textPadding ?? 0) + (lines - 1) * lineHeightOf(layer) + layer.fontSize * 1.2

/**
 * Shrinks a text of the poster until it fits into its box, so that an edited, longer title doesn't overlap the text
 * below it.
 */
export function shrinkToBox(layer: TextLayer, textLines: TextLines): TextLayer {
  const sized = (fontSize: number): TextLayer => ({
    ...layer,
    fontSize,
    lineHeight: Math.round((lineHeightOf(layer) * fontSize) / layer.fontSize),
  })
  const fits = (tried: TextLayer) => textEnd(tried, textLines(tried).length) <= layer.h
  if (layer.exactLines || !(layer.w > 0 && layer.h > 0) || fits(layer)) return layer
  let [fitting, tooLarge] = [Math.min(16, layer.fontSize), layer.fontSize]
  while (tooLarge - fitting > 1) {
    const middle = Math.floor((fitting + tooLarge) / 2)
    if (fits(sized(middle))) fitting = middle
    else tooLarge = middle
  }
  return sized(fitting)
}
