import { constrainLayer, isSameList } from '../layers/index.ts'
import { saveHistory } from '../protocol/index.ts'
import { downloadWith } from '../results/steps.ts'
import type { ImageLayer, Layer } from '../state/records.ts'
import { clone, current, currentItem, layers, readyItems, selectedLayer, state } from '../state/state.ts'
import { type Actions, type Entries, render, toast } from '../view/index.ts'
import { addImage, addText } from './add-layers.ts'
import { layerEntry } from './change-property.ts'
import { removeLayer } from './pointer.ts'
import { refreshLayers } from './refresh.ts'
import { pushUndo } from './undo.ts'

function undo(): void {
  const item = currentItem()
  const draft = item?.layerUndo?.pop()
  if (!item || !draft) return
  item.attachmentDraft = draft
  item.selectedLayer = draft.at(-1)?.id ?? null
  render()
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

/** Moves a layer one place up or down among the others. */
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
  let hasChanged = false
  for (const item of readyItems()) {
    const { attachmentDraft: draft } = item
    if (!draft || isSameList(draft, item.attachments)) continue
    item.attachments = clone(draft)
    hasChanged = true
  }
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
