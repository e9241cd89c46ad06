/*
 * Types `window.articleTrial`, the handle by which code in the trial page reaches the document
 * functions, the saving, the saved patches and the live preview of the editor shown there.
 */
import type { ArticleBlock } from '#common/articles/blocks.ts'
import type { ArticlePatch } from '#common/articles/records.ts'
import type * as functions from '../document/index.ts'
import type { ArticleSaving, LivePreview } from '../index.ts'

declare global {
  interface Window {
    articleTrial: typeof functions & {
      saving: ArticleSaving
      /** All saved patches, in order. */
      saved: ArticlePatch[]
      /** Opens an article with these blocks. */
      give(blocks: ArticleBlock[], theme?: number): void
      preview(preview: LivePreview | null): void
      selectedIds(): string[]
    }
  }
}
