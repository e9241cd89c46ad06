/*
 * Lets the user browse themes, preview the article in one and apply it, as three dialogs that hand
 * over to one another through the page state. Picking a card stores a copy of the open article
 * with the new theme in previewed and names the next dialog, which draws from that copy. Going
 * back keeps the copy, so the gallery can focus the card last used; closing the gallery or
 * applying the theme clears it. The article itself changes only when the theme is applied.
 */
import { useMemo } from 'react'
import type { GrowthArticle } from '#common/articles/records.ts'
import { themeSample } from '#common/articles/themes/index.ts'
import { useNear } from '#ui/creation/media/use-near.ts'
import { Button, MediaCard, MediaGrid } from '#ui/kit/parts/index.ts'
import { useArticle, useGrowth, useGrowthPage } from '../page/context.ts'
import { ArticleFrame, GrowthModal } from '../pieces/growth-modal.tsx'
import { type ThemeCatalogueEntry, themeCatalogue, themeEntry } from './gallery/index.ts'
import './themes.css'

/** The gallery of themes. A click on a card asks for confirmation; its button previews the article in that theme. */
export function ThemesDialog() {
  const page = useGrowthPage()
  const present = useArticle(article => themeEntry(article?.theme).id)
  // Still set on the way back from a preview, so focus returns to that card while the mark stays
  // on the article's own theme. With theme 5 in use and theme 0 just previewed, card 0 gets the
  // focus; ?? is needed because 0 is a valid number.
  const previewed = useGrowth(state => state.previewed)
  function show(dialog: 'theme-confirm' | 'theme-preview', theme: number) {
    // Read at the moment of the click, so the copy has the article's current text. Without an open
    // article the click does nothing.
    const { article } = page.saving.store.read()
    if (article) page.set({ dialog, previewed: { ...article, theme } })
  }
  return (
    <GrowthModal
      wide
      className="themes-dialog"
      title="选择排版主题"
      onClose={() => page.set({ dialog: null, previewed: null })}
    >
      <MediaGrid label="排版主题" least={272}>
        {themeCatalogue.map(theme => (
          <ThemeCard
            key={theme.id}
            theme={theme}
            chosen={theme.id === present}
            first={theme.id === (previewed?.theme ?? present)}
            onChoose={() => show('theme-confirm', theme.id)}
            onPreview={() => show('theme-preview', theme.id)}
          />
        ))}
      </MediaGrid>
    </GrowthModal>
  )
}

/** Previews the article in a theme; an empty article is replaced by a sample. */
function ThemedArticle({ title, article }: { title: string; article: GrowthArticle }) {
  // The sample is made for the copy's own theme, and again only when the copy is replaced.
  const shown = useMemo(() => (article.blocks.length ? article : themeSample(article.theme)), [article])
  return <ArticleFrame title={title} article={shown} />
}

export function ThemePreviewDialog() {
  const page = useGrowthPage()
  const article = useGrowth(state => state.previewed)
  if (!article) return null
  return (
    <GrowthModal
      wide
      title={`${themeEntry(article.theme).name} - 完整文章预览`}
      onClose={() => page.set({ dialog: 'themes' })}
    >
      <ThemedArticle title="完整文章预览" article={article} />
    </GrowthModal>
  )
}

export function ThemeConfirmDialog() {
  const page = useGrowthPage()
  const article = useGrowth(state => state.previewed)
  if (!article) return null
  const { articleId, theme } = article
  const back = () => page.set({ dialog: 'themes' })
  function apply() {
    page.set({ dialog: null, previewed: null })
    // The theme goes only to the article that was previewed: if another one is open by now, the
    // choice is dropped. Just the theme is passed on, since the text in the copy may be older than
    // the store's.
    if (page.saving.store.read().article?.articleId === articleId) page.saving.editArticle({ theme })
  }
  return (
    <GrowthModal
      wide
      title={`应用「${themeEntry(theme).name}」主题`}
      text="应用后将调整文章排版，正文和图片保持不变。"
      onClose={back}
      footer={
        <>
          <Button variant="outline" autoFocus onClick={back}>
            取消
          </Button>
          <Button onClick={apply}>应用主题</Button>
        </>
      }
    >
      <ThemedArticle title="应用主题前预览" article={article} />
    </GrowthModal>
  )
}

/**
 * An iframe is a document of its own that the app's stylesheet doesn't reach, so this style is put
 * into the preview's head, just before its closing tag.
 */
const scrollbars =
  '<style>*{scrollbar-color:#ff6a00 transparent}::-webkit-scrollbar-thumb{background:#ff6a00!important}</style>'

type ThemeCardProps = {
  theme: ThemeCatalogueEntry
  chosen: boolean
  /** The card last used, which gets the focus when the gallery opens. */
  first: boolean
  onChoose(): void
  onPreview(): void
}

/** The card of one theme. Its preview iframe loads when scrolled into view, and runs no scripts. */
function ThemeCard({ theme, chosen, first, onChoose, onPreview }: ThemeCardProps) {
  const { near, watch } = useNear()
  const { name, mark, description, preview } = theme
  return (
    <MediaCard
      className="theme-card"
      ratio="5 / 7"
      aria-label={`选择${name}主题`}
      chosen={chosen}
      autoFocus={first}
      onClick={onChoose}
      picture={
        <span ref={watch}>
          {near && (
            <iframe
              title={`${name}主题预览`}
              sandbox=""
              tabIndex={-1}
              srcDoc={preview.replace('</head>', `${scrollbars}</head>`)}
            />
          )}
        </span>
      }
      title={
        <>
          {mark}　<b>{name}</b>
        </>
      }
      text={description}
      tools={
        <Button variant="outline" size="sm" onClick={onPreview}>
          整文预览
        </Button>
      }
    />
  )
}
