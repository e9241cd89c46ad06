import { type ReactNode, useState } from 'react'
import { Dialog, DialogContent, DialogTitle } from '#ui/kit/parts/index.ts'
import { type Insertion, MarkdownLiteEditor } from './markdown-lite-editor.tsx'

type MarkdownLiteFieldProps = {
  label: string
  value: string
  onChange(value: string): void
  insertion?: Insertion
  /** Help below the text. */
  footer?: ReactNode
}

/** Puts the caret behind the text. */
function writeOnAt(surface: HTMLElement) {
  surface.focus()
  getSelection()?.selectAllChildren(surface)
  getSelection()?.collapseToEnd()
}

/** A long instruction for staff. It can be written over the whole window, too. */
export function MarkdownLiteField({ label, footer, ...text }: MarkdownLiteFieldProps) {
  const [expanded, setExpanded] = useState(false)
  return (
    // biome-ignore lint/a11y/useSemanticElements: one text with its tools is no set of fields
    <div className="markdown-field" role="group" aria-label={label}>
      <MarkdownLiteEditor {...text} expanded={false} active={!expanded} toggle={() => setExpanded(true)} />
      {footer}
      <Dialog open={expanded} onOpenChange={setExpanded}>
        <DialogContent
          className="markdown-dialog"
          aria-describedby={undefined}
          closeLabel="关闭"
          // The text stays in the field below.
          holdsWork={false}
          onOpenAutoFocus={event => {
            event.preventDefault()
            const surface =
              event.target instanceof Element && event.target.querySelector<HTMLElement>('.markdown-surface')
            if (surface) writeOnAt(surface)
          }}
        >
          <DialogTitle>{label}</DialogTitle>
          <MarkdownLiteEditor {...text} expanded toggle={() => setExpanded(false)} />
          {footer}
        </DialogContent>
      </Dialog>
    </div>
  )
}
