import type { WorldNames } from '../page-options.ts'
import type createCrossing from './crossing.ts'

/**
 * Runs in the main world before the page's scripts. Puts the bridge's frozen objects on `window`, and keeps a view from
 * taking the keyboard: `focus()` in a frame takes it from the page around it, even while the frame is hidden.
 */
export default function pageWorld(crossing: typeof createCrossing, names: WorldNames, isView: boolean) {
  // A view is itself a frame of the window's page.
  if ((isView ? window.parent : window) !== window.top) return
  const freeze = (value: unknown): unknown => {
    if (typeof value !== 'object' || value === null) return value
    for (const member of Object.values(value)) freeze(member)
    return Object.freeze(value)
  }
  crossing(names.page, names.beside, (name, value) =>
    Object.defineProperty(window, name, { value: freeze(value), enumerable: true }),
  )
  if (!isView) return
  const { focus } = HTMLElement.prototype
  HTMLElement.prototype.focus = function (options) {
    // During a press the frame may not have the keyboard yet.
    if (document.hasFocus() || document.querySelector(':active')) focus.call(this, options)
    // Tells view-frame.ts, which focuses the element as soon as the view gets the keyboard.
    else this.dispatchEvent(new Event('~wants-focus', { bubbles: true }))
  }
}
