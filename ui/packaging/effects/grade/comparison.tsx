import { COLOR_GRADE_IDS, colorGradeLabel, gradeNumberOf, gradeValue } from '#common/creation/effects.ts'
import { COLOR_GRADE_PREVIEWS, COLOR_GRADE_UNGRADED } from '#ui/creation/settings/effect-pictures.ts'
import { LazyPicture } from '#ui/kit/parts/index.ts'
import './grade.css'

/** All grades as drafts keep them, in the order in which they are offered. */
export const COLOR_GRADE_VALUES = COLOR_GRADE_IDS.map(gradeValue)

export const gradeStill = (value: string) => COLOR_GRADE_PREVIEWS.get(gradeNumberOf(value) ?? 0)

type HalvesProps = { value: string; before: string; after: string }

const Halves = ({ value, before, after }: HalvesProps) => (
  <>
    <span>
      <LazyPicture src={COLOR_GRADE_UNGRADED} alt={before} />
      <span className="badge">原图</span>
    </span>
    <span>
      <LazyPicture src={gradeStill(value)} alt={after} />
      <span className="badge">调色</span>
    </span>
  </>
)

/** A grade's still beside the ungraded one, both whole. */
export function GradeCompareView({ value }: { value: string }) {
  const label = colorGradeLabel(value)
  return (
    <figure className="grade-halves whole" aria-label={`${label}原图与调色对比`}>
      <Halves value={value} before="原图" after={`${label}调色效果`} />
    </figure>
  )
}

/** The same at the size of a tile, for the grade at this place of the list. */
export function GradeComparisonTile({ index }: { index: number }) {
  const value = COLOR_GRADE_VALUES[index]
  if (!value) return null
  return (
    <span className="grade-halves tile">
      <Halves value={value} before={`${value}原图`} after={`${value}调色效果`} />
    </span>
  )
}
