import { constrainLayer } from '../layers/index.ts'
import { saveHistory } from '../protocol/index.ts'
import { downloadWith, takeLayers } from '../results/steps.ts'
import type { ImageLayer, Item, Layer } from '../state/records.ts'
import { clone, current, currentItem, layers, readyItems, selectedLayer, state } from '../state/state.ts'
import { type Actions, type Control, type Entries, type Entry, render, toast } from '../view/index.ts'
import { addImage, addText } from './add-layers.ts'
import { pushUndo, refreshLayers, undo } from './board.ts'
import { removeLayer } from './pointer.ts'
import { keepTyped } from './properties.ts'

/** The undo step of the control that has the focus: all changes until it loses it, or until the step is undone. */
let visit: Layer[] | null = null

const isColour = (name: string) => /color$/i.test(name)

/** The value entered in a control, clamped to its bounds; undefined if invalid. */
function wanted(control: Control, name: string): string | number | boolean | undefined {
  if (control instanceof HTMLInputElement && control.type === 'checkbox') return control.checked
  if (control instanceof HTMLInputElement && control.type === 'number') {
    const value = control.valueAsNumber
    return Number.isFinite(value) ? Math.max(Number(control.min), Math.min(Number(control.max), value)) : undefined
  }
  return isColour(name) && !/^#[0-9a-f]{6}$/i.test(control.value) ? undefined : control.value
}

/** Synchronises the colour picker and the text field of the same property. */
function copyColour(control: Control, name: string): void {
  const pair = document.querySelectorAll<HTMLInputElement>(`#layer-panel [data-name="${name}"]`)
  for (const other of pair) if (other !== control) other.value = control.value
}

/** A control removed from the page fires a last `change`, when another layer may already be selected. */
const belongsTo = (control: Control, { id }: Layer) =>
  control.closest<HTMLElement>('.selected-layer')?.dataset.key === String(id)

function changeProperty(control: Control, name: string): void {
  const layer = selectedLayer()
  const value = wanted(control, name)
  if (!layer || !belongsTo(control, layer) || value === undefined || (layer as Record<string, unknown>)[name] === value)
    return
  if (currentItem()?.layerUndo?.at(-1) !== visit) {
    visit = clone(layers())
    pushUndo(visit)
  }
  if (name === 'h' && layer.type === 'image') layer.w = Number(value) * layer.aspect
  else Object.assign(layer, { [name]: value })
  if (isColour(name)) copyColour(control, name)
  constrainLayer(layer)
  refreshLayers(false)
}

const layerEntry: Entry = {
  focus: () => {
    visit = null
  },
  input: (control, { name = '' }) => {
    keepTyped(name, control.value)
    changeProperty(control, name)
  },
  change: (control, { name = '' }) => {
    keepTyped()
    changeProperty(control, name)
    // Replaces an invalid entry by the layer's present value.
    const kept = (selectedLayer() as Record<string, unknown> | undefined)?.[name]
    if (typeof kept === 'number' || typeof kept === 'string') control.value = String(kept)
  },
}

function duplicate(layer: Layer): void {
  const item = currentItem()
  if (!item) return
  pushUndo()
  const copy = { ...clone(layer), id: state.layerId++, x: layer.x + 24, y: layer.y + 24 }
  constrainLayer(copy)
  item.attachmentDraft = [...layers(), copy]
  item.selectedLayer = copy.id
  render()
}

/** Moves a layer one step up or down in the stacking order. */
function shift(layer: Layer, way: -1 | 1): void {
  const item = currentItem()
  const list = [...layers()]
  const place = list.indexOf(layer)
  const neighbour = list[place + way]
  if (!item || !neighbour) return
  pushUndo()
  list[place] = neighbour
  list[place + way] = layer
  item.attachmentDraft = list
  render()
}

function confirmAttachments(): void {
  const result = current()
  if (!result) return
  const hasLayers = ({ attachments }: Item) => attachments.length > 0
  // Unchanged layers are news, too, after the posters were downloaded without them.
  const hasChanged = takeLayers() || (state.downloadOriginal && readyItems().some(hasLayers))
  saveHistory(result, state.route, state.mode)
  downloadWith(false)
  toast(hasChanged ? '附加信息已确认，可下载合成海报。' : '已进入下载页面。')
}

const withSelected = (act: (layer: Layer) => void) => () => {
  const layer = selectedLayer()
  if (layer) act(layer)
}

export const editorActions: Actions = {
  'add-text': addText,
  'add-image': ({ role }) => addImage(role as ImageLayer['role']),
  'layer-select': ({ id }) => {
    const item = currentItem()
    if (item) item.selectedLayer = Number(id)
    refreshLayers(true)
  },
  'layer-delete': withSelected(removeLayer),
  'layer-undo': undo,
  'layer-duplicate': withSelected(duplicate),
  'layer-up': withSelected(layer => shift(layer, 1)),
  'layer-down': withSelected(layer => shift(layer, -1)),
  'confirm-attachments': confirmAttachments,
}

export const editorEntries: Entries = { layer: layerEntry }
