export { photoEditPresetImages } from './library/pictures.ts'
export { type PhotoEditPreset, photoEditPresets } from './library/presets.ts'
