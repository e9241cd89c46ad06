import { COLOR_GRADE_IDS, stylePackagingIds } from '#common/creation/effects.ts'
import { byFileName } from '#ui/kit/shipped-files.ts'

const stills = byFileName(
  import.meta.glob('../../../common/assets/grades/*.webp', { eager: true, query: '?url', import: 'default' }),
)
const examples = byFileName(
  import.meta.glob('../../../common/assets/styles/*.{mp4,jpg}', { eager: true, query: '?url', import: 'default' }),
)

/** The still that all grades are shown on, as it was filmed. */
export const COLOR_GRADE_UNGRADED = stills['original.webp']

/** That still through each grade, by the grade's number. */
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
