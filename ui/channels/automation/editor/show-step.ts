const STILL = 3
const MOST = 30

/** Scrolls until a step is there: those on the way get their true height only when they come in sight. */
export function showStep(element: Element): void {
  let [still, frames, last] = [0, 0, Number.NaN]
  function look() {
    element.scrollIntoView({ block: 'nearest' })
    const { top } = element.getBoundingClientRect()
    still = top === last ? still + 1 : 0
    last = top
    if (still < STILL && ++frames < MOST) requestAnimationFrame(look)
  }
  requestAnimationFrame(look)
}
