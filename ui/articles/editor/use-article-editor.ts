import { useEffect, useMemo } from 'react'
import type { ArticleBlock } from '#common/articles/blocks.ts'
import type { ArticleDesign } from '#common/articles/design.ts'
import { usePicked } from '#ui/kit/store.ts'
import { createArticleEditor, type EditorControls } from './article-editor.ts'
import type { ArticleSaving } from './saving.ts'

/** The text that a running generation has written so far. The editor shows it and is locked meanwhile. */
export type LivePreview = { title: string; blocks: ArticleBlock[]; design?: ArticleDesign | null }

export type ArticleEditor = {
  saving: ArticleSaving
  preview: LivePreview | null
  /** `block-<index>` of the top-level blocks that the selection touches. */
  selectedBlockIds(): string[]
  controls: EditorControls
}

/** The editor of the open article, to be passed to `EditorToolbar` and `EditorPanel`. */
export function useArticleEditor(saving: ArticleSaving, generated: LivePreview | null = null): ArticleEditor {
  const controls = useMemo(() => createArticleEditor(saving), [saving])
  // Drawn over a word that is being composed, the generated text would take it away.
  const composing = usePicked(saving.store, state => state.composing)
  const preview = composing ? null : generated
  const theme = usePicked(saving.store, ({ article }) => article?.theme)
  const design = usePicked(saving.store, ({ article }) => article?.design)

  useEffect(() => {
    const stop = saving.store.subscribe(controls.follow)
    return () => {
      stop()
      controls.close()
    }
  }, [saving, controls])
  useEffect(() => controls.showPreview(preview), [controls, preview])
  // biome-ignore lint/correctness/useExhaustiveDependencies: `showTypography` reads these values from the store
  useEffect(() => controls.showTypography(), [controls, theme, design, preview])

  return { saving, preview, selectedBlockIds: controls.selectedBlockIds, controls }
}
