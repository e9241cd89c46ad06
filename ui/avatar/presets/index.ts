export { photoEditPresetImages } from './pictures.ts'
export { type PhotoEditPreset, photoEditPresets } from './presets.ts'
