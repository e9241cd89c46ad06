import type { ArticleDesign } from '../design.ts'
import { articleTheme, themeComponents } from '../themes/index.ts'
import { articleSpacing } from './spacing.ts'

export type Look = ReturnType<typeof lookOf>

/** Everything that draws an article in its theme. */
export function lookOf(theme: number, design?: ArticleDesign | null) {
  const record = articleTheme(theme, design)
  return { record, components: themeComponents(theme, design), spacing: articleSpacing(record) }
}
