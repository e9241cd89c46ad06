import { LEGACY_COVER_STYLE_ORDER } from '#common/creation/cover-pictures.ts'
import type { CoverListing, LegacyCoverTemplate, StaticCoverTemplate } from '#common/creation/templates.ts'
import { coverTemplateDisplayName } from '#ui/creation/model/templates/cover-names.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { LEGACY_COVER_EXAMPLES, PURCHASED_COVER_PREVIEWS } from '#ui/creation/settings/pictures.ts'

/** A cover that can be chosen: a numbered style or a template. */
export type CoverChoice = {
  key: string
  name: string
  src?: string
  sha256?: string
  /** The newest URL of the picture, while `src` is one that was loaded before. */
  refreshSrc?: string
  fallback?: string
  featured?: boolean
  categories?: readonly string[]
} & ({ legacy: number; template?: undefined } | { template: StaticCoverTemplate; legacy?: undefined })

const styleKey = (style: number) => `style-${style}`
const styleName = (style: number) => `风格 ${style}`
const builtInStyles = LEGACY_COVER_STYLE_ORDER.map(id => ({ id, name: styleName(id) }))

const listed = (entry: CoverListing, shipped: string | undefined) => ({
  src: entry.preview_url ?? shipped,
  sha256: entry.preview_sha256,
  refreshSrc: entry.preview_refresh_url,
  fallback: shipped,
  featured: entry.featured,
  categories: entry.categories,
})

/** Every cover of the catalogue, the numbered styles first. */
export const buildCoverChoices = (
  templates: readonly StaticCoverTemplate[],
  legacy: readonly LegacyCoverTemplate[] = builtInStyles,
): CoverChoice[] => [
  ...legacy.map(style => ({
    key: styleKey(style.id),
    name: style.name,
    legacy: style.id,
    ...listed(style, LEGACY_COVER_EXAMPLES.get(style.id)?.image),
  })),
  ...templates.map(template => ({
    key: template.id,
    name: coverTemplateDisplayName(template.id, template.name),
    template,
    ...listed(template, PURCHASED_COVER_PREVIEWS.get(template.id)),
  })),
]

/** The key of the current choice. */
export const currentChoiceKey = ({ coverRecipe, coverStyle }: WorkflowState) => coverRecipe || styleKey(coverStyle)

export function currentChoiceName(state: WorkflowState, choices: readonly CoverChoice[]): string {
  const { coverRecipe, coverStyle, coverInputSchema } = state
  if (coverRecipe) return coverTemplateDisplayName(coverRecipe, coverInputSchema?.name)
  return choices.find(({ legacy }) => legacy === coverStyle)?.name ?? styleName(coverStyle)
}

/** An empty `category` matches all. */
export type CoverFilter = { query: string; category: string; featuredOnly: boolean }

export const categoriesOf = (choices: readonly CoverChoice[]): string[] =>
  [...new Set(choices.flatMap(({ categories = [] }) => categories))].sort()

export const filterChoices = (choices: readonly CoverChoice[], { query, category, featuredOnly }: CoverFilter) =>
  choices.filter(
    ({ name, categories, featured }) =>
      name.includes(query.trim()) && (!category || categories?.includes(category)) && (!featuredOnly || featured),
  )

/** In pixels; the style sheet uses the same values. */
export const GRID = { margin: 22, gap: 10, name: 48, border: 1 }

type GridView = { width: number; height: number; offset: number }

/** The rows of a virtualised grid of 3:4 cards that are rendered: those in view, and one more at either end. */
export function gridWindow(count: number, { width, height, offset }: GridView) {
  const { gap, name, border } = GRID
  const columns = width >= 620 ? 6 : width >= 420 ? 4 : 3
  const pictureWidth = (width - gap * (columns - 1)) / columns - 2 * border
  const rowHeight = Math.max(0, (pictureWidth * 4) / 3) + 2 * border + name + gap
  const rows = Math.ceil(count / columns)
  const first = Math.max(0, Math.floor(offset / rowHeight) - 1)
  const end = Math.min(rows, Math.ceil((offset + height) / rowHeight) + 1)
  return { columns, rowHeight, rows, first, end }
}
