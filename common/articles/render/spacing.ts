import type { ThemeRenderRecord } from '../themes/index.ts'

/** The distances of a theme that its headings and plain lists share, as CSS declarations. */
export function articleSpacing({ paragraph, heading }: ThemeRenderRecord) {
  const inset = /margin:0 (\S+) /.exec(paragraph)?.[1] ?? '12px'
  const margin = /(?:style="|;)\s*margin:([^;"]*)/.exec(heading)?.[1] ?? '18px 0 12px'
  return {
    heading: `margin:${margin};line-height:1.4`,
    list: `padding-left:1.5em;margin:0.5em ${inset} 1em;line-height:1.9`,
    item: 'margin-bottom:0.3em',
  }
}

/** What `text-align` is to the headings that are rows, in which it moves nothing. */
export const justified: Readonly<Record<string, string>> = {
  left: 'flex-start',
  center: 'center',
  right: 'flex-end',
  justify: 'flex-start',
}
