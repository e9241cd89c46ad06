/** In pixels; the style sheet lays the cards out with the same. */
export const GRID = { margin: 22, gap: 10, name: 48, border: 1 }

export type GridView = { width: number; height: number; offset: number }

/** Which rows of a long grid of 3:4 cards are built: those in view, and one more at either end. */
export function gridWindow(count: number, { width, height, offset }: GridView) {
  const { gap, name, border } = GRID
  const columns = width >= 620 ? 6 : width >= 420 ? 4 : 3
  const pictureWidth = (width - gap * (columns - 1)) / columns - 2 * border
  const rowHeight = Math.max(0, (pictureWidth * 4) / 3) + 2 * border + name + gap
  const rows = Math.ceil(count / columns)
  const first = Math.max(0, Math.floor(offset / rowHeight) - 1)
  const end = Math.min(rows, Math.ceil((offset + height) / rowHeight) + 1)
  return { columns, rowHeight, rows, first, end }
}
