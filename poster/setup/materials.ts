/*
 * Shows the picture slots of the form and the drawer in which additional pictures are added. A
 * slot has three looks: the picture with its buttons, an invitation to choose one, or a spinner
 * while a picture is being read. Which slots appear and which are marked as required follows from
 * the route, the product mode and the chosen angles. Nothing is changed here: the buttons name an
 * action and a role, and the handlers find the material by them.
 */
import type { PosterAngle, PosterMaterialRole } from '#common/posters/orders.ts'
import { uploadMark } from '../pictures/upload.ts'
import type { Material } from '../state/records.ts'
import { angleLabels, materialLabels, posterAngles } from '../state/scenes.ts'
import { draft, state } from '../state/state.ts'
import { html, icon, type Markup, openDrawer, pictureAddress } from '../view/index.ts'
import { dropDown, must, troubleAt } from './controls.ts'
import type { drawings } from './drawings.ts'

/** The additional pictures of a product, in display order. */
const extraRoles = ['front', 'side', 'back', 'top', 'detail', 'person'] as const
/**
 * Replacement pictures form a list rather than one entry per role in `state.assets`. The extra
 * name lets them share the reading state and the empty slot with the other roles.
 */
type Role = PosterMaterialRole | 'replacement'

/**
 * The mark is made from the route and the role, so the answer concerns the scene that is shown.
 */
export const isReading = (role: Role) => state.uploads.has(uploadMark(state.route, role))

/** Whether the chosen angles include this side, which requires a photograph. */
const isWantedSide = (role: PosterMaterialRole) =>
  state.route === 'product' &&
  ['angles', 'bundle'].includes(state.mode) &&
  ['side', 'back', 'top'].includes(role) &&
  Boolean(draft().angles?.includes(role as PosterAngle))

/**
 * This only decides whether the slot gets the asterisk. A side view becomes required as soon as
 * its angle is ticked in the angles or bundle mode, and stops being so when it is unticked.
 */
const isRequired = (role: PosterMaterialRole) =>
  (role === 'product' && state.route === 'product') ||
  (role === 'reference' && state.route === 'remake') ||
  isWantedSide(role)

/**
 * `show` and `remove` are action names, and `marks` holds the attributes that tell these actions
 * which picture is meant. Both buttons carry the same marks.
 */
type Tile = { label: string; show: string; remove: string; marks: Markup; number?: number }

/** A material's picture, with buttons to enlarge and to delete it. */
export const imageTile = ({ url }: Material, { label, show, remove, marks, number }: Tile): Markup =>
  html`<div class="tile">
    <button type="button" class="picture" data-action="${show}" ${marks} aria-label="放大查看${label}"
      ><img src="${pictureAddress(url)}" alt="" /></button>
    ${number && html`<span class="badge">图片${number}</span>`}
    <button type="button" class="tool" data-action="${remove}" ${marks} aria-label="删除${label}" title="删除">${icon('close')}</button>
  </div>`

/** The content of an empty slot: its label, or a spinner while the picture is being read. */
export const emptyPlace = (role: Role, invitation: Markup): Markup =>
  isReading(role) ? html`<span class="spinner"></span><b>正在读取…</b>` : invitation

type Look = { drawing?: (typeof drawings)[keyof typeof drawings]; caption?: string }

/** The slot of a material: shows the picture, or opens the picker if it is empty. */
export function asset(role: PosterMaterialRole, label: string, { drawing, caption }: Look = {}): Markup {
  // The picture takes precedence over the spinner, so a slot that already has a picture keeps
  // showing it while another is being read.
  const material = state.assets[role]
  // A front picture can stand in for the product picture, so the empty product slot then shows no
  // error. For other roles an empty slot simply counts as missing.
  const isMissing = !material && !(role === 'product' && state.assets.front)
  // Errors of slots use the role with the prefix `asset-` as their place, which keeps them apart
  // from errors of draft fields.
  const trouble = isMissing && troubleAt(`asset-${role}`)
  const marks = html`data-role="${role}"`
  return html`<div class="slot" data-key="asset-${role}" data-slot="${role}">
    ${
      material
        ? imageTile(material, {
            label,
            marks,
            show: 'preview-asset',
            remove: 'remove-asset',
            number: state.route === 'remake' && role === 'reference' ? 1 : undefined,
          })
        : html`<button type="button" class="upload" data-action="material-picker" ${marks} ${isReading(role) && html`disabled`}>
            ${emptyPlace(role, html`${drawing ?? icon('picture', 24)}<b>选择${label}${isRequired(role) && html`&NoBreak;${must}`}</b>`)}
          </button>`
    }
    ${material && caption && html`<small class="quiet">${caption}</small>`}
    ${material && role === 'product' && state.route === 'product' && visibleAngle(material)}
    ${trouble && html`<small class="trouble" role="alert">${trouble}</small>`}
  </div>`
}

/**
 * An empty value means that no angle is stated. The `data-input` value ties the box to the entry
 * that writes the choice into the material's `view`, and the role tells that entry which material
 * to change.
 */
const visibleAngle = ({ view }: Material): Markup =>
  html`<div class="field">
    <label for="view-product">图片可见角度</label>
    ${dropDown(html`id="view-product" data-input="material-view" data-role="product"`, view ?? '', [
      ['', '未标注'],
      ...posterAngles.map(angle => [angle, angleLabels[angle]] as const),
    ])}
  </div>`

/** The slots of additional pictures: those present, and those that the chosen angles need. */
export function extraMaterials(): Markup {
  // With only a detail picture present and the side angle ticked in the angles mode, the side and
  // detail slots appear, in the order of `extraRoles`. Front, detail and person slots appear only
  // once they have a picture, which is added through the drawer.
  const shown = extraRoles.filter(role => state.assets[role] || isWantedSide(role))
  return html`<div class="extras">
    ${shown.map(role => asset(role, materialLabels[role], { caption: materialLabels[role] }))}
    <div class="slot" data-key="add">
      <button type="button" class="upload" data-action="add-material">${icon('plus', 24)}<b>补充其它素材</b></button>
    </div>
  </div>`
}

/** The button that opens the picture library for the role. */
const brandSelect = (role: PosterMaterialRole): Markup =>
  html`<button type="button" class="button outline sm" data-action="asset-picker" data-role="${role}"
    ${isReading(role) && html`disabled`}>${icon('library')}从我的资料选择</button>`

/** Opens the dialog with all additional pictures. */
export const openExtraMaterials = (): void =>
  openDrawer(
    '补充素材',
    html`<div class="extra-roles">${extraRoles.map(
      role => html`<section aria-label="${materialLabels[role]}">
        <span class="picture">${state.assets[role] ? html`<img src="${pictureAddress(state.assets[role].url)}" alt="" />` : icon('picture', 20)}</span>
        <h3>${materialLabels[role]}</h3>
        <div class="beside">
          <button type="button" class="button outline sm" data-action="upload" data-role="${role}"
            ${isReading(role) && html`disabled`}>${icon('upload')}上传图片</button>
          ${brandSelect(role)}
        </div>
      </section>`,
    )}</div>`,
  )
