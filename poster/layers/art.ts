import type { ImageLayer, Layer, TextLayer } from '../state/records.ts'
import { html, type Markup } from '../view/html.ts'
import { familyOf, lineHeightOf, strokeOf, unprintable } from './fitting.ts'

/** The browser-dependent functions that drawing needs. */
export type Drawing = {
  textLines(layer: TextLayer): readonly string[]
  /** The URL of a picture: a blob URL on the screen, a data URL in a file. */
  addressOf(source: string): string
}

/** The horizontal start of a line inside the layer's box. */
const textOffset = (layer: TextLayer, line: number): number =>
  layer.lineOffsets?.[line] ?? (layer.textPadding ?? 0) + strokeOf(layer)

/** The background colour that contrasts with a text colour. */
export function textBacking(color: string): string {
  const [red = 0, green = 0, blue = 0] = (/^#(..)(..)(..)$/.exec(color) ?? []).slice(1).map(part => Number(`0x${part}`))
  return 0.299 * red + 0.587 * green + 0.114 * blue > 128 ? '#191e23' : 'white'
}

const region = ({ w, h, regionBackground, regionRadius }: TextLayer) =>
  regionBackground && html`<rect width="${w}" height="${h}" rx="${regionRadius ?? 0}" fill="${regionBackground}"/>`

const plate = (layer: TextLayer, lines: number) =>
  layer.backing &&
  html`<rect x="-12" y="-8" width="${layer.w + 24}" height="${Math.min(layer.h, lines * lineHeightOf(layer)) + 20}"
    rx="12" fill="${layer.backingColor || textBacking(layer.color)}" opacity="0.96"/>`

const shadow = ({ id, shadow, shadowX, shadowY, shadowBlur, shadowColor }: TextLayer) =>
  shadow &&
  html`<filter id="shadow-${id}" x="-60%" y="-100%" width="220%" height="300%" color-interpolation-filters="sRGB"
    ><feDropShadow dx="${shadowX}" dy="${shadowY}" stdDeviation="${shadowBlur / 2}" flood-color="${shadowColor}" flood-opacity="0.7"
    /></filter>`

// Doubled, as the inner half of a stroke is covered by the fill.
const outline = ({ stroke, strokeColor, strokeWidth }: TextLayer) =>
  stroke && html`stroke="${strokeColor}" stroke-width="${strokeWidth * 2}" stroke-linejoin="round" paint-order="stroke"`

function textArt(layer: TextLayer, { textLines }: Drawing): Markup {
  const lines = textLines(layer)
  const baseline = (layer.textPadding ?? 0) + layer.fontSize * 1.06
  return html`${region(layer)}${plate(layer, lines.length)}${shadow(layer)}<g
    font-family="${familyOf(layer)}" font-size="${layer.fontSize}" font-weight="${layer.weight ?? (layer.bold ? 700 : 400)}"
    fill="${layer.color}" ${outline(layer)} ${layer.shadow && html`filter="url(#shadow-${layer.id})"`}
    text-rendering="geometricPrecision">${lines.map(
      (line, index) =>
        line &&
        html`<text x="${textOffset(layer, index)}" y="${baseline + index * lineHeightOf(layer)}" xml:space="preserve">${line.replace(unprintable, '')}</text>`,
    )}</g>`
}

const imageArt = ({ role, src, w, h }: ImageLayer, { addressOf }: Drawing): Markup =>
  html`${role === '二维码' && html`<rect width="${w}" height="${h}" fill="white"/>`}<image
    href="${addressOf(src)}" width="${w}" height="${h}"/>`

/** One layer, with the origin at the top-left corner of its box. */
const layerArt = (layer: Layer, drawing: Drawing): Markup =>
  layer.type === 'text' ? textArt(layer, drawing) : imageArt(layer, drawing)

/** The whole poster as SVG: its picture, then the layers from bottom to top. */
export const posterArt = (
  { width, height }: { width: number; height: number },
  src: string,
  layers: readonly Layer[],
  drawing: Drawing,
): Markup =>
  html`<svg xmlns="http://www.w3.org/2000/svg" class="poster" width="${width}" height="${height}"
    viewBox="0 0 ${width} ${height}" xml:lang="zh-CN" aria-hidden="true"><rect width="${width}" height="${height}" fill="#f5f1e8"
    /><image href="${drawing.addressOf(src)}" width="${width}" height="${height}"/>${layers.map(
      layer => html`<g transform="translate(${layer.x} ${layer.y})">${layerArt(layer, drawing)}</g>`,
    )}</svg>`
