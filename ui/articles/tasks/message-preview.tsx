import { ChevronDown } from 'lucide-react'
import { useId, useMemo, useState } from 'react'
import type { ArticleBlock } from '#common/articles/blocks.ts'
import { plainText, visibleChars } from '#common/articles/plain-text.ts'

type PreviewProps = {
  label: string
  title: string
  blocks: readonly ArticleBlock[]
  /** It is being written: its end is in sight instead of its beginning. */
  live?: boolean
}

/** An article in the conversation, as plain text. Its beginning says which one it is; a press shows the rest. */
export function MessagePreview({ label, title, blocks, live = false }: PreviewProps) {
  const id = useId()
  const [open, setOpen] = useState(false)
  const words = useMemo(() => visibleChars(blocks), [blocks])
  const paragraphs = useMemo(() => [title.trim(), ...plainText(blocks).split('\n\n')].filter(Boolean), [title, blocks])
  const head = (
    <>
      <b>文章预览</b>
      <span className="small quiet push">{words} 字</span>
    </>
  )
  return (
    <section className="message-preview" aria-label={label} data-live={live || undefined}>
      {live ? (
        <header className="beside">{head}</header>
      ) : (
        <button type="button" className="beside" aria-expanded={open} aria-controls={id} onClick={() => setOpen(!open)}>
          {head}
          <ChevronDown className="icon arrow" />
        </button>
      )}
      <div id={id}>
        {/* One element a paragraph: what is added to the last one lays out nothing else. */}
        <div>
          {paragraphs.map((text, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a paragraph has no other name than its place
            <p key={at}>{text}</p>
          ))}
        </div>
      </div>
    </section>
  )
}
