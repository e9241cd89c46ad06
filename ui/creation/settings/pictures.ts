import type { SettingPictures } from '../model/settings/choices.ts'
import { LEGACY_COVER_EXAMPLES, PURCHASED_COVER_PREVIEWS } from './cover-pictures.ts'
import { COLOR_GRADE_PREVIEWS, COLOR_GRADE_UNGRADED, STYLE_PACKAGING_PREVIEWS } from './effect-pictures.ts'

/** The examples of covers, grades and styles that come with the program. */
export const settingPictures: SettingPictures = {
  styleCovers: new Map([...LEGACY_COVER_EXAMPLES].map(([style, { image }]) => [style, image])),
  templateCovers: PURCHASED_COVER_PREVIEWS,
  grades: COLOR_GRADE_PREVIEWS,
  ungraded: COLOR_GRADE_UNGRADED,
  styles: STYLE_PACKAGING_PREVIEWS,
}
