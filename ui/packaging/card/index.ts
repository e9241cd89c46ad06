/** The frame that the cards of all effects share. Tiles are the kit's `MediaCard`s. */
export { AssetPreview } from './asset-preview.tsx'
export { EffectChoiceCard, EffectSection, EffectSwitchRow, PreviewUnavailable } from './frame.tsx'
