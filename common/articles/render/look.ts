import type { ArticleDesign } from '../design.ts'
import { articleTheme, type ThemeRenderRecord, themeComponents } from '../themes/index.ts'

/** The margins that the theme's headings and plain lists share, as CSS declarations. */
export function articleSpacing({ paragraph, heading }: ThemeRenderRecord) {
  const inset = /margin:0 (\S+) /.exec(paragraph)?.[1] ?? '12px'
  const margin = /(?:style="|;)\s*margin:([^;"]*)/.exec(heading)?.[1] ?? '18px 0 12px'
  return {
    heading: `margin:${margin};line-height:1.4`,
    list: `padding-left:1.5em;margin:0.5em ${inset} 1em;line-height:1.9`,
    item: 'margin-bottom:0.3em',
  }
}

/** `justify-content` for each `text-align`: headings drawn as flex rows ignore `text-align`. */
export const justified: Readonly<Record<string, string>> = {
  left: 'flex-start',
  center: 'center',
  right: 'flex-end',
  justify: 'flex-start',
}

export type Look = ReturnType<typeof lookOf>

/** All styles of an article's theme. */
export function lookOf(theme: number, design?: ArticleDesign | null) {
  const record = articleTheme(theme, design)
  return { record, components: themeComponents(theme, design), spacing: articleSpacing(record) }
}

/** Fills the `{{PLACEHOLDERS}}` of a template in one pass, so that inserted text is never taken for a placeholder. */
export const fill = (template: string, values: Record<string, string>) =>
  template.replace(/\{\{([A-Z]+)\}\}/g, (place, name: string) => values[name] ?? place)
