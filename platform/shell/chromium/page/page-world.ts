import type { WorldNames } from '../page-options.ts'
import type createCrossing from './crossing.ts'

/** Runs in the main world before the page's scripts, and puts the bridge's frozen objects on `window`. */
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
}
