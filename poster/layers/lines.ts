import { fontRole, posterFonts } from '../state/fonts.ts'
import type { TextLayer } from '../state/records.ts'

/** The width of a text in a font, which is written as a style sheet writes it. */
export type Measure = (text: string, font: string) => number

/** The family of a layer's face. A character that the face lacks comes from the system's font. */
export const familyOf = ({ font }: Pick<TextLayer, 'font'>) => `${posterFonts[fontRole(font)].family}, sans-serif`

const fontOf = (layer: TextLayer) => `${layer.bold ? 700 : 400} ${layer.fontSize}px ${familyOf(layer)}`

/** Signs that no drawing may hold, even escaped: a saved one that holds any can't be read. */
export const unprintable = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff\p{Cs}]/gu

/** What the outline takes on each side of the text. */
export const strokeOf = ({ stroke, strokeWidth }: TextLayer) => (stroke ? strokeWidth : 0)

/** How many characters fit into a line; at least one. Measuring costs, so it halves its way there. */
function countFitting(characters: readonly string[], isTooWide: (line: string) => boolean): number {
  let [fitting, tooMany] = [1, characters.length]
  while (tooMany - fitting > 1) {
    const middle = Math.floor((fitting + tooMany) / 2)
    if (isTooWide(characters.slice(0, middle).join(''))) tooMany = middle
    else fitting = middle
  }
  return fitting
}

function breakParagraph(text: string, isTooWide: (line: string) => boolean): string[] {
  const lines: string[] = []
  let rest = [...text]
  while (rest.length > 1 && isTooWide(rest.join(''))) {
    const count = countFitting(rest, isTooWide)
    lines.push(rest.slice(0, count).join(''))
    rest = rest.slice(count)
  }
  return [...lines, rest.join('')]
}

/** The lines of a text: broken where the box ends, between any two characters. */
export function breakLines(layer: TextLayer, measure: Measure): readonly string[] {
  if (layer.exactLines) return layer.exactLines
  const font = fontOf(layer)
  const room = layer.w - 2 * (strokeOf(layer) + (layer.textPadding ?? 0))
  const text = layer.text.replace(unprintable, '')
  return text.split('\n').flatMap(paragraph => breakParagraph(paragraph, line => measure(line, font) > room))
}
