/** An overlay with clear holes, each in a frame. It uses no framework, since it also runs in pages that aren't ours. */

export type Box = { left: number; top: number; right: number; bottom: number }

/**
 * The box relative to the area, enlarged by `margin` on every side and clipped to the area; null where nothing is left.
 */
export function holeOf(box: Box, area: Box, margin: number): Box | null {
  const hole = {
    left: Math.max(0, box.left - area.left - margin),
    top: Math.max(0, box.top - area.top - margin),
    right: Math.min(area.right - area.left, box.right - area.left + margin),
    bottom: Math.min(area.bottom - area.top, box.bottom - area.top + margin),
  }
  return hole.right > hole.left && hole.bottom > hole.top ? hole : null
}

/** The corner radius of the frame around a hole. */
const CORNER = 8

function clear({ left, top, right, bottom }: Box, radius: number): string {
  const round = Math.min(radius, (right - left) / 2, (bottom - top) / 2)
  const corner = (x: number, y: number) => `a${round} ${round} 0 0 1 ${x} ${y}`
  return [
    `M${left + round} ${top}H${right - round}${corner(round, round)}V${bottom - round}${corner(-round, round)}`,
    `H${left + round}${corner(-round, -round)}V${top + round}${corner(round, -round)}Z`,
  ].join('')
}

export type Shade = {
  /** Holes without a frame have square corners, as for a part of the page that has a shade of its own. */
  draw(area: { width: number; height: number }, holes: readonly Box[], isFramed?: boolean): void
}

/** Catches all clicks on the element, also in the holes unless a tour's own style lets them through. */
export function createShade(element: HTMLElement): Shade {
  const drawing = document.createElementNS('http://www.w3.org/2000/svg', 'svg')
  const path = document.createElementNS('http://www.w3.org/2000/svg', 'path')
  drawing.setAttribute('aria-hidden', 'true')
  drawing.setAttribute('class', 'shade-backdrop')
  path.setAttribute('fill-rule', 'evenodd')
  drawing.append(path)
  element.prepend(drawing)
  let frames: HTMLElement[] = []
  return {
    draw({ width, height }, holes, isFramed = true) {
      drawing.setAttribute('viewBox', `0 0 ${width} ${height}`)
      path.setAttribute(
        'd',
        `M0 0H${width}V${height}H0Z${holes.map(hole => clear(hole, isFramed ? CORNER : 0)).join('')}`,
      )
      for (const frame of frames) frame.remove()
      frames = (isFramed ? holes : []).map(({ left, top, right, bottom }) => {
        const frame = document.createElement('div')
        frame.className = 'shade-frame'
        frame.style.cssText = `left:${left}px;top:${top}px;width:${right - left}px;height:${bottom - top}px`
        return frame
      })
      drawing.after(...frames)
    },
  }
}
