import type { Box } from '#ui/kit/parts/over/shade.ts'

const WIDTH = 280
const RIM = 12
/** So much room the card needs below or above what it explains. */
const HEIGHT = 160

/** Where the card stands: below the hole, or above it where the window ends. */
export function cardPlace(hole: Box, area: { width: number; height: number }) {
  const width = Math.min(WIDTH, area.width - 2 * RIM)
  const centred = (hole.left + hole.right - width) / 2
  return {
    width,
    left: Math.max(RIM, Math.min(centred, area.width - width - RIM)),
    top: hole.bottom + HEIGHT <= area.height ? hole.bottom + RIM : Math.max(RIM, hole.top - HEIGHT),
  }
}
