import {
  LEGACY_COVER_PICTURES,
  LEGACY_COVER_STYLE_ORDER,
  PURCHASED_COVER_IDS,
} from '#common/creation/cover-pictures.ts'
import { COLOR_GRADE_IDS, stylePackagingIds } from '#common/creation/effects.ts'
import { byFileName } from '#ui/kit/shipped-files.ts'
import type { SettingPictures } from '../model/default-settings.ts'

const files = byFileName(
  import.meta.glob('#common/assets/covers/*.webp', { eager: true, query: '?url', import: 'default' }),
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

const stills = byFileName(
  import.meta.glob('#common/assets/grades/*.webp', { eager: true, query: '?url', import: 'default' }),
)
const examples = byFileName(
  import.meta.glob('#common/assets/styles/*.{mp4,jpg}', { eager: true, query: '?url', import: 'default' }),
)

/** The example still without a colour grade. */
export const COLOR_GRADE_UNGRADED = stills['original.webp']

/** The example still with each colour grade, by the grade's number. */
export const COLOR_GRADE_PREVIEWS: ReadonlyMap<number, string> = new Map(
  COLOR_GRADE_IDS.flatMap(grade => {
    const still = stills[`${grade}.webp`]
    return still ? [[grade, still]] : []
  }),
)

export type StyleSample = { video: string; poster: string }

/** The example of each built-in style, by the style's name. */
export const STYLE_PACKAGING_PREVIEWS: ReadonlyMap<string, StyleSample> = new Map(
  [...stylePackagingIds].flatMap(([name, id]) => {
    const [video, poster] = [examples[`${id}.mp4`], examples[`${id}.jpg`]]
    return video && poster ? [[name, { video, poster }]] : []
  }),
)

/** The examples of covers, grades and styles that come with the program. */
export const settingPictures: SettingPictures = {
  styleCovers: new Map([...LEGACY_COVER_EXAMPLES].map(([style, { image }]) => [style, image])),
  templateCovers: PURCHASED_COVER_PREVIEWS,
  grades: COLOR_GRADE_PREVIEWS,
  ungraded: COLOR_GRADE_UNGRADED,
  styles: STYLE_PACKAGING_PREVIEWS,
}
