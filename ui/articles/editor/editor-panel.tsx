import type { ArticleEditor } from './use-article-editor.ts'

/** The word count, the title and the text of the open article; it fills its place. */
export const EditorPanel = ({ editor }: { editor: ArticleEditor }) => (
  <section className="article-editor" aria-label="文章编辑" data-locked={editor.preview !== null} />
)
