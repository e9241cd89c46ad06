/*
 * Connects the action and input names in the markup to the code of two drawers, the library picker
 * and the material picker. A handler gets the data of the used control and either passes it to a
 * picker module or changes the picker record in `state` and redraws from it. Values such as `role`
 * and `type` are cast without a check, so the markup has to supply valid ones.
 */
import type { PosterMaterialRole } from '#common/posters/orders.ts'
import { addImage } from '../editor/add-layers.ts'
import { upload } from '../pictures/upload.ts'
import type { MaterialPicker, Picker } from '../state/records.ts'
import type { Purpose } from '../state/scenes.ts'
import { state } from '../state/state.ts'
import { type Actions, closeDrawer, type Entries } from '../view/index.ts'
import { drawPicker, layerRole, openAssetPicker, selectBrandAsset } from './brand-assets.ts'
import { PAGE } from './library-list.ts'
import './pickers.css'
import { tellHost } from '../host.ts'
import {
  backToType,
  chooseMaterialBrand,
  chooseMaterialLocal,
  chooseType,
  commitMaterial,
  drawMaterialPicker,
  materialCatalog,
  materialSource,
  openMaterialPicker,
} from './material-picker.ts'

/** Changes the open library picker and redraws it. */
function withPicker(change: (picker: Picker) => void): void {
  if (!state.picker) return
  change(state.picker)
  drawPicker()
}
function withMaterialPicker(change: (picker: MaterialPicker) => void): void {
  if (!state.materialPicker) return
  change(state.materialPicker)
  drawMaterialPicker()
}

export const pickerActions: Actions = {
  'asset-picker': ({ role, category }) => openAssetPicker(role as Picker['role'], category),
  'picker-category': ({ category = 'all' }) => withPicker(picker => Object.assign(picker, { category, limit: PAGE })),
  'pick-asset': async ({ id = '' }, card) => {
    // Holds on to the picker of this click, since `state.picker` may be another one by the end of
    // the wait.
    const { picker } = state
    if (!picker) return
    // Enables the card of an earlier choice, to which the user may return.
    drawPicker()
    // `aria-disabled` instead of `disabled`, which would lose the focus.
    card.ariaDisabled = 'true'
    await selectBrandAsset(id, picker)
    card.ariaDisabled = null
  },
  'picker-upload': () => {
    const { picker } = state
    if (!picker) return
    // `picker` was read before, so its role and category stay available after closing. The role
    // 'layer' adds an image; other roles go to `upload`.
    closeDrawer()
    return picker.role === 'layer' ? addImage(layerRole(picker.category)) : upload(picker.role)
  },
  'open-library': () => {
    if (!state.picker) return
    const { role, category } = state.picker
    // Keeps role and category, but neither search nor limit.
    state.returnPicker = { role, category }
    closeDrawer()
    tellHost({ type: 'open-library', category })
  },
  'picker-more': () => withPicker(picker => (picker.limit += PAGE)),

  'material-picker': ({ role }) => openMaterialPicker(role as PosterMaterialRole | 'replacement'),
  'material-type': ({ type }) => chooseType(type as Purpose),
  'material-source': ({ source }) => materialSource(source as MaterialPicker['source']),
  'material-reload': () => (state.materialPicker ? materialCatalog(state.materialPicker) : undefined),
  'material-local': chooseMaterialLocal,
  'material-library-image': ({ id = '' }) => chooseMaterialBrand(id),
  'material-more': () => withMaterialPicker(picker => (picker.limit += PAGE)),
  'material-back': backToType,
  'material-commit': commitMaterial,
}

export const pickerEntries: Entries = {
  'asset-search': { input: ({ value }) => withPicker(picker => (picker.search = value)) },
  'material-search': {
    // A new search goes back to the first 48 cards: a limit raised to 144 by two uses of
    // 'material-more' becomes 48 again.
    input: ({ value }) => withMaterialPicker(picker => Object.assign(picker, { search: value, limit: PAGE })),
  },
}
