/** Room for a text, in pixels. */
type Room = { width: number; height: number }

const SMALLEST = 22

type SetLines = { size: number; lineHeight: number; lines: string[] }

const isWide = (letter: string) => /[·\u2e80-\uffef]/.test(letter)
/** How wide signs of the two kinds are in the poster page's typefaces, in parts of their size. */
const widths = new Map<string, readonly [chinese: number, latin: number]>([
  ['rounded', [0.92, 0.67]],
  ['brush', [1, 0.41]],
  ['display', [0.8, 0.47]],
])

export const lengthOf = (line: string, font = 'sans') => {
  const [chinese, latin] = widths.get(font) ?? [1, 0.59]
  const widthOf = (letter: string) => (letter === ' ' ? 0.23 : isWide(letter) ? chinese : latin)
  return Array.from(line).reduce((sum, letter) => sum + widthOf(letter), 0)
}

/** Breaks a text as the poster page does: letter by letter, a new line where the next one has no room. */
function broken(text: string, room: number, font?: string): string[] {
  return text.split('\n').flatMap(paragraph => {
    const lines = ['']
    for (const letter of paragraph) {
      const last = lines.at(-1) ?? ''
      if (last && lengthOf(last + letter, font) > room) lines.push(letter)
      else lines[lines.length - 1] = last + letter
    }
    return lines
  })
}

/** How small letters may get to save a line, in parts of the size that they would have with it. */
const SAVING = 0.8

type Type = {
  /** The largest size. */
  most: number
  spacing: number
  font: string
  /** The same as `SAVING` where no line is broken any more. */
  unbroken?: number
}

/** The largest size, up to `most`, at which a text fits its room; the smallest that can be read where none does. */
export function fitText(
  text: string,
  { width, height }: Room,
  { most, spacing, font, unbroken = SAVING }: Type,
): SetLines {
  const setAt = (size: number): SetLines => ({
    size,
    lineHeight: Math.round(size * spacing),
    lines: broken(text, (width * 0.98) / size, font),
  })
  const tried: SetLines[] = []
  for (let size = Math.floor(most); size >= SMALLEST; size -= 2) tried.push(setAt(size))
  const fitting = tried.filter(({ lines, lineHeight }) => lines.length * lineHeight <= height)
  const [largest = setAt(SMALLEST)] = fitting
  const paragraphs = text.split('\n').length
  const saves = ({ size, lines }: SetLines) =>
    lines.length < largest.lines.length && size > largest.size * (lines.length > paragraphs ? SAVING : unbroken)
  return fitting.find(saves) ?? largest
}
