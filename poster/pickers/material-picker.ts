/*
 * Runs the choice of one picture from opening the drawer to changing the form.
 * `openMaterialPicker` puts a record into `state.materialPicker`, which the later handlers change
 * and `drawMaterialPicker` renders as a whole. Choosing a picture fills `selected`;
 * `commitMaterial` turns that into a material, and `add` writes it to the assets. The identity of
 * the record and the token of an attempt decide whether a late answer still counts, and `busy`
 * blocks the choosing handlers while a picture is being added.
 */
import { Failure, messageOf } from '#common/failure.ts'
import { brandImage, changedFailure, freshEntry, readLibrary } from '../pictures/library.ts'
import { chooseLocalImages } from '../pictures/local-images.ts'
import { keepLocalImage, uploadMark } from '../pictures/upload.ts'
import { syncReplacementPrompt } from '../setup/remake/guidance.ts'
import type { Material, MaterialPicker } from '../state/records.ts'
import { limits, type Purpose, purposeLabels } from '../state/scenes.ts'
import { markInputsChanged, replacementAssets, state } from '../state/state.ts'
import {
  closeDrawer,
  controlWith,
  draw,
  drawerBody,
  focusIn,
  html,
  type IconName,
  icon,
  type Markup,
  marksOf,
  openDrawer,
  pictureAddress,
  render,
  toast,
} from '../view/index.ts'
import { libraryCards, libraryFailure, libraryLoading, loadThumbnails, named, PAGE, searchBox } from './library-list.ts'

/**
 * Picks a local or library picture for a material slot of the form, which only changes with "添加". After each wait it is
 * checked whether picker, source and attempt are still current.
 */

const isCurrent = (picker: MaterialPicker) => state.materialPicker === picker

export function openMaterialPicker(role: MaterialPicker['role']): void {
  // Null for other roles, so below it also tells whether this is a replacement. Replacements need
  // the route 'remake' and a free place in the list; other roles open on any route.
  const replacements = role === 'replacement' ? replacementAssets() : null
  if (replacements && (state.route !== 'remake' || replacements.length >= limits.replacements)) return
  closeDrawer()
  // Route, assets and list are remembered as they are now. `commitMaterial` and `add` compare them
  // with the state of that moment, so a picture can't end up in another form.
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
  // From here on `isCurrent` is false for an earlier record, which ends its pending waits without
  // effect.
  state.materialPicker = picker
  openDrawer(pickerTitle(picker), materialContent(picker))
}

/** Clears the selection; the new `selectionRequest` cancels a pending attempt. */
const nothingChosen = () => ({
  selected: null,
  pendingBrandId: null,
  selectionLoading: false,
  selectionError: '',
  selectionRequest: crypto.randomUUID(),
})

/** The open picker; null while its picture is being added. */
const idlePicker = (): MaterialPicker | null => (state.materialPicker?.busy ? null : state.materialPicker)

export function chooseType(purpose: Purpose): void {
  const picker = idlePicker()
  if (!picker) return
  // `nothingChosen` comes first and also renews the token, so a picture chosen for another type
  // isn't carried over.
  Object.assign(picker, nothingChosen(), { purpose, step: 'image' })
  drawMaterialPicker()
  // The type buttons are gone after the redraw, so the focus moves to the first useful control of
  // the new step.
  focusIn(document.body, { action: picker.source === 'local' ? 'material-local' : 'material-source' })
}

export function backToType(): void {
  const picker = idlePicker()
  if (!picker) return
  // `purpose` stays set until `chooseType` overwrites it; `pickerTitle` ignores it in the step
  // 'type'.
  Object.assign(picker, nothingChosen(), { step: 'type' })
  drawMaterialPicker()
  focusIn(document.body, { action: 'material-type' })
}

export async function materialSource(source: MaterialPicker['source']): Promise<void> {
  const picker = idlePicker()
  if (!picker) return
  // Drops the choice, because a picture from the other source would no longer be visible but could
  // still be added.
  Object.assign(picker, nothingChosen(), { source })
  // `materialCatalog` draws by itself, first the loading state and then the result. Choosing
  // 'library' again therefore reloads the list.
  if (source === 'library') await materialCatalog(picker)
  else drawMaterialPicker()
}

/**
 * Also serves the retry button. It clears the old error before the first redraw, so that the
 * loading state replaces the failure message.
 */
export async function materialCatalog(picker: MaterialPicker): Promise<void> {
  Object.assign(picker, { loading: true, libraryError: '' })
  drawMaterialPicker()
  try {
    const assets = await readLibrary()
    if (isCurrent(picker)) state.brandAssets = assets
  } catch (error) {
    picker.libraryError = messageOf(error)
  }
  // Reached after success and failure alike; otherwise the loading state would hide both the cards
  // and the error.
  picker.loading = false
  if (isCurrent(picker)) drawMaterialPicker()
}

/** Starts an attempt. The returned function says whether it is still the current one. */
function attempt(picker: MaterialPicker): () => boolean {
  // Example: a click on card A stores token 1, a click on card B token 2. When the picture of A
  // arrives, its function compares 2 with 1, returns false and the picture is dropped.
  const { source } = picker
  const token = crypto.randomUUID()
  picker.selectionRequest = token
  return () => isCurrent(picker) && picker.source === source && picker.selectionRequest === token
}

export async function chooseMaterialLocal(): Promise<void> {
  const picker = idlePicker()
  if (!picker) return
  // Starts before the file dialog, so a library picture still loading can't overwrite the local
  // choice.
  const isWanted = attempt(picker)
  try {
    const [image] = await chooseLocalImages()
    // Without a file the earlier selection stays, since `attempt` changes only the token.
    if (!image || !isWanted()) return
    // `url` repeats `dataUrl`, so that local and library selections both have a `url`.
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
  // A second click on the loading or chosen card would only clear the selection and read the same
  // picture again.
  if (pendingBrandId === id || (selected && !selected.local && selected.brandId === id)) return
  const isWanted = attempt(picker)
  // With `selected` empty, "添加" stays disabled until the picture is there, while `pendingBrandId`
  // already marks the card.
  Object.assign(picker, { selected: null, pendingBrandId: id, selectionLoading: true, selectionError: '' })
  drawMaterialPicker()
  try {
    const url = await brandImage(asset.asset_id)
    // `brandId` names the library entry and `id` its picture. `chosenMaterial` needs both to
    // notice that the entry has got another picture.
    if (isWanted()) picker.selected = { brandId: id, id: asset.asset_id, name: asset.name, url }
  } catch (error) {
    if (isWanted()) picker.selectionError = (error instanceof Error && error.message) || '图片读取失败，请重新选择。'
  }
  // A newer attempt has its own `pendingBrandId`; clearing it here would end its loading display
  // too early.
  if (!isWanted()) return
  // After a failure `selected` is still null and nothing is pending, so the same card can be
  // clicked again.
  Object.assign(picker, { pendingBrandId: null, selectionLoading: false })
  drawMaterialPicker()
}

/** Converts the chosen picture to a material; checks that a library picture hasn't changed. Null if cancelled. */
async function chosenMaterial(picker: MaterialPicker): Promise<Material | null> {
  const { role, selected } = picker
  if (!selected) return null
  if (selected.local) return keepLocalImage(role, selected)
  const entry = await freshEntry(selected.brandId)
  // A missing entry gives undefined, which differs from the id too, so deletion and replacement
  // take the same path.
  if (entry?.asset_id !== selected.id) {
    // The picture was deleted or replaced: clears the selection.
    picker.selected = null
    // `commitMaterial` shows the message and redraws, after which no card is marked.
    throw changedFailure()
  }
  const { id, name, url } = selected
  return { id, name, url, kind: 'brand_image' }
}

/** "添加": puts the chosen picture into the slot for which the picker was opened. */
export async function commitMaterial(): Promise<void> {
  const picker = idlePicker()
  if (!picker?.selected) return
  const { scene, role, assets } = picker
  const mark = uploadMark(scene, role)
  // The mark stands for scene and role, so a slot takes one upload at a time, even if the drawer
  // was closed and opened again meanwhile.
  if (state.uploads.has(mark)) return
  state.uploads.add(mark)
  // Makes `idlePicker` return null, so the selection can't change under the running commit.
  picker.busy = true
  drawMaterialPicker()
  render()
  try {
    if (role === 'replacement' && !picker.purpose) throw new Failure('请选择替换类型。')
    const material = await chosenMaterial(picker)
    // Ends silently if the picker was closed or replaced, the route changed or the form got other
    // assets during the wait.
    if (!material || !isCurrent(picker) || state.route !== scene || state.assets !== assets) return
    if (!material.id || !material.url) throw new Failure('图片读取失败，请重新选择。')
    if (!add(picker, material)) return
    markInputsChanged(scene, true)
    // Removed before `render`, so that the form is drawn without a running upload. The removal in
    // `finally` then has no effect.
    state.uploads.delete(mark)
    render()
    closeDrawer()
    // The button that opened the picker has been replaced by the picture: focuses that.
    if (document.activeElement === document.body)
      focusIn(document.body, role === 'replacement' ? { action: 'preview-replacement' } : { role })
  } catch (error) {
    if (isCurrent(picker)) toast(messageOf(error))
  } finally {
    // Runs after early returns and errors as well. A mark left behind would make each later commit
    // for this slot return at once.
    state.uploads.delete(mark)
    picker.busy = false
    if (isCurrent(picker)) drawMaterialPicker()
    render()
  }
}

/** Adds the material. Returns false if the list of replacements has been replaced meanwhile. */
function add({ scene, role, purpose, assets, replacements }: MaterialPicker, material: Material): boolean {
  // For 'remake', the reference and the replacements must be different pictures. The check
  // precedes the role, so it covers both directions.
  const used = [assets.reference, ...(assets.replacements ?? [])]
  if (scene === 'remake' && used.some(picture => picture?.id === material.id)) throw new Failure('这张图片已添加。')
  if (role !== 'replacement') {
    assets[role] = material
    return true
  }
  // Compares the array itself, not its contents: pushing to a discarded list would lose the
  // picture unnoticed.
  if (!replacements || replacements !== replacementAssets()) return false
  // Checked again because the list may have grown since opening: with a limit of 2, the picker
  // opens at one entry but must stop if a second was added meanwhile.
  if (replacements.length >= limits.replacements) throw new Failure('最多添加2张替换素材。')
  // `push` changes the array in place, so the former state has to be copied first for
  // `syncReplacementPrompt`.
  const previous = [...replacements]
  replacements.push({ ...material, role: purpose ?? 'product' })
  syncReplacementPrompt(previous, replacements)
  return true
}

const pickerTitle = ({ role, step, purpose }: MaterialPicker): string => {
  if (step === 'image' && purpose) return `选择${purposeLabels[purpose]}图片`
  return role === 'replacement' ? '添加替换素材' : '选择图片'
}

const purposeIcons: Record<Purpose, IconName> = {
  product: 'product',
  person: 'user',
  outfit: 'outfit',
  background: 'scene',
  prop: 'prop',
  other: 'other',
}

/** Redraws the open picker and keeps the keyboard focus. */
export function drawMaterialPicker(): void {
  const { materialPicker: picker } = state
  const place = drawerBody()
  const dialog = place?.closest('[role="dialog"]')
  if (!picker || !place || !dialog) return
  // Noted before `draw`, which may replace the focused element; its marks then serve to find the
  // successor.
  const focused =
    dialog.contains(document.activeElement) && document.activeElement ? marksOf(document.activeElement) : null
  const title = dialog.querySelector('h2')
  if (title) title.textContent = pickerTitle(picker)
  draw(place, materialContent(picker))
  loadMaterialThumbnails(picker)
  const now = document.activeElement
  // A disabled control counts as lost, since it can't be used with the keyboard.
  const isHeld = now && dialog.contains(now) && !now.matches(':disabled')
  if (focused && !isHeld) {
    const control = controlWith(dialog, focused)
    const target = control && !control.matches(':disabled') ? control : controlWith(dialog, { action: 'close' })
    target?.focus({ preventScroll: true })
  }
}

function loadMaterialThumbnails(picker: MaterialPicker): void {
  const place = drawerBody()
  if (!place || picker.source !== 'library') return
  const token = crypto.randomUUID()
  // Each redraw renews the token, so the loading begun for earlier cards stops and only the latest
  // run draws.
  picker.view = token
  loadThumbnails(place, () => state.materialPicker === picker && picker.view === token)
}

const materialContent = (picker: MaterialPicker): Markup =>
  picker.step === 'type'
    ? purposes()
    : html`<div class="picker material">
    <div class="segments" role="group" aria-label="图片来源">${(['local', 'library'] as const).map(
      source => html`<button type="button" data-action="material-source" data-source="${source}"
        aria-pressed="${String(source === picker.source)}" ${picker.busy && html`disabled`}>${source === 'local' ? '本地图片' : '我的资料'}</button>`,
    )}</div>
    ${
      picker.source === 'local'
        ? localPicture(picker)
        : html`${searchBox('material-search', picker.search)}
      <div class="cards" data-scroll="cards">${materialLibrary(picker)}</div>`
    }
    ${footer(picker)}
  </div>`

const purposes = (): Markup =>
  html`<div class="purposes">${Object.entries(purposeLabels).map(
    ([purpose, label]) => html`<button type="button" class="choice" data-action="material-type" data-type="${purpose}"
      >${icon(purposeIcons[purpose as Purpose], 24)}${label}</button>`,
  )}</div>`

function localPicture({ selected, busy }: MaterialPicker): Markup {
  const shown = selected?.local ? selected : null
  return html`<button type="button" class="upload" data-action="material-local" ${busy && html`disabled`}
      ${shown && html`aria-label="选择图片，已选择${shown.name}"`}>${
        shown
          ? html`<img src="${pictureAddress(shown.dataUrl)}" alt="" />`
          : html`${icon('picture', 24)}<b>选择图片</b>`
      }</button>
    <small class="quiet">PNG、JPG或WebP，10MB以内</small>`
}

/** The list of library pictures. */
function materialLibrary(picker: MaterialPicker): Markup {
  if (picker.loading) return libraryLoading
  if (picker.libraryError) return libraryFailure(picker.libraryError, html`data-action="material-reload"`)
  const { selected, pendingBrandId } = picker
  // The card being loaded wins over the chosen one. Passing the id to `named` keeps that card
  // listed even if its name doesn't match the search.
  const chosenId = pendingBrandId ?? (selected && !selected.local ? selected.brandId : undefined)
  const found = named(state.brandAssets, picker.search, chosenId)
  if (found.length === 0) return html`<div class="face"><p>暂无匹配图片</p></div>`
  return libraryCards(found, {
    choose: 'material-library-image',
    more: 'material-more',
    limit: picker.limit,
    isChosen: ({ id }) => id === chosenId,
    isPending: ({ id }) => id === pendingBrandId,
  })
}

function footer({ role, selected, selectionLoading, selectionError, busy }: MaterialPicker): Markup {
  // Blocks "添加" while a picture is read or added; "取消" stays usable, and the checks after each
  // wait handle the closing.
  const isWaiting = busy || selectionLoading
  return html`<footer class="actions">
    <span class="note ${selectionError && 'trouble'}" role="status">${selectionError || (selectionLoading && '正在读取所选图片…')}</span>
    ${role === 'replacement' && html`<button type="button" class="button outline" data-action="material-back" ${busy && html`disabled`}>上一步</button>`}
    <button type="button" class="button outline" data-action="close">取消</button>
    <button type="button" class="button" data-action="material-commit" ${(!selected || isWaiting) && html`disabled`}
      ${isWaiting && html`aria-busy="true"`}>${isWaiting ? html`<span class="spinner"></span>正在读取…` : '添加'}</button>
  </footer>`
}
