/// <reference types="vite/types/importMeta.d.ts" />

/**
 * The functions that are injected into pages as text. Each must be self-contained, so that it survives bundling and
 * minifying. They are type-checked with the DOM (see ui/tsconfig.json); the glob import keeps them out of this
 * project's check.
 */
const functions = import.meta.glob<() => void>('./page/*.ts', { eager: true, import: 'default' })

export type PageScript =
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
  | 'view-frames'
  | 'window-frame'

export const scriptOf = (name: PageScript): string => `(${functions[`./page/${name}.ts`]})`

/** A call of such a function; the arguments are JavaScript expressions. */
export const callOf = (name: PageScript, ...parts: string[]): string => `${scriptOf(name)}(${parts.join(',')})`
