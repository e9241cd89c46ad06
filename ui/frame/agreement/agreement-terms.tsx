/*
 * Renders the agreement as one scrolling body: introduction, contents, then the sections. A press
 * in the contents marks its entry and moves both scroll position and focus to the matching
 * section, which is found through a list of heading elements kept by index.
 */
import { useRef, useState } from 'react'
import { DialogBody } from '#ui/kit/parts/index.ts'
import { agreementDocument } from './agreement-text.ts'

/** Sections that a user must not miss: generated content, liability, disputes. */
const stressed = new Set([5, 11, 13])

/** The whole agreement with its table of contents. */
export function AgreementTerms() {
  // Starts at the first entry and changes only through `goTo`.
  const [active, setActive] = useState(0)
  const body = useRef<HTMLDivElement>(null)
  const headings = useRef<(HTMLHeadingElement | null)[]>([])

  function goTo(index: number) {
    setActive(index)
    const heading = headings.current[index]
    const section = heading?.parentElement
    // The entry is marked even if the elements are not there; only scrolling and focus are
    // skipped.
    if (!body.current || !section) return
    body.current.scrollTo({ top: section.offsetTop, behavior: 'instant' })
    // The scroll position is already set, so focusing must not move it again.
    heading.focus({ preventScroll: true })
  }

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
              // React also passes null here when the heading goes away, hence the check in `goTo`.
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
