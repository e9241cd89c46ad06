import { Failure } from '#common/failure.ts'
import { placeImageLayer } from '../editor/add-layers.ts'
import { brandImage, changedFailure, freshEntry } from '../pictures/library.ts'
import { markInputsChanged } from '../protocol/inputs.ts'
import type { ImageLayer, Picker } from '../state/records.ts'
import { currentItem, state } from '../state/state.ts'
import { closeDrawer, render, toast } from '../view/index.ts'
import { drawPicker } from './brand-assets.ts'

/** What a library picture of this category is as a layer. */
export const layerRole = (category: string): ImageLayer['role'] =>
  category === 'logo' ? 'Logo' : category === 'qr' ? '二维码' : '图片'

/** Takes a library picture to where the picker was opened for: a poster's layer, or a material of the form. */
export async function selectBrandAsset(brandId: string, role: Picker['role']): Promise<void> {
  if (!brandId) return
  const [scene, item, assets, picker] = [state.route, currentItem(), state.assets, state.picker]
  try {
    const entry = await freshEntry(brandId)
    if (!entry) throw changedFailure()
    const { asset_id: id, name, category } = entry
    const url = await brandImage(id)
    if (state.route !== scene) throw new Failure('页面已切换，请在目标页面重新选择。')
    // Whoever has closed the picker meanwhile has changed their mind.
    if (state.picker !== picker) return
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
    toast((error instanceof Error && error.message) || '图片选择失败')
    // The library was read again: what is gone from it leaves the cards, too.
    if (picker && state.picker === picker) drawPicker()
  }
}
