import { byFileName } from '#ui/kit/shipped-files.ts'

/** Where each preset's picture is loaded from, by its file's name. */
export const photoEditPresetImages = byFileName(
  import.meta.glob('../../../common/assets/photo-edit/*.webp', { eager: true, query: '?url', import: 'default' }),
)
