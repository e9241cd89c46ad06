import type { Layer } from '../state/records.ts'
import { limits } from '../state/scenes.ts'
import { clone, currentItem, layers } from '../state/state.ts'

/** Keeps a copy of the working list, so that "撤销" can bring it back. */
export function pushUndo(snapshot: Layer[] = clone(layers())): void {
  const item = currentItem()
  if (!item) return
  item.layerUndo = [...(item.layerUndo ?? []), snapshot].slice(-limits.undoSteps)
  const button = document.querySelector<HTMLButtonElement>('[data-action="layer-undo"]')
  if (button) button.disabled = false
}
