/** The parts of packaging that other folders import: the effects for the one-click dialog, the brand images for the posters. */

export { BrandImageManager } from './brand-images/brand-image-manager.tsx'
export { StylePreviewTile } from './cover/style-preview-tile.tsx'
export { EffectPickerDialog, type EffectPickerType } from './effects/effect-picker-dialog.tsx'
export { QuickEffectRow } from './effects/quick-effect-row.tsx'
export { StylePreviewVideo } from './effects/style/previews.tsx'
export { STYLE_PACKAGING_NAMES, useCustomStyles } from './effects/style/styles.ts'
