/*
 * Calculates with sizes and boxes alone and doesn't touch the page. Places around the first
 * cut-out are tried in order of preference, then corners, and the first free one wins.
 */
import type { Box } from '#ui/kit/parts/over/shade.ts'

const MARGIN = 14
const GAP = 18

type Size = { width: number; height: number }

/** Positions the tip next to the first cut-out, inside the area and without covering any cut-out. */
export function tipPlace(area: Size, tip: Size, holes: readonly Box[], besideFirst: boolean): { x: number; y: number } {
  const { width, height } = tip
  const end = { x: area.width - width - MARGIN, y: area.height - height - MARGIN }
  // The margin is applied last, so a tip wider than the area still starts inside it.
  const clamp = (x: number) => Math.max(MARGIN, Math.min(x, end.x))
  const [first] = holes
  const isFree = ({ x, y }: { x: number; y: number }) =>
    x >= MARGIN &&
    x <= end.x &&
    y >= MARGIN &&
    y <= end.y &&
    holes.every(hole => x + width <= hole.left || x >= hole.right || y + height <= hole.top || y >= hole.bottom)
  const candidates = first
    ? [
        ...(besideFirst ? [{ x: first.right + GAP, y: first.top }] : []),
        { x: clamp(first.left), y: first.bottom + GAP },
        { x: clamp(first.left), y: first.top - height - GAP },
        { x: first.right + GAP, y: first.top },
        { x: first.left - width - GAP, y: first.top },
        { x: MARGIN, y: MARGIN },
        { x: end.x, y: MARGIN },
        { x: end.x, y: end.y },
      ]
    : []
  // For a height of 160 in 600 this gives 220 - 32 = 188. It is also used when no candidate is
  // free, and may then cover a cut-out.
  const usual = { x: (area.width - width) / 2, y: Math.max(MARGIN, (area.height - height) / 2 - 32) }
  const { x, y } = candidates.find(isFree) ?? usual
  return { x: clamp(x), y: Math.max(MARGIN, Math.min(y, end.y)) }
}
