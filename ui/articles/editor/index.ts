/** The article editor and its autosave. */
export { EditorPanel } from './editor-panel.tsx'
export { EditorToolbar } from './editor-toolbar.tsx'
export { type ArticleSaving, createArticleSaving } from './saving.ts'
export { type ArticleEditor, type LivePreview, useArticleEditor } from './use-article-editor.ts'
