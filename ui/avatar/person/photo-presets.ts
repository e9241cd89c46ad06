import { photoPresets } from '#common/creation/photo-presets.ts'
import { byFileName } from '#ui/kit/shipped-files.ts'
import { digests } from './photo-digests.ts'

type PhotoEditPreset = {
  /** The cloud's id of the material. */
  id: string
  kind: 'outfit' | 'background'
  name: string
  /** The trades that it suits. */
  industries: string
  file: string
  /** SHA-256 of the picture. */
  sha256: string
  gender?: 'male' | 'female'
  category?: 'fashion'
}

/** The ready-made outfits and backgrounds, with their pictures. */
export const photoEditPresets: { version: 3; items: readonly PhotoEditPreset[] } = {
  version: 3,
  items: photoPresets.map(preset => ({ ...preset, file: `${preset.id}.webp`, sha256: digests[preset.id] })),
}

/** The URL of each preset's picture, by file name. */
export const photoEditPresetImages = byFileName(
  import.meta.glob('../../../common/assets/photo-edit/*.webp', { eager: true, query: '?url', import: 'default' }),
)
