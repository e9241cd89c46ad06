import { draftSvg } from '../layers/index.ts'
import { shapeOf } from '../results/item-pictures.ts'
import type { Item, Layer } from '../state/records.ts'
import { dimensions } from '../state/state.ts'
import { html, type Markup } from '../view/index.ts'

const nameOf = (layer: Layer) => (layer.type === 'text' ? layer.text || '文字' : layer.role)

/** The places of the layers on the board. They take pointer and keys; the poster below them draws what is seen. */
function boardLayers(item: Item): Markup {
  const { width, height } = dimensions(item)
  const part = (length: number, whole: number) => `${(length / whole) * 100}%`
  return html`${(item.attachmentDraft ?? []).map(layer => {
    const isSelected = layer.id === item.selectedLayer
    const box = `left: ${part(layer.x, width)}; top: ${part(layer.y, height)}; width: ${part(layer.w, width)}; height: ${part(layer.h, height)}`
    return html`<div class="layer" role="button" tabindex="0" data-key="layer-${layer.id}" data-layer="${layer.id}"
      aria-label="编辑${nameOf(layer)}" aria-pressed="${String(isSelected)}" style="${box}">${isSelected && html`<i class="handle"></i>`}</div>`
  })}`
}

export const boardContent = (item: Item): Markup => html`${draftSvg(item)}${boardLayers(item)}`

export const board = (item: Item): Markup =>
  html`<div class="board" id="board" style="${shapeOf(item)}">${boardContent(item)}</div>`

export const layerElement = (id: number): HTMLElement | null =>
  document.querySelector<HTMLElement>(`#board > [data-layer="${id}"]`)
