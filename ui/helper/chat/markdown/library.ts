import { createStore } from '#ui/kit/store.ts'
import { laterPart } from '../later-parts.ts'
import type { DrawnMarkdown } from './markdown.tsx'

type Library = {
  Drawn: typeof DrawnMarkdown | null
  /** The line broke: texts are shown as they were written. */
  failed: boolean
}

/** What draws Markdown is a quarter of the page's script, and a page without answers does without it. */
export const library = createStore<Library>({ Drawn: null, failed: false })

let loading: Promise<void> | null = null

/** Settles when answers can be drawn, or must do without. */
export function loadMarkdown(): Promise<void> {
  loading ??= laterPart<typeof import('./markdown.tsx')>('markdown').then(
    ({ DrawnMarkdown }) => library.set({ Drawn: DrawnMarkdown, failed: false }),
    () => {
      loading = null
      library.set({ failed: true })
    },
  )
  return loading
}
