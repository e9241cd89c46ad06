/*
 * Shows the library's pictures in a drawer, narrowed by category and search, and puts the chosen
 * one where the picker was opened for. The picker object in the shared state holds the filters and
 * also serves as identity: work that finishes after another picker has replaced it is dropped. Two
 * random tokens in it do the same on a smaller scale, one for each drawing of the cards and one
 * for each choice.
 */
import { Failure, messageOf } from '#common/failure.ts'
import { placeImageLayer } from '../editor/add-layers.ts'
import { brandImage, changedFailure, freshEntry, readLibrary } from '../pictures/library.ts'
import type { ImageLayer, Picker } from '../state/records.ts'
import { currentItem, layers, markInputsChanged, state } from '../state/state.ts'
import { closeDrawer, draw, drawerBody, html, icon, type Markup, openDrawer, render, toast } from '../view/index.ts'
import { libraryCards, libraryFailure, libraryLoading, loadThumbnails, named, PAGE, searchBox } from './library-list.ts'

/** "从我的资料选择": picks a picture of the user's library as a layer in the editor or a material in the form. */

const categories = {
  all: '全部',
  logo: 'Logo',
  ip: 'IP形象',
  product: '产品图',
  store: '门店图',
  qr: '二维码',
  other: '其它图片',
} as const
/**
 * Labels on the cards, apart from those of the category buttons: a product is 商品图 here but 产品图
 * there. A category that isn't listed, such as `other`, is shown as 图片.
 */
const words: Record<string, string> = { logo: 'Logo', ip: 'IP形象', qr: '二维码', product: '商品图', store: '门店图' }

export async function openAssetPicker(role: Picker['role'], category = 'all'): Promise<void> {
  const picker: Picker = { role, category, search: '', limit: PAGE, viewToken: '', selectionRequest: '' }
  openDrawer('从我的资料选择', libraryLoading)
  state.materialPicker = null
  state.picker = picker
  try {
    const assets = await readLibrary()
    // Compared by identity, so even a second picker with the same role and category makes this one
    // stale.
    if (state.picker !== picker) return
    state.brandAssets = assets
    drawPicker()
  } catch (error) {
    const place = drawerBody()
    if (state.picker === picker && place)
      draw(place, libraryFailure(messageOf(error), html`data-action="asset-picker" data-role="${picker.role}"`))
  }
}

/** Redraws the open picker. */
export function drawPicker(): void {
  const { picker } = state
  const place = drawerBody()
  if (!picker || !place) return
  // Each drawing gets its own token, so the check given to the thumbnail loader turns false as
  // soon as the cards are drawn again, even for the same picker.
  const token = crypto.randomUUID()
  picker.viewToken = token
  draw(place, content(picker))
  loadThumbnails(place, () => state.picker === picker && picker.viewToken === token)
}

function content(picker: Picker): Markup {
  const inCategory = state.brandAssets.filter(
    ({ category }) => picker.category === 'all' || picker.category === category,
  )
  const found = named(inCategory, picker.search)
  return html`<div class="picker">
    <div class="choices categories" role="group" aria-label="图片分类">${Object.entries(categories).map(
      ([id, label]) => html`<button type="button" class="choice" data-action="picker-category" data-category="${id}"
        aria-pressed="${String(id === picker.category)}">${label}</button>`,
    )}</div>
    ${searchBox('asset-search', picker.search)}
    <div class="cards" data-scroll="cards">${
      found.length > 0
        ? libraryCards(found, {
            choose: 'pick-asset',
            more: 'picker-more',
            limit: picker.limit,
            isChosen: ({ asset_id }) => isInUse(picker.role, asset_id),
            note: ({ category }) => words[category] ?? '图片',
          })
        : nothing(picker.search ? '没有找到匹配素材' : '暂无素材')
    }</div>
    <div class="actions"><button type="button" class="button outline" data-action="picker-upload">${icon('upload')}从本机上传</button></div>
  </div>`
}

const nothing = (text: string): Markup =>
  html`<div class="face"><p>${text}</p><button type="button" class="button secondary" data-action="open-library">打开我的资料</button></div>`

/**
 * A layer picture counts as used if any layer comes from it; every other role holds a single
 * material, so only that one is compared.
 */
const isInUse = (role: Picker['role'], assetId: string): boolean =>
  role === 'layer'
    ? layers().some(layer => layer.type === 'image' && layer.sourceAssetId === assetId)
    : state.assets[role]?.id === assetId

/** The layer role for a library picture of this category. */
export const layerRole = (category: string): ImageLayer['role'] =>
  category === 'logo' ? 'Logo' : category === 'qr' ? '二维码' : '图片'

/** Uses the chosen picture as a layer or a material, depending on where the picker was opened. The last choice counts. */
export async function selectBrandAsset(brandId: string, picker: Picker): Promise<void> {
  if (!brandId) return
  // Read before the first wait, so that the picture goes to the poster and the materials that were
  // current when the user chose, whatever is shown later.
  const [scene, item, assets, { role }] = [state.route, currentItem(), state.assets, picker]
  const token = crypto.randomUUID()
  // If A is chosen and then B, B's token replaces A's, and A stops at the comparison below even if
  // it loads last.
  picker.selectionRequest = token
  try {
    const entry = await freshEntry(brandId)
    if (!entry) throw changedFailure()
    const { asset_id: id, name, category } = entry
    const url = await brandImage(id)
    // Tested before the silent return below, so that a user who has changed the scene gets a
    // message even though the picker is gone.
    if (state.route !== scene) throw new Failure('页面已切换，请在目标页面重新选择。')
    // The picker was closed or another picture chosen meanwhile: this choice is cancelled.
    if (state.picker !== picker || picker.selectionRequest !== token) return
    // The drawer closes only after the layer has been placed; if that fails, the error is reported
    // and the picker stays.
    if (role === 'layer') {
      await placeImageLayer(item, layerRole(category), name, url, id)
      closeDrawer()
      return
    }
    assets[role] = { id, name, kind: 'brand_image', url }
    markInputsChanged(scene, true)
    render()
    closeDrawer()
    toast('已选择品牌图片资产。')
  } catch (error) {
    // A choice that a later one has replaced fails silently, as its message would seem to concern
    // the later one.
    if (picker.selectionRequest !== token) return
    toast((error instanceof Error && error.message) || '图片选择失败')
    // The library has been reloaded: removes the cards of deleted pictures.
    if (state.picker === picker) drawPicker()
  }
}
