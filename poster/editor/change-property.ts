import { constrainLayer } from '../layers/index.ts'
import type { Layer } from '../state/records.ts'
import { clone, layers, selectedLayer } from '../state/state.ts'
import type { Control, Entry } from '../view/index.ts'
import { refreshLayers } from './refresh.ts'
import { keepTyped } from './typed.ts'
import { pushUndo } from './undo.ts'

/** What the layers were when the user came to a control: one undo takes the whole visit back, an idle one costs none. */
let beforeVisit: Layer[] | null = null

const isColour = (name: string) => /color$/i.test(name)

/** The value that a control asks for, or undefined for one that can't be used. */
function wanted(control: Control, name: string): string | number | boolean | undefined {
  if (control instanceof HTMLInputElement && control.type === 'checkbox') return control.checked
  if (control instanceof HTMLInputElement && control.type === 'number') {
    const value = control.valueAsNumber
    return Number.isFinite(value) ? Math.max(Number(control.min), Math.min(Number(control.max), value)) : undefined
  }
  return isColour(name) && !/^#[0-9a-f]{6}$/i.test(control.value) ? undefined : control.value
}

/** Swatch and field show the same colour. */
function copyColour(control: Control, name: string): void {
  const pair = document.querySelectorAll<HTMLInputElement>(`#layer-panel [data-name="${name}"]`)
  for (const other of pair) if (other !== control) other.value = control.value
}

/** A control that leaves the page says once more what it holds, and by then another layer may be selected. */
const belongsTo = (control: Control, { id }: Layer) =>
  control.closest<HTMLElement>('.selected-layer')?.dataset.key === String(id)

function changeProperty(control: Control, name: string): void {
  const layer = selectedLayer()
  const value = wanted(control, name)
  if (!layer || !belongsTo(control, layer) || value === undefined || (layer as Record<string, unknown>)[name] === value)
    return
  if (beforeVisit) pushUndo(beforeVisit)
  beforeVisit = null
  if (name === 'h' && layer.type === 'image') layer.w = Number(value) * layer.aspect
  else Object.assign(layer, { [name]: value })
  if (isColour(name)) copyColour(control, name)
  constrainLayer(layer)
  refreshLayers(false)
}

export const layerEntry: Entry = {
  focus: () => {
    beforeVisit = selectedLayer() ? clone(layers()) : null
  },
  input: (control, { name = '' }) => {
    keepTyped(name, control.value)
    changeProperty(control, name)
  },
  change: (control, { name = '' }) => {
    keepTyped()
    changeProperty(control, name)
    // What couldn't be used gives way to what applies.
    const kept = (selectedLayer() as Record<string, unknown> | undefined)?.[name]
    if (typeof kept === 'number' || typeof kept === 'string') control.value = String(kept)
  },
}
