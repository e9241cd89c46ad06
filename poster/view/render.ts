import type { PosterStep } from '#common/posters/places.ts'
import { tellPosition } from '../host.ts'
import { pageName, posterStepLabels, sceneTitles } from '../state/scenes.ts'
import { key, type PosterState, state } from '../state/state.ts'
import { draw } from './draw.ts'
import { captureView, restoreView } from './focus.ts'
import { html, type Markup } from './html.ts'
import { workspacePlace } from './overlay.ts'

type View = (state: PosterState) => Markup
type Views = Readonly<Record<PosterStep, View>> & {
  /** The controls next to the heading, such as "新建项目". */
  head: View
}

let views: Views | null = null
/** Registers the view of each step. */
export function showViews(all: Views): void {
  views = all
}

/** Flags that coordinate the host's route, the window's history and rendering. */
export const routing = {
  /** The host's first route has been applied. */
  routed: false,
  /** A route from the host is being applied. */
  routeBusy: false,
  /** A step of the window's history is being applied. */
  fromHistory: false,
}

let lastPage = ''
let isRunning = false
let isWanted = false

export const isRendering = () => isRunning

/** The current place as the URL's hash. */
const address = () => `#/poster/${state.route}/${state.mode}/${pageName(state.step)}`

function writeAddress(isFirst: boolean): void {
  if (window.location.hash === address()) return
  const replaces = isFirst || routing.fromHistory || routing.routeBusy
  if (replaces) window.history.replaceState(null, '', address())
  else window.history.pushState(null, '', address())
}

function workspace(all: Views): Markup {
  const page = pageName(state.step)
  const label = posterStepLabels(state.route)[page]
  return html`<header class="page-head">
      <h1 class="beside" tabindex="-1">${sceneTitles[state.route]}<span class="divider" aria-hidden="true"></span><span class="step-name">${label}</span></h1>
      ${all.head(state)}
    </header>
    <div class="screen" data-key="${key()}/${page}">${all[page](state)}</div>`
}

/** Renders the workspace from the state. On the same page, focus, caret and scroll positions are kept. */
export function render(): void {
  if (!views) return
  if (isRunning) {
    isWanted = true
    return
  }
  isRunning = true
  try {
    const place = workspacePlace()
    const view = captureView(place)
    const page = `${key()}/${state.step}`
    const [isFirst, hasChanged] = [!lastPage, page !== lastPage]
    lastPage = page
    writeAddress(isFirst)
    if (hasChanged) place.replaceChildren()
    draw(place, workspace(views))
    if (hasChanged) {
      window.scrollTo({ top: 0, behavior: 'instant' })
      // The clicked control is gone, so the new page's heading gets the focus.
      if (view.focus) place.querySelector('h1')?.focus({ preventScroll: true })
    } else restoreView(place, view)
    if (routing.routed && !routing.routeBusy) tellPosition()
  } finally {
    isRunning = false
    if (isWanted) {
      isWanted = false
      queueMicrotask(render)
    }
  }
}
