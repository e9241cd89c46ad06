/*
 * Click handlers that switch the product mode, the selected result and the long or grid display,
 * each by changing the shared state and then rendering.
 */
import type { ProductMode } from '#common/posters/orders.ts'
import { followAgain } from '../protocol/index.ts'
import { draft, key, planState, state } from '../state/state.ts'
import type { Actions } from './events.ts'
import { closeDrawer } from './overlay.ts'
import { render } from './render.ts'

/** What only changes the view. */
export const moveActions: Actions = {
  mode: ({ mode }) => {
    closeDrawer()
    // Stored before `state.mode` changes, as the old mode is the key; the new mode's ratio is read
    // afterwards.
    state.productRatios[state.mode] = draft().ratio
    state.mode = mode as ProductMode
    draft().ratio = state.productRatios[state.mode]
    state.step = 1
    planState().error = undefined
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
}
