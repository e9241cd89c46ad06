/*
 * Turns the record of the open material picker into the drawer's title and content.
 * `drawMaterialPicker` reads the record from `state`, renders everything anew, starts the
 * thumbnails and then repairs the focus. The markup carries only action names and data, so clicks
 * reach the picker through handlers that change the record and ask for another redraw. Apart from
 * the token in `view`, nothing here writes to the record.
 */
import type { MaterialPicker } from '../../state/records.ts'
import { type Purpose, purposeLabels } from '../../state/scenes.ts'
import { state } from '../../state/state.ts'
import {
  controlWith,
  draw,
  drawerBody,
  html,
  type IconName,
  icon,
  type Markup,
  marksOf,
  pictureAddress,
} from '../../view/index.ts'
import { libraryCards, libraryFailure, libraryLoading, loadThumbnails, named } from '../library-list.ts'
import { searchBox } from '../search-box.ts'

export const pickerTitle = ({ role, step, purpose }: MaterialPicker): string => {
  // The purpose appears only in the step 'image', as it may still be set after a return to the
  // types.
  if (step === 'image' && purpose) return `选择${purposeLabels[purpose]}图片`
  return role === 'replacement' ? '添加替换素材' : '选择图片'
}

/**
 * The `Record` type makes a new purpose without an icon a type error.
 */
const purposeIcons: Record<Purpose, IconName> = {
  product: 'product',
  person: 'user',
  outfit: 'outfit',
  background: 'scene',
  prop: 'prop',
  other: 'other',
}

/** Draws the open picker again. Whoever uses the keyboard stays where they are. */
export function drawMaterialPicker(): void {
  const { materialPicker: picker } = state
  const place = drawerBody()
  const dialog = place?.closest('[role="dialog"]')
  // Without an open dialog there is nothing to draw; changes to the record still count for the
  // next redraw.
  if (!picker || !place || !dialog) return
  const focused =
    dialog.contains(document.activeElement) && document.activeElement ? marksOf(document.activeElement) : null
  const title = dialog.querySelector('h2')
  // The heading is set separately because `draw` fills only the drawer's body.
  if (title) title.textContent = pickerTitle(picker)
  draw(place, materialContent(picker))
  loadMaterialThumbnails(picker)
  const now = document.activeElement
  const isHeld = now && dialog.contains(now) && !now.matches(':disabled')
  if (focused && !isHeld) {
    // Example: pressing "添加" sets `busy`, which disables that button. It is found again by its
    // marks but can't take the focus, so the close control gets it and the keyboard stays inside
    // the dialog.
    const control = controlWith(dialog, focused)
    const target = control && !control.matches(':disabled') ? control : controlWith(dialog, { action: 'close' })
    target?.focus({ preventScroll: true })
  }
}

function loadMaterialThumbnails(picker: MaterialPicker): void {
  const place = drawerBody()
  if (!place || picker.source !== 'library') return
  const token = crypto.randomUUID()
  // Replaces the token of the previous redraw, whose remaining thumbnails are then skipped.
  picker.view = token
  loadThumbnails(place, () => state.materialPicker === picker && picker.view === token)
}

/**
 * The step 'type' has neither source buttons nor footer; choosing a type leads on.
 */
export const materialContent = (picker: MaterialPicker): Markup =>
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
  // A library selection isn't shown here, so the button then invites to choose a file.
  const shown = selected?.local ? selected : null
  return html`<button type="button" class="upload" data-action="material-local" ${busy && html`disabled`}
      ${shown && html`aria-label="选择图片，已选择${shown.name}"`}>${
        shown
          ? html`<img src="${pictureAddress(shown.dataUrl)}" alt="" />`
          : html`${icon('picture', 24)}<b>选择图片</b>`
      }</button>
    <small class="quiet">PNG、JPG或WebP，10MB以内</small>`
}

/** The library's part of the picker. */
function materialLibrary(picker: MaterialPicker): Markup {
  // The order matters: loading hides an old list, and an error comes before the message for no
  // matches, which would otherwise appear after a failed first load.
  if (picker.loading) return libraryLoading
  if (picker.libraryError) return libraryFailure(picker.libraryError, html`data-action="material-reload"`)
  const found = named(state.brandAssets, picker.search)
  if (found.length === 0) return html`<div class="face"><p>暂无匹配图片</p></div>`
  const { selected, pendingBrandId } = picker
  // A pending card takes precedence, so the mark moves at the click and not when the picture
  // arrives. Null matches no card.
  const chosenId = pendingBrandId ?? (selected && !selected.local ? selected.brandId : null)
  return libraryCards(found, {
    choose: 'material-library-image',
    more: 'material-more',
    limit: picker.limit,
    // `libraryCards` also uses this to show a chosen match beyond the limit: with 48 cards, one at
    // index 60 appears as the 49th.
    isChosen: ({ id }) => id === chosenId,
    isPending: ({ id }) => id === pendingBrandId,
  })
}

function footer({ role, selected, selectionLoading, selectionError, busy }: MaterialPicker): Markup {
  // Either kind of waiting disables "添加" and shows the spinner, but only `busy` disables "上一步":
  // going back may cancel a loading picture, not a running commit.
  const isWaiting = busy || selectionLoading
  return html`<footer class="actions">
    <span class="note ${selectionError && 'trouble'}" role="status">${selectionError || (selectionLoading && '正在读取所选图片…')}</span>
    ${role === 'replacement' && html`<button type="button" class="button outline" data-action="material-back" ${busy && html`disabled`}>上一步</button>`}
    <button type="button" class="button outline" data-action="close">取消</button>
    <button type="button" class="button" data-action="material-commit" ${(!selected || isWaiting) && html`disabled`}
      ${isWaiting && html`aria-busy="true"`}>${isWaiting ? html`<span class="spinner"></span>正在读取…` : '添加'}</button>
  </footer>`
}
