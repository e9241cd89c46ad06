import { type Box, type Lettering, newSheet, type Pen, type Picture, paintCropped, paintText } from './painter.ts'

/** How the words in a film look. Sizes are meant for a film that is 540 pixels on its short side. */
export type CaptionLook = {
  title?: Lettering
  subtitle: Lettering
  /** The colour for the key word of each subtitle. */
  emphasis?: string
  /** A colour that darkens or tints the film's top and bottom, so that thin letters can be read. */
  veil?: string
}

/** Everything that is laid over a film except the subtitles. */
export type Captions = { look: CaptionLook; title?: string; corner?: Picture }

export const BIG_TEXT: CaptionLook = {
  subtitle: { size: 58, weight: 900, fill: '#fff', outlines: [['#1b1410', 0.1]], drop: ['#1b1410', 0.06] },
  emphasis: '#ffd92e',
}

export const PLAIN_SUBTITLES: CaptionLook = {
  subtitle: { size: 34, weight: 700, fill: '#fff', outlines: [['#1b1410', 0.12]] },
}

/** The word to emphasise: the longest, and of several the last. */
function keyWordOf(text: string): string {
  const words = Array.from(new Intl.Segmenter('zh', { granularity: 'word' }).segment(text), ({ segment }) => segment)
  return words.reduce((best, word) => (word.length >= best.length ? word : best), '')
}

function paintVeil(pen: Pen, colour: string) {
  const { width, height } = pen.canvas
  const run = pen.createLinearGradient(0, 0, 0, height)
  for (const [at, opacity] of Object.entries({ 0: 'd0', 0.13: '98', 0.3: '00', 0.58: '00', 0.78: '80', 1: 'b0' }))
    run.addColorStop(Number(at), colour + opacity)
  pen.fillStyle = run
  pen.fillRect(0, 0, width, height)
}

function paintCorner(pen: Pen, picture: Picture, unit: number) {
  const box: Box = [pen.canvas.width - 244 * unit, 20 * unit, 224 * unit, 126 * unit]
  pen.save()
  pen.beginPath()
  pen.roundRect(...box, 12 * unit)
  Object.assign(pen, { strokeStyle: '#fff', lineWidth: 8 * unit, shadowColor: '#0006', shadowBlur: 12 * unit })
  pen.stroke()
  pen.clip()
  paintCropped(pen, picture, box)
  pen.restore()
}

/** Paints a transparent sheet of the film's size with a subtitle and all other captions. */
export async function paintCaptions(
  { width, height }: { width: number; height: number },
  { look, title, corner }: Captions,
  subtitle = '',
): Promise<Pen> {
  const pen = await newSheet(width, height)
  const unit = Math.min(width, height) / 540
  function write(text: string, top: number, high: number, lettering: Lettering) {
    const box: Box = [width * 0.07, top, width * 0.86, high * unit]
    paintText(pen, text, box, { ...lettering, size: lettering.size * unit })
  }
  if (look.veil) paintVeil(pen, look.veil)
  if (corner) paintCorner(pen, corner, unit)
  if (title && look.title) write(title, height * 0.045, 140, { lines: 2, ...look.title })
  const highlight = look.emphasis ? { words: keyWordOf(subtitle), colour: look.emphasis } : undefined
  if (subtitle) write(subtitle, height * 0.8 - 80 * unit, 160, { lines: 3, highlight, ...look.subtitle })
  return pen
}
