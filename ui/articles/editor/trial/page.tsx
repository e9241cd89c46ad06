/*
 * Mounts the article editor on a page of its own, with saves kept in memory, and puts a handle on
 * `window` to drive it. An empty article is adopted before the first render. From then on `give`
 * swaps the article, edits come back through `save` into `saved`, and `preview` feeds the
 * component's state.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import '#ui/kit/look/tokens.css'
import '#ui/kit/look/base.css'
import '#ui/kit/look/shapes.css'
import type { ArticleBlock } from '#common/articles/blocks.ts'
import { Toaster } from '#ui/kit/parts/index.ts'
import { dropSecondPresses } from '#ui/kit/presses/second-presses.ts'
import * as functions from '../document/index.ts'
import { tellFailure } from '../failure.ts'
import { createArticleSaving, EditorPanel, EditorToolbar, type LivePreview, useArticleEditor } from '../index.ts'
import type {} from './held.ts'

dropSecondPresses()

const saved: Window['articleTrial']['saved'] = []
/**
 * Numbers both articles and revisions, so neither kind of id repeats: the first `give` makes
 * `article-1`, and a save after it `revision-2`.
 */
let revision = 0

/** The editor alone, with a store that accepts every save. */
const saving = createArticleSaving({
  save: async ({ patch }) => {
    saved.push(patch)
    const { article } = saving.store.read()
    if (!article) throw new Error('文章不存在')
    // The answer to a save leaves out the blocks and the cover and carries a new revision id.
    const { blocks, cover, ...rest } = article
    return { ...rest, revisionId: `revision-${++revision}` }
  },
  failed: tellFailure,
})

function give(blocks: ArticleBlock[], theme = 6) {
  const articleId = `article-${++revision}`
  const times = { createdAt: 0, updatedAt: 0 }
  const basics = { accountId: null, kind: 'article', title: '未命名文章' } as const
  saving.adoptArticle({ ...basics, ...times, messages: [], articleId, revisionId: 'first', blocks, theme })
}
give([])

function Trial() {
  const [preview, setPreview] = useState<LivePreview | null>(null)
  const editor = useArticleEditor(saving, preview)
  // Set again on each render, so that `selectedIds` belongs to the current editor.
  window.articleTrial = {
    ...functions,
    saving,
    saved,
    give,
    // `flushSync` makes React draw the preview before the call returns, so the caller can look at
    // the page at once.
    preview: next => flushSync(() => setPreview(next)),
    selectedIds: editor.selectedBlockIds,
  }
  return (
    <>
      <EditorToolbar editor={editor} />
      <EditorPanel editor={editor} />
      <Toaster />
    </>
  )
}

const root = document.getElementById('root')
if (root)
  createRoot(root).render(
    <QueryClientProvider client={new QueryClient()}>
      <Trial />
    </QueryClientProvider>,
  )
