import type { TextLayer } from '../state/records.ts'
import { breakLines } from './lines.ts'
import '../fonts/fonts.css'

const context = document.createElement('canvas').getContext('2d')
// As the posters are drawn: no width is rounded to whole pixels.
if (context) context.textRendering = 'geometricPrecision'

function measure(text: string, font: string): number {
  if (!context) return 0
  if (context.font !== font) context.font = font
  return context.measureText(text).width
}

/** The lines of texts that were broken lately, so that moving a layer breaks none of them again. */
const known = new Map<string, readonly string[]>()
const kept = 500

/** The lines of a text layer, as they are drawn. */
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
