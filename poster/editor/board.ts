/*
 * Builds the markup of the poster board, redraws it in place while layers change, and keeps the
 * undo history on the current item. The page inserts the board once; later changes go through
 * refreshLayers, which fills the same element again with the same content. Snapshots pushed onto
 * the item's history come back through undo, which swaps the whole draft list and renders the
 * page. A snapshot has to hold the layers as they were before a change, so callers push first or
 * hand over a copy taken earlier.
 */
import { draftSvg } from '../layers/index.ts'
import { shapeOf } from '../results/item-pictures.ts'
import type { Item, Layer } from '../state/records.ts'
import { limits } from '../state/scenes.ts'
import { clone, currentItem, dimensions, layers, selectedLayer } from '../state/state.ts'
import { draw, html, type Markup, render } from '../view/index.ts'
import { layerList, layerProperties } from './properties.ts'

/**
 * An empty text layer still needs a spoken name, hence the fallback, which also applies to an
 * empty string.
 */
const nameOf = (layer: Layer) => (layer.type === 'text' ? layer.text || '文字' : layer.role)

/** Transparent boxes over the layers, which handle pointer and keys; the SVG below them draws the layers. */
function boardLayers(item: Item): Markup {
  // Layer coordinates are in the item's own pixels. Percentages keep the boxes over the drawing at
  // whatever size the board is shown: x = 270 on a width of 1080 becomes 25%.
  const { width, height } = dimensions(item)
  const part = (length: number, whole: number) => `${(length / whole) * 100}%`
  return html`${(item.attachmentDraft ?? []).map(layer => {
    const isSelected = layer.id === item.selectedLayer
    const box = `left: ${part(layer.x, width)}; top: ${part(layer.y, height)}; width: ${part(layer.w, width)}; height: ${part(layer.h, height)}`
    return html`<div class="layer" role="button" tabindex="0" data-key="layer-${layer.id}" data-layer="${layer.id}"
      aria-label="编辑${nameOf(layer)}" aria-pressed="${String(isSelected)}" style="${box}">${isSelected && html`<i class="handle"></i>`}</div>`
  })}`
}

const boardContent = (item: Item): Markup => html`${draftSvg(item)}${boardLayers(item)}`

export const board = (item: Item): Markup =>
  html`<div class="board" id="board" style="${shapeOf(item)}">${boardContent(item)}</div>`

export const layerElement = (id: number): HTMLElement | null =>
  document.querySelector<HTMLElement>(`#board > [data-layer="${id}"]`)

const followed = ['x', 'y', 'w', 'h', 'fontSize'] as const

/** Updates the number fields after a drag or key press, except the focused one. */
function followNumbers(panel: HTMLElement): void {
  // Spreading a missing selection gives an empty object, so this needs no check of its own.
  const values: Readonly<Record<string, unknown>> = { ...selectedLayer() }
  for (const name of followed) {
    // Not each layer has all five inputs: a text layer has no height field and an image no font
    // size, so a missing control is skipped.
    const control = panel.querySelector<HTMLInputElement>(`input[data-name="${name}"]`)
    const value = String(values[name])
    if (control && control !== document.activeElement && control.value !== value) control.value = value
  }
}

/** Redraws only the board and the properties panel. */
export function refreshLayers(withPanel: boolean): void {
  const [item, board, panel] = [currentItem(), document.getElementById('board'), document.getElementById('layer-panel')]
  if (!item || !board || !panel) return
  draw(board, boardContent(item))
  // The full panel already includes the layer list and fresh numbers, so this branch is done after
  // scrolling to the top. The other branch leaves the property controls in place, so the one in
  // use keeps its focus.
  if (withPanel) {
    draw(panel, layerProperties())
    panel.scrollTop = 0
    return
  }
  const list = document.getElementById('layer-list')
  if (list) draw(list, layerList())
  followNumbers(panel)
}

/** Adds a copy of the layers to the undo history. */
export function pushUndo(snapshot: Layer[] = clone(layers())): void {
  const item = currentItem()
  if (!item) return
  // Builds a new array and drops the oldest snapshots beyond the limit: with a limit of 3, a
  // fourth push discards the first.
  item.layerUndo = [...(item.layerUndo ?? []), snapshot].slice(-limits.undoSteps)
  // The toolbar isn't part of refreshLayers, so the button is enabled directly here.
  const button = document.querySelector<HTMLButtonElement>('[data-action="layer-undo"]')
  if (button) button.disabled = false
}

/** Takes the last step back: what "撤销" and Ctrl+Z do. */
export function undo(): void {
  const item = currentItem()
  // The popped snapshot has left the history and becomes the draft itself. With no history there
  // is nothing to pop and the draft stays as it is.
  const draft = item?.layerUndo?.pop()
  if (!item || !draft) return
  item.attachmentDraft = draft
  // The former selection may not exist in the restored list, so the last layer is selected, or
  // none if the list is empty.
  item.selectedLayer = draft.at(-1)?.id ?? null
  // A full render is needed because the undo button's disabled state comes from the length of the
  // history.
  render()
}
