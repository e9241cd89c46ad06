import type { ArticleEditor } from './use-article-editor.ts'

/** The formatting of the open article, for the write view's top bar. It wraps where it has no room. */
export const EditorToolbar = ({ editor }: { editor: ArticleEditor }) => (
  <div className="article-toolbar" role="toolbar" aria-label="文字格式" inert={editor.preview !== null} />
)
