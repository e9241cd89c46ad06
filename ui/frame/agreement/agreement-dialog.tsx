/*
 * Shows one of two pages in a single dialog: the short notices or the full agreement. The caller
 * owns `mode` and the checkbox value, and learns of each step through callbacks; kept here are the
 * page last shown and the chosen entry of the contents. The heading belongs to both pages and
 * takes the focus whenever the page turns. How the terms page ends depends on `onBackToNotice`:
 * with it the button leads back to the notices, without it the button closes the dialog.
 */
import './agreement-dialog.css'
import { useRef, useState } from 'react'
import {
  Button,
  Checkbox,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogTitle,
  ProductLogo,
} from '#ui/kit/parts/index.ts'
import { agreementDocument, agreementNotices } from './agreement-text.ts'

type AgreementDialogProps = {
  /** The page that is shown; null closes the dialog. */
  mode: 'notice' | 'terms' | null
  /**
   * Held by the caller; ticking the box only reports the wish, and confirming is a separate step.
   */
  hideNextTime: boolean
  onHideNextTime(hide: boolean): void
  onClose(): void
  onConfirm(): void
  onReadTerms(): void
  /** Given when the terms were opened from the notices. */
  onBackToNotice?(): void
}

/**
 * In order: the small line, the title and the subtitle. `as const` keeps them tuples, so taking
 * them apart yields strings that are surely there.
 */
const heads = {
  notice: ['USER NOTICE', '使用前，请了解这些约定', '让每一次创作，都建立在清晰的权利与责任之上。'],
  terms: ['USER AGREEMENT', 'Morvia AI 用户协议', '请仔细阅读全文，尤其是关于素材授权和责任承担的条款。'],
} as const

/** The notices before the first sign-in, and the agreement that they link to. */
export function AgreementDialog({ mode, onClose, onBackToNotice, ...rest }: AgreementDialogProps) {
  const heading = useRef<HTMLHeadingElement>(null)
  // The last page stays while the dialog fades out.
  const [shown, setShown] = useState(mode)
  // Setting state while rendering makes React render again before it paints, so a new page never
  // appears under the old heading. The comparison ends the loop. Null is not copied: going from
  // "terms" to null leaves `shown` at "terms" and only closes the dialog.
  if (mode && mode !== shown) setShown(mode)
  // Nothing has been asked for since mounting, so there is no page to keep.
  if (!shown) return null

  /** The pressed button disappears with its page, so the heading takes the focus. */
  const turnTo = (page: () => void) => () => {
    // Focus moves first, while the pressed button still exists; after the page change it would
    // already be lost. The heading stays mounted across both pages.
    heading.current?.focus()
    page()
  }

  const [line, title, subtitle] = heads[shown]
  return (
    <Dialog open={mode !== null} onOpenChange={onClose}>
      <DialogContent
        className="agreement"
        aria-describedby={undefined}
        onOpenAutoFocus={event => {
          // Stops the dialog from choosing the focus itself. The heading's tabIndex of -1 lets
          // code focus it without making it a tab stop.
          event.preventDefault()
          heading.current?.focus()
        }}
      >
        <header>
          <ProductLogo size={48} />
          <p className="small quiet">MORVIA AI · {line}</p>
          <DialogTitle ref={heading} tabIndex={-1}>
            {title}
          </DialogTitle>
          <p className="quiet">{subtitle}</p>
        </header>
        {shown === 'notice' ? (
          <Notices {...rest} onClose={onClose} onReadTerms={turnTo(rest.onReadTerms)} />
        ) : (
          <>
            <AgreementTerms />
            <DialogFooter>
              {onBackToNotice ? (
                <Button onClick={turnTo(onBackToNotice)}>返回使用告知</Button>
              ) : (
                <Button onClick={onClose}>返回登录</Button>
              )}
            </DialogFooter>
          </>
        )}
      </DialogContent>
    </Dialog>
  )
}

/**
 * The numbers are hidden from screen readers, since the ordered list already counts. Index 0 shows
 * as "01"; the fixed zero suits up to nine notices.
 */
const Notices = (props: Omit<AgreementDialogProps, 'mode' | 'onBackToNotice'>) => (
  <>
    <DialogBody className="agreement-body">
      <p>Morvia AI 仅供年满十八周岁的用户使用。开始创作之前，请先了解素材授权与作品使用的规则。</p>
      <ol>
        {agreementNotices.map(({ title, text }, index) => (
          <li key={title}>
            <span aria-hidden="true">{`0${index + 1}`}</span>
            <h3>{title}</h3>
            <p>{text}</p>
          </li>
        ))}
      </ol>
      <p>
        完整约定请阅读{' '}
        <Button variant="link" onClick={props.onReadTerms}>
          《用户协议》
        </Button>
        。感谢您的理解与配合。
      </p>
    </DialogBody>
    <DialogFooter>
      <Checkbox
        label={
          <>
            我已知晓，不再显示<small className="quiet">（当前设备）</small>
          </>
        }
        checked={props.hideNextTime}
        onChange={props.onHideNextTime}
      />
      <Button variant="outline" onClick={props.onClose}>
        暂不继续
      </Button>
      <Button onClick={props.onConfirm}>我已知晓，继续</Button>
    </DialogFooter>
  </>
)

/** Sections that a user must not miss: generated content, liability, disputes. */
const stressed = new Set([5, 11, 13])

/** The whole agreement with its table of contents. */
function AgreementTerms() {
  // The entry last chosen in the contents; scrolling by hand does not change it.
  const [active, setActive] = useState(0)
  const body = useRef<HTMLDivElement>(null)
  // Filled by the ref callbacks below, in the same order as the document's sections.
  const headings = useRef<(HTMLHeadingElement | null)[]>([])

  // Choosing the third entry passes index 2: its heading is looked up, the body scrolls to the
  // section around it, and the heading takes the focus.
  function goTo(index: number) {
    setActive(index)
    const heading = headings.current[index]
    const section = heading?.parentElement
    if (!body.current || !section) return
    // `offsetTop` counts from the nearest positioned ancestor, so this fits only while the
    // scrolling body is that ancestor.
    body.current.scrollTo({ top: section.offsetTop, behavior: 'instant' })
    // Without `preventScroll` the browser could scroll once more and shift the section from its
    // place.
    heading.focus({ preventScroll: true })
  }

  // `stressed` counts from one, so index 4 is looked up as 5. `|| undefined` leaves the attribute
  // out, where false would be written as the text "false".
  return (
    <DialogBody ref={body} className="agreement-body">
      <p>{agreementDocument.intro}</p>
      <nav aria-label="用户协议目录">
        {agreementDocument.sections.map(({ heading }, index) => (
          <button
            key={heading}
            type="button"
            className="row"
            aria-current={index === active || undefined}
            onClick={() => goTo(index)}
          >
            {heading}
          </button>
        ))}
      </nav>
      {agreementDocument.sections.map(({ heading, text }, index) => (
        <section key={heading} data-stressed={stressed.has(index + 1) || undefined}>
          <h3
            tabIndex={-1}
            ref={element => {
              headings.current[index] = element
            }}
          >
            {heading}
          </h3>
          <p>{text}</p>
        </section>
      ))}
    </DialogBody>
  )
}
