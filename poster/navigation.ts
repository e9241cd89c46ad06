import { type HostMessage, readFrameMessage } from '#common/posters/frame.ts'
import type { ProductMode } from '#common/posters/orders.ts'
import { posterPlaceOf } from '#common/posters/places.ts'
import { hostIsAt, settle, tellPosition } from './host.ts'
import { openAssetPicker } from './pickers/brand-assets.ts'
import { refreshBrandAssets } from './pictures/library.ts'
import { followAgain, refreshCapabilities } from './protocol/index.ts'
import { goStep, setStep } from './results/steps.ts'
import { type Step, stepOf } from './state/scenes.ts'
import { current, draft, key, planState, readyItems, state } from './state/state.ts'
import { type Actions, agree, closeDrawer, render } from './view/index.ts'
import { routing } from './view/render.ts'

/** Navigation: follows the host's URL, the window's history, and the tabs and buttons of the page. */

/** The step to show without a result: 2 while one is being planned. */
const withoutResult = (): Step => (planState().preparing || planState().confirming ? 2 : 1)

let startLoad: Promise<unknown> | undefined

/** Shows the place named in the host's URL, or the nearest step that can be shown. */
async function applyRoute(message: HostMessage & { type: 'route' }): Promise<void> {
  startLoad ??= Promise.all([refreshCapabilities(false), refreshBrandAssets()])
  await startLoad
  const place = posterPlaceOf(message)
  if (!place) return
  hostIsAt(place)
  const { scene } = place
  const asked = stepOf(place.step)
  routing.routeBusy = true
  try {
    if (scene !== state.route || asked !== state.step) closeDrawer()
    state.route = scene
    if (scene === 'product') draft().ratio = state.productRatios[state.mode]
    if (asked > 1 && !current()) setStep(withoutResult())
    else setStep(asked > 2 && !readyItems().length ? 2 : asked)
    routing.routed = true
    render()
  } finally {
    routing.routeBusy = false
  }
  tellPosition()
  // Explains why the requested step can't be shown, unless the form already does.
  if (state.step !== asked && !planState().error) goStep(asked)
  followAgain()
}

const places = /^#\/poster\/(moments|remake|product|activity)\/(main|angles|detail|bundle|scene)\/(\w+)$/

/** Follows the browser's back and forward navigation. */
export function applyHistory(): void {
  const [, scene, mode, step] = places.exec(window.location.hash) ?? []
  const place = posterPlaceOf({ scene, step })
  if (!routing.routed || !place) return
  closeDrawer()
  state.route = place.scene
  state.mode = mode as typeof state.mode
  if (place.scene === 'product') draft().ratio = state.productRatios[state.mode]
  const result = current()
  const isFinished = ['ready', 'partial'].includes(result?.status ?? '') && readyItems().length > 0
  const most = !result ? withoutResult() : isFinished ? 4 : 2
  routing.fromHistory = true
  try {
    goStep(Math.min(stepOf(place.step), most) as Step)
  } finally {
    routing.fromHistory = false
  }
}

/** Handles messages from the host window; `readFrameMessage` drops those of other senders. */
export function listenToHost(): void {
  window.addEventListener('message', event => {
    const message = readFrameMessage<HostMessage>(event, window.parent, window.location)
    switch (message?.type) {
      case 'route':
        return void applyRoute(message)
      case 'response':
        return settle(message)
      case 'interrupted':
        state.session += 1
        return
      case 'library-closed': {
        const picker = state.returnPicker
        state.returnPicker = null
        if (picker) void openAssetPicker(picker.role, picker.category)
      }
    }
  })
}

/** Actions that only change the view. */
export const moveActions: Actions = {
  mode: ({ mode }) => {
    closeDrawer()
    state.productRatios[state.mode] = draft().ratio
    // The user has read this one. The next mode may have an error that came while this one was shown.
    planState().error = undefined
    state.mode = mode as ProductMode
    draft().ratio = state.productRatios[state.mode]
    state.step = 1
    state.long = false
    render()
    followAgain()
  },
  select: ({ index }) => {
    state.selected[key()] = Number(index)
    render()
  },
  grid: () => {
    state.long = false
    render()
  },
  long: () => {
    state.long = true
    render()
  },
  close: closeDrawer,
  agree,
}
