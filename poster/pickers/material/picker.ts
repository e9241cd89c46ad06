import { Failure, messageOf } from '#common/failure.ts'
import { brandImage, changedFailure, freshEntry, readLibrary } from '../../pictures/library.ts'
import { chooseLocalImages } from '../../pictures/local-images.ts'
import { keepLocalImage, uploadMark } from '../../pictures/upload.ts'
import { markInputsChanged } from '../../protocol/inputs.ts'
import { syncReplacementPrompt } from '../../setup/remake/brief.ts'
import type { Material, MaterialPicker } from '../../state/records.ts'
import { limits, type Purpose } from '../../state/scenes.ts'
import { replacementAssets, state } from '../../state/state.ts'
import { closeDrawer, focusIn, openDrawer, render, toast } from '../../view/index.ts'
import { PAGE } from '../library-list.ts'
import { drawMaterialPicker, materialContent, pickerTitle } from './view.ts'

/**
 * Fills the form's material slots, from this machine or from the library. Nothing of the scene changes before "添加".
 * Every wait is followed by a look whether its picker, source and attempt are still the current ones.
 */

const isCurrent = (picker: MaterialPicker) => state.materialPicker === picker

export function openMaterialPicker(role: MaterialPicker['role']): void {
  const replacements = role === 'replacement' ? replacementAssets() : null
  if (replacements && (state.route !== 'remake' || replacements.length >= limits.replacements)) return
  closeDrawer()
  const picker: MaterialPicker = {
    role,
    replacements,
    scene: state.route,
    assets: state.assets,
    step: replacements ? 'type' : 'image',
    purpose: null,
    source: 'local',
    ...nothingChosen(),
    search: '',
    limit: PAGE,
    loading: false,
    libraryError: '',
    busy: false,
    view: '',
  }
  state.materialPicker = picker
  openDrawer(pickerTitle(picker), materialContent(picker))
}

/** No picture is chosen, and the answer of an earlier attempt counts no more. */
const nothingChosen = () => ({
  selected: null,
  pendingBrandId: null,
  selectionLoading: false,
  selectionError: '',
  selectionRequest: crypto.randomUUID(),
})

/** The open picker, unless its picture is just being added. */
const idlePicker = (): MaterialPicker | null => (state.materialPicker?.busy ? null : state.materialPicker)

export function chooseType(purpose: Purpose): void {
  const picker = idlePicker()
  if (!picker) return
  Object.assign(picker, nothingChosen(), { purpose, step: 'image' })
  drawMaterialPicker()
  focusIn(document.body, { action: picker.source === 'local' ? 'material-local' : 'material-source' })
}

export function backToType(): void {
  const picker = idlePicker()
  if (!picker) return
  Object.assign(picker, nothingChosen(), { step: 'type' })
  drawMaterialPicker()
  focusIn(document.body, { action: 'material-type' })
}

export async function materialSource(source: MaterialPicker['source']): Promise<void> {
  const picker = idlePicker()
  if (!picker) return
  Object.assign(picker, nothingChosen(), { source })
  if (source === 'library') await materialCatalog(picker)
  else drawMaterialPicker()
}

export async function materialCatalog(picker: MaterialPicker): Promise<void> {
  Object.assign(picker, { loading: true, libraryError: '' })
  drawMaterialPicker()
  try {
    const assets = await readLibrary()
    if (isCurrent(picker)) state.brandAssets = assets
  } catch (error) {
    picker.libraryError = messageOf(error)
  }
  picker.loading = false
  if (isCurrent(picker)) drawMaterialPicker()
}

/** True while the picker still waits for the attempt that began now. */
function attempt(picker: MaterialPicker): () => boolean {
  const { source } = picker
  const token = crypto.randomUUID()
  picker.selectionRequest = token
  return () => isCurrent(picker) && picker.source === source && picker.selectionRequest === token
}

export async function chooseMaterialLocal(): Promise<void> {
  const picker = idlePicker()
  if (!picker) return
  const isWanted = attempt(picker)
  try {
    const [image] = await chooseLocalImages()
    if (!image || !isWanted()) return
    picker.selected = { local: true, ...image, url: image.dataUrl }
    drawMaterialPicker()
  } catch (error) {
    toast(messageOf(error))
  }
}

export async function chooseMaterialBrand(id: string): Promise<void> {
  const picker = idlePicker()
  const asset = state.brandAssets.find(entry => entry.id === id)
  if (!picker || !asset) return
  const { selected, pendingBrandId } = picker
  if (pendingBrandId === id || (selected && !selected.local && selected.brandId === id)) return
  const isWanted = attempt(picker)
  Object.assign(picker, { selected: null, pendingBrandId: id, selectionLoading: true, selectionError: '' })
  drawMaterialPicker()
  try {
    const url = await brandImage(asset.asset_id)
    if (isWanted()) picker.selected = { brandId: id, id: asset.asset_id, name: asset.name, url }
  } catch (error) {
    if (isWanted()) picker.selectionError = (error instanceof Error && error.message) || '图片读取失败，请重新选择。'
  }
  if (!isWanted()) return
  Object.assign(picker, { pendingBrandId: null, selectionLoading: false })
  drawMaterialPicker()
}

/** The chosen picture as a material: kept on this machine, or still in the library as it was. Null when called off. */
async function chosenMaterial(picker: MaterialPicker): Promise<Material | null> {
  const { role, selected } = picker
  if (!selected) return null
  if (selected.local) return keepLocalImage(role, selected)
  const entry = await freshEntry(selected.brandId)
  if (entry?.asset_id !== selected.id) {
    // Its card is gone or shows another picture, so nothing may look chosen.
    picker.selected = null
    throw changedFailure()
  }
  const { id, name, url } = selected
  return { id, name, url, kind: 'brand_image' }
}

/** Puts the chosen picture where the picker was opened for. */
export async function commitMaterial(): Promise<void> {
  const picker = idlePicker()
  if (!picker?.selected) return
  const { scene, role, assets } = picker
  const mark = uploadMark(scene, role)
  if (state.uploads.has(mark)) return
  state.uploads.add(mark)
  picker.busy = true
  drawMaterialPicker()
  render()
  try {
    if (role === 'replacement' && !picker.purpose) throw new Failure('请选择替换类型。')
    const material = await chosenMaterial(picker)
    if (!material || !isCurrent(picker) || state.route !== scene || state.assets !== assets) return
    if (!material.id || !material.url) throw new Failure('图片读取失败，请重新选择。')
    if (!add(picker, material)) return
    markInputsChanged(scene, true)
    state.uploads.delete(mark)
    render()
    closeDrawer()
    // The place that opened the picker has become the picture's.
    if (document.activeElement === document.body)
      focusIn(document.body, role === 'replacement' ? { action: 'preview-replacement' } : { role })
  } catch (error) {
    if (isCurrent(picker)) toast(messageOf(error))
  } finally {
    state.uploads.delete(mark)
    picker.busy = false
    if (isCurrent(picker)) drawMaterialPicker()
    render()
  }
}

/** False where the list that the picture was meant for is gone. */
function add({ scene, role, purpose, assets, replacements }: MaterialPicker, material: Material): boolean {
  const used = [assets.reference, ...(assets.replacements ?? [])]
  if (scene === 'remake' && used.some(picture => picture?.id === material.id)) throw new Failure('这张图片已添加。')
  if (role !== 'replacement') {
    assets[role] = material
    return true
  }
  if (!replacements || replacements !== replacementAssets()) return false
  if (replacements.length >= limits.replacements) throw new Failure('最多添加2张替换素材。')
  const previous = [...replacements]
  replacements.push({ ...material, role: purpose ?? 'product' })
  syncReplacementPrompt(previous, replacements)
  return true
}
