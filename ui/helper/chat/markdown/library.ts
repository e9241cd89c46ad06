import { createStore } from '#ui/kit/store.ts'
import { laterPart } from '../later-parts.ts'
import type { DrawnMarkdown } from './markdown.tsx'

type Library = {
  Drawn: typeof DrawnMarkdown | null
  /** Loading failed: answers are shown as plain text. */
  failed: boolean
}

/** The lazily loaded Markdown renderer, a quarter of the page's script. */
export const library = createStore<Library>({ Drawn: null, failed: false })

let loading: Promise<void> | null = null

/** Resolves when the renderer has loaded or failed to load. */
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
