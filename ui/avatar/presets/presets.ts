import { photoPresets } from '#common/creation/photo-presets.ts'
import { digests } from './digests.ts'

export type PhotoEditPreset = {
  /** What the cloud knows the material by. */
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

/** The ready-made clothes and places with their pictures. */
export const photoEditPresets: { version: 3; items: readonly PhotoEditPreset[] } = {
  version: 3,
  items: photoPresets.map(preset => ({ ...preset, file: `${preset.id}.webp`, sha256: digests[preset.id] })),
}
