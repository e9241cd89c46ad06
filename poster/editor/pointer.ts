import { isText } from '#ui/kit/presses/held-keys.ts'
import { constrainLayer } from '../layers/index.ts'
import type { Layer } from '../state/records.ts'
import { clone, currentItem, dimensions, layers, state } from '../state/state.ts'
import type { Handlers } from '../view/events.ts'
import { render } from '../view/index.ts'
import { layerElement, pushUndo, refreshLayers, undo } from './board.ts'

/** Moving, resizing and deleting layers on the board. */

type Drag = {
  layer: Layer
  start: Layer
  /** The whole list before the drag. */
  before: Layer[]
  from: { x: number; y: number }
  pointerId: number
  isResize: boolean
  hasMoved: boolean
}
let drag: Drag | null = null

const boardElement = () => document.getElementById('board')

const layerAt = (target: EventTarget | null): Layer | undefined => {
  const element = target instanceof Element ? target.closest<HTMLElement>('#board > [data-layer]') : null
  return element ? layers().find(({ id }) => String(id) === element.dataset.layer) : undefined
}

function select({ id }: Layer): void {
  const item = currentItem()
  if (item) item.selectedLayer = id
}

function down(event: PointerEvent): void {
  const [board, layer] = [boardElement(), layerAt(event.target)]
  if (state.step !== 3 || event.button !== 0 || !board || !layer || drag) return
  select(layer)
  drag = {
    layer,
    start: clone(layer),
    before: clone(layers()),
    from: { x: event.clientX, y: event.clientY },
    pointerId: event.pointerId,
    isResize: event.target instanceof Element && event.target.matches('.handle'),
    hasMoved: false,
  }
  board.setPointerCapture(event.pointerId)
  refreshLayers(true)
  layerElement(layer.id)?.focus({ preventScroll: true })
}

/** Scales by the pointer's movement along the diagonal of the box. */
function resize(layer: Layer, start: Layer, dx: number, dy: number): void {
  const factor = Math.max(0.05, 1 + (dx * start.w + dy * start.h) / (start.w ** 2 + start.h ** 2))
  layer.w = Math.max(24, start.w * factor)
  if (layer.type === 'text' && start.type === 'text')
    layer.fontSize = Math.max(12, Math.min(200, Math.round(start.fontSize * factor)))
}

function move(event: PointerEvent): void {
  // No button is pressed any more: the `pointerup` was missed, for example outside the window.
  if (event.buttons === 0) end(event, true)
  const [board, item] = [boardElement(), currentItem()]
  if (!drag || !board || !item || event.pointerId !== drag.pointerId || !layers().includes(drag.layer)) return
  const { layer, start, from } = drag
  const [shown, { width, height }] = [board.getBoundingClientRect(), dimensions(item)]
  const dx = ((event.clientX - from.x) * width) / shown.width
  const dy = ((event.clientY - from.y) * height) / shown.height
  if (drag.isResize) resize(layer, start, dx, dy)
  else Object.assign(layer, { x: start.x + dx, y: start.y + dy })
  constrainLayer(layer)
  drag.hasMoved = true
  refreshLayers(false)
}

function end(event: PointerEvent, isKept: boolean): void {
  if (!drag || event.pointerId !== drag.pointerId) return
  const { layer, start, before, hasMoved, pointerId } = drag
  drag = null
  if (!isKept) Object.assign(layer, start)
  else if (hasMoved && layers().includes(layer)) pushUndo(before)
  const board = boardElement()
  if (board?.hasPointerCapture(pointerId)) board.releasePointerCapture(pointerId)
  refreshLayers(true)
  layerElement(layer.id)?.focus({ preventScroll: true })
}

const arrows: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

/** The layer that the last arrow key has moved. While the key is held, all its moves are a single undo step. */
let movedByKey: Layer | null = null

export function removeLayer(layer: Layer): void {
  const item = currentItem()
  if (!item) return
  pushUndo()
  item.attachmentDraft = layers().filter(other => other !== layer)
  item.selectedLayer = null
  render()
  // The focused control has been removed with the layer.
  document.querySelector<HTMLElement>('[data-action="layer-undo"]')?.focus()
}

/** Ctrl+Z outside a text field, where the browser would change back the words that were typed last. */
const isUndo = ({ key, ctrlKey, metaKey, shiftKey, altKey, target }: KeyboardEvent) =>
  key.toLowerCase() === 'z' &&
  (ctrlKey || metaKey) &&
  !(shiftKey || altKey) &&
  !(target instanceof Element && isText(target))

/** Returns true if it has handled the key. */
function keys(event: KeyboardEvent): boolean {
  if (state.step !== 3) return false
  if (isUndo(event)) {
    // Nothing brings an undone step back, so a held key undoes only one.
    if (!event.repeat) undo()
    return true
  }
  const { key, shiftKey, repeat, target } = event
  const layer = layerAt(target)
  if (!layer) return false
  if (key === 'Delete' || key === 'Backspace') {
    removeLayer(layer)
    return true
  }
  const way = arrows[key]
  if (!way && key !== 'Enter' && key !== ' ') return false
  if (way && !(repeat && layer === movedByKey)) pushUndo()
  select(layer)
  if (way) {
    movedByKey = layer
    layer.x += way[0] * (shiftKey ? 10 : 1)
    layer.y += way[1] * (shiftKey ? 10 : 1)
    constrainLayer(layer)
  }
  refreshLayers(true)
  layerElement(layer.id)?.focus({ preventScroll: true })
  return true
}

export const boardHandlers: Handlers['board'] = {
  down,
  move,
  up: event => end(event, true),
  cancel: event => end(event, false),
  keys,
}
