import type { CreationMode } from '#common/creation/modes.ts'
import { createStore } from '#ui/kit/store.ts'

/**
 * What the frame remembers while it is mounted anew. A change of account, session or active project does that to most
 * of the page, so code that goes on after a wait finds here, in the router and in the toasts what it needs.
 */

export type ModeSwitch = {
  /** The workspace's mode when the switch began. */
  pendingNavMode: CreationMode
  /** The mode that it leads to. */
  target: CreationMode
}

/** The switch of mode that is under way; there is never a second one. */
export const modeSwitchStore = createStore<{ modeSwitch: ModeSwitch | null }>({ modeSwitch: null })

export const navigationState = {
  /** How far the sidebar is scrolled. */
  navScrollTop: 0,
  /** The way of making product videos that was used last. */
  rememberedProductMode: 'product_oral' as 'product_oral' | 'product_showcase',
}
