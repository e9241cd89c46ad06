/*
 * Shows each theme as a row of four frames: the gallery card, its sample article, an article with
 * many formats, and the editor. The shared sample is awaited once, before anything renders. The
 * editor page is made by text replacement, with functions as replacements so that a $ in the
 * styles or markup is taken literally.
 */
import { type SyntheticEvent, useMemo } from 'react'
import { createRoot } from 'react-dom/client'
import type { ArticleBlock } from '#common/articles/blocks.ts'
import { renderBody } from '#common/articles/markup.ts'
import { editorTypography, renderPreview } from '#common/articles/render/index.ts'
import { themeSample } from '#common/articles/themes/index.ts'
import { editorFrame } from '../../editor/frame.ts'
import { type ThemeCatalogueEntry, themeCatalogue } from '../gallery/index.ts'
import { everything } from './article.ts'
import './showcase.css'

type Sample = { title: string; blocks: ArticleBlock[] }

/** What the editor shows: its own document, its own markup, the theme as a style sheet. */
const inEditor = ({ blocks }: Sample, theme: number) =>
  editorFrame
    .replace('<style id="wg-theme">', () => `<style id="wg-theme">${editorTypography(theme)}`)
    .replace('</body>', () => `${renderBody(blocks)}</body>`)

/**
 * Runs when a frame has loaded and stretches it to its content. Reading the document depends on
 * allow-same-origin in the sandbox; without access the height becomes 0. The card has a class and
 * skips this.
 */
function showWhole({ currentTarget }: SyntheticEvent<HTMLIFrameElement>) {
  const length = currentTarget.contentDocument?.documentElement.scrollHeight ?? 0
  currentTarget.style.height = `${length}px`
}

function ThemeRow({ theme, sample }: { theme: ThemeCatalogueEntry; sample: Sample }) {
  const pages = useMemo(
    () => [
      ['画廊卡片', theme.preview, 'card'],
      ['样文', renderPreview(themeSample(theme.id))],
      ['全部格式', renderPreview({ ...sample, theme: theme.id })],
      ['编辑器', inEditor(sample, theme.id)],
    ],
    [theme, sample],
  )
  return (
    <section id={`theme-${theme.id}`}>
      <h2>
        {theme.id}　{theme.mark}　{theme.name}
      </h2>
      {pages.map(([title, page, className]) => (
        <iframe
          key={title}
          className={className}
          title={`${theme.name} ${title}`}
          sandbox="allow-same-origin"
          srcDoc={page}
          onLoad={className ? undefined : showWhole}
        />
      ))}
    </section>
  )
}

const root = document.getElementById('app')
/**
 * A hash of digits alone, such as #12, keeps just that theme; with anything else only stays
 * undefined and all rows appear.
 */
const [, only] = /^#(\d+)$/.exec(location.hash) ?? []
if (root)
  everything().then(sample =>
    createRoot(root).render(
      themeCatalogue
        .filter(({ id }) => only === undefined || id === Number(only))
        .map(theme => <ThemeRow key={theme.id} theme={theme} sample={sample} />),
    ),
  )
