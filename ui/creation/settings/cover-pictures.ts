import {
  LEGACY_COVER_PICTURES,
  LEGACY_COVER_STYLE_ORDER,
  PURCHASED_COVER_IDS,
} from '#common/creation/cover-pictures.ts'
import { byFileName } from '#ui/kit/shipped-files.ts'

const files = byFileName(
  import.meta.glob('../../../common/assets/covers/*.webp', { eager: true, query: '?url', import: 'default' }),
)

/** The shipped example of each numbered cover style. */
export const LEGACY_COVER_EXAMPLES: ReadonlyMap<number, { image: string; label: string }> = new Map(
  LEGACY_COVER_STYLE_ORDER.map(style => {
    const { file, label } = LEGACY_COVER_PICTURES[style]
    return [style, { image: files[`${file}.webp`] ?? '', label }]
  }),
)

/** The shipped preview of a cover template, by the template's id. */
export const PURCHASED_COVER_PREVIEWS: ReadonlyMap<string, string> = new Map(
  PURCHASED_COVER_IDS.map(id => [id, files[`${id}.webp`] ?? '']),
)
