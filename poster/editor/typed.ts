import type { Layer } from '../state/records.ts'
import { selectedLayer } from '../state/state.ts'

let typed: { layer: Layer | undefined; name: string; text: string } | null = null

/** Keeps what stands in a control while the user is typing there: half a colour applies to nothing yet. */
export function keepTyped(name?: string, text = ''): void {
  typed = name === undefined ? null : { layer: selectedLayer(), name, text }
}

const isTypingIn = (name: string) =>
  typed?.name === name &&
  typed.layer === selectedLayer() &&
  document.activeElement instanceof HTMLElement &&
  document.activeElement.dataset.name === name

/** What the control shows when the page is drawn again meanwhile. */
export const typedOr = (name: string, value: number | string): number | string =>
  typed && isTypingIn(name) ? typed.text : value
