import { currentItem, selectedLayer } from '../state/state.ts'
import { draw } from '../view/index.ts'
import { boardContent } from './board.ts'
import { layerList, layerProperties } from './properties.ts'

const followed = ['x', 'y', 'w', 'h', 'fontSize'] as const

/** Writes what a move or a key has changed into its controls, but never into the one that the user is typing in. */
function followNumbers(panel: HTMLElement): void {
  const values: Readonly<Record<string, unknown>> = { ...selectedLayer() }
  for (const name of followed) {
    const control = panel.querySelector<HTMLInputElement>(`input[data-name="${name}"]`)
    const value = String(values[name])
    if (control && control !== document.activeElement && control.value !== value) control.value = value
  }
}

/** Draws again what the layers have a part in, and nothing else of the page. */
export function refreshLayers(withPanel: boolean): void {
  const [item, board, panel] = [currentItem(), document.getElementById('board'), document.getElementById('layer-panel')]
  if (!item || !board || !panel) return
  draw(board, boardContent(item))
  if (withPanel) {
    draw(panel, layerProperties())
    panel.scrollTop = 0
    return
  }
  const list = document.getElementById('layer-list')
  if (list) draw(list, layerList())
  followNumbers(panel)
}
