/*
 * Shows the open article's word count, its title field and the frame in which the body is edited.
 * While a preview is present, its blocks and title take the place of the stored ones and the title
 * is read-only. Title edits go to `saving`, and the body's document is handed to `controls` once
 * the frame has loaded.
 */
import { useEffect, useMemo, useState } from 'react'
import { visibleChars } from '#common/articles/blocks.ts'
import { untitled } from '#common/articles/records.ts'
import { editorTitleTypography } from '#common/articles/render/index.ts'
import { themeId } from '#common/articles/themes/palettes.ts'
import { useStore } from '#ui/kit/store.ts'
import { editorFrame } from './frame.ts'
import type { ArticleEditor } from './use-article-editor.ts'
import './editor.css'

/** The word count, title and text of the open article. */
export function EditorPanel({ editor }: { editor: ArticleEditor }) {
  const { saving, preview, controls } = editor
  const { article } = useStore(saving.store)
  const blocks = preview?.blocks ?? article?.blocks
  const words = useMemo(() => visibleChars(blocks ?? []), [blocks])
  return (
    <section className="article-editor" aria-labelledby="article-editor">
      <header className="beside">
        <h2 id="article-editor">文章编辑</h2>
        <span className="quiet small push">{words} 字</span>
      </header>
      <Title editor={editor} />
      <iframe
        title="文章正文编辑器"
        sandbox="allow-same-origin"
        srcDoc={editorFrame}
        onLoad={event => controls.onEditorFrameLoad(event.currentTarget.contentDocument)}
      />
    </section>
  )
}

function Title({ editor: { saving, preview } }: { editor: ArticleEditor }) {
  const { article } = useStore(saving.store)
  /** The uncommitted text of an input method (IME composition). */
  const [spelling, setSpelling] = useState<string | null>(null)
  const theme = themeId(article?.theme)
  const design = preview?.design ?? article?.design
  const typography = useMemo(() => editorTitleTypography(theme, design), [theme, design])
  // `||` rather than `??`, so a preview with an empty title still shows the article's own.
  const title = preview?.title || article?.title || ''
  const shown = title === untitled ? '' : title
  const give = (text: string) => {
    // The title is one line: a pasted "a\r\nb" becomes "a b".
    const given = text.replace(/[\r\n]+/g, ' ')
    setSpelling(null)
    // As in the text, a cancelled composition is no edit.
    if (given !== shown) saving.editArticle({ title: given })
    // Also needed when nothing was edited, or the store would stay in composition after a
    // cancelled word.
    saving.compose(false)
  }
  // `spelling` has priority over `shown`, so left in place it would hide the preview's title.
  useEffect(() => {
    if (preview) setSpelling(null)
  }, [preview])
  return (
    <textarea
      rows={1}
      maxLength={200}
      aria-label="文章标题"
      placeholder="文章标题"
      style={typography}
      readOnly={preview !== null}
      value={spelling ?? shown}
      onChange={event => {
        const { value } = event.target
        // Unfinished letters stay out of the article; `onCompositionEnd` hands over the final
        // word.
        if ((event.nativeEvent as InputEvent).isComposing) {
          setSpelling(value)
          saving.compose(true)
        } else give(value)
      }}
      onCompositionEnd={event => give(event.currentTarget.value)}
      onKeyDown={event => {
        if (event.key === 'Enter' && !event.nativeEvent.isComposing) event.preventDefault()
      }}
    />
  )
}
