/// <reference types="vite/types/importMeta.d.ts" />

/**
 * The functions that run inside pages, as text. Their files are checked against the page's globals (see ui/tsconfig.json),
 * so this side imports them in a way that the compiler doesn't follow. Each refers to nothing outside itself:
 * bundling and minifying leave it whole.
 */
const functions = import.meta.glob<() => void>('./page/*.ts', { eager: true, import: 'default' })

export type PageScript =
  | 'apart-view'
  | 'asked-boxes'
  | 'copy-content'
  | 'crossing'
  | 'every-frame'
  | 'isolated-world'
  | 'message-boxes'
  | 'page-world'
  | 'parcels'
  | 'pick-files'
  | 'quiet-links'
  | 'recode-picture'
  | 'view-frame'
  | 'view-places'
  | 'window-frame'

export const scriptOf = (name: PageScript): string => `(${functions[`./page/${name}.ts`]})`

/** A call of one of them; the parts are JavaScript. */
export const callOf = (name: PageScript, ...parts: string[]): string => `${scriptOf(name)}(${parts.join(',')})`
