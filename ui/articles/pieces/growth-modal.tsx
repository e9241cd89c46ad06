import { type ComponentProps, type ReactNode, type SyntheticEvent, useMemo, useRef, useState } from 'react'
import { renderPreview } from '#common/articles/render/index.ts'
import {
  classes,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  focusWhole,
} from '#ui/kit/parts/index.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import './growth-modal.css'

type GrowthModalProps = {
  title: ReactNode
  /** A quiet line below the title. */
  text?: ReactNode
  onClose(): void
  /** For galleries, previews and long forms. */
  wide?: boolean
  className?: string
  /** The dialog holds unsaved input: only its buttons close it, not Escape or a click outside. */
  holdsWork?: boolean
  /** Something runs that closing wouldn't stop: the dialog stays until it has ended. Its "取消" is disabled meanwhile. */
  busy?: boolean
  /** The dialog may open by itself while the user types, so none of its controls gets the focus. */
  opensItself?: boolean
  /** The scrolling body. */
  children?: ReactNode
  /** The buttons, the main one last. */
  footer?: ReactNode
}

/** The element that had the focus before the first dialog, as one dialog may replace another. */
let opener: Element | null = null

function rememberOpener() {
  const { activeElement } = document
  if (!activeElement?.closest('[role="dialog"]')) opener = activeElement
}

function returnFocus(event: Event) {
  event.preventDefault()
  if (!document.querySelector('[role="dialog"]') && opener instanceof HTMLElement) opener.focus({ preventScroll: true })
}

const reachable = 'button:enabled, input:enabled, textarea:enabled, select:enabled, a[href], [tabindex="0"]'

/** The frame of all dialogs of the articles. Escape and Tab also work while a preview iframe has the focus. */
export function GrowthModal({
  title,
  text,
  onClose,
  wide,
  className,
  holdsWork,
  busy = false,
  opensItself,
  children,
  footer,
}: GrowthModalProps) {
  // Runs before the first render, since a control with `autoFocus` takes the focus at once.
  useState(rememberOpener)
  const close = useLatest(() => busy || onClose())
  const dialog = useRef<HTMLDivElement>(null)

  function pressInFrame(event: KeyboardEvent) {
    if (event.key !== 'Escape' && event.key !== 'Tab') return
    event.preventDefault()
    event.stopPropagation()
    if (event.key === 'Escape') return close.current()
    const stops = [...(dialog.current?.querySelectorAll<HTMLElement>(reachable) ?? [])].filter(stop =>
      stop.checkVisibility(),
    )
    const next = event.shiftKey ? stops.at(-1) : stops[0]
    ;(next ?? dialog.current)?.focus()
  }

  /** Listens for keys in each document that an iframe loads, unless its sandbox denies access. */
  function hearFrame({ target }: SyntheticEvent) {
    if (!(target instanceof HTMLIFrameElement)) return
    target.contentDocument?.addEventListener('keydown', pressInFrame, true)
  }

  return (
    <Dialog open onOpenChange={open => !open && close.current()}>
      <DialogContent
        ref={dialog}
        className={classes('growth-modal', wide && 'wide', className)}
        closeLabel="关闭"
        closeDisabled={busy}
        onLoadCapture={hearFrame}
        holdsWork={holdsWork}
        onOpenAutoFocus={opensItself ? focusWhole : undefined}
        onCloseAutoFocus={returnFocus}
        {...(!text && { 'aria-describedby': undefined })}
      >
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          {text && <DialogDescription>{text}</DialogDescription>}
        </DialogHeader>
        {children && <DialogBody>{children}</DialogBody>}
        {footer && <DialogFooter>{footer}</DialogFooter>}
      </DialogContent>
    </Dialog>
  )
}

type ArticleFrameProps = { title: string; article: Parameters<typeof renderPreview>[0] }

/** A preview of an article as its readers see it. It is skipped by Tab; `GrowthModal` handles keys pressed in it. */
export function ArticleFrame({ title, article }: ArticleFrameProps) {
  const page = useMemo(() => renderPreview(article), [article])
  const frame: ComponentProps<'iframe'> = { sandbox: 'allow-same-origin', tabIndex: -1 }
  return <iframe {...frame} className="article-frame" title={title} srcDoc={page} />
}
