import { useNear } from '#ui/creation/media/use-near.ts'
import { Button, MediaCard } from '#ui/kit/parts/index.ts'
import type { ThemeCatalogueEntry } from './gallery/index.ts'

const scrollbars =
  '<style>*{scrollbar-color:#ff6a00 transparent}::-webkit-scrollbar-thumb{background:#ff6a00!important}</style>'

type ThemeCardProps = {
  theme: ThemeCatalogueEntry
  chosen: boolean
  /** The card where the user left off: it is in sight and has the focus when the gallery opens. */
  first: boolean
  onChoose(): void
  onPreview(): void
}

/** One theme to choose. Its little page is drawn when the card comes into sight, and runs nothing. */
export function ThemeCard({ theme, chosen, first, onChoose, onPreview }: ThemeCardProps) {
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
