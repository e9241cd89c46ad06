/*
 * Shows one step of a guided tour: a shade with a hole around the explained element and a card
 * with the text next to it. The parent owns the step number; the buttons ask for another through
 * `move` or end the tour through `close`. `useAnchor` turns the step's anchor into a measured
 * hole, and nothing is drawn while there is none. The card is rendered into the body, so focus is
 * moved into it at every step and handed back to the page when the tour unmounts.
 */
import { X } from 'lucide-react'
import { type KeyboardEvent, type RefObject, useEffect, useId, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { Button, Tool } from '#ui/kit/parts/index.ts'
import { createShade } from '#ui/kit/parts/over/shade.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import '#ui/kit/parts/over/shade.css'
import { STAFF_TOUR_STEPS } from '../places.ts'
import { cardPlace } from './card-place.ts'
import { type Highlight, useAnchor } from './use-anchor.ts'

type StaffEditorTourProps = {
  /** What it explains lies in here. */
  root: RefObject<HTMLElement | null>
  step: number
  move(step: number): void
  close(): void
}

/** Walks a new staff member's employer through the texts that are worth a look. */
export function StaffEditorTour({ root, step, move, close }: StaffEditorTourProps) {
  const anchor = STAFF_TOUR_STEPS[step]?.anchor ?? ''
  const highlight = useAnchor(root, anchor)
  // The key listener and the focus cleanup below outlive the render that set them up. They read
  // the anchor and `close` through this ref, or they would go on using those of the first render.
  const latest = useLatest({ anchor, close })
  useEffect(() => {
    const end = (event: globalThis.KeyboardEvent) => {
      if (event.key === 'Escape') latest.current.close()
    }
    addEventListener('keydown', end)
    return () => removeEventListener('keydown', end)
  }, [])
  // The keyboard goes on from what was explained last.
  useLayoutEffect(
    () => () => {
      const place = `[data-guide="${latest.current.anchor}"]`
      // Matches the explained element if it is a control itself, or else the first control inside
      // it. With neither, the focus is left as it is.
      const control = `:is(${place}, ${place} *):is(button, input, select, textarea)`
      root.current?.querySelector<HTMLElement>(control)?.focus({ preventScroll: true })
    },
    [root],
  )
  return highlight && createPortal(<Step highlight={highlight} step={step} move={move} close={close} />, document.body)
}

type StepProps = Omit<StaffEditorTourProps, 'root'> & { highlight: Highlight }

function Step({ highlight: { hole, area }, step, move, close }: StepProps) {
  const id = useId()
  const layer = useRef<HTMLDivElement>(null)
  const card = useRef<HTMLDivElement>(null)
  const shade = useRef<ReturnType<typeof createShade>>(null)
  const { title, text } = STAFF_TOUR_STEPS[step] ?? {}
  // Steps count from 0: of 5 steps, step 4 is the last, and its button closes the tour instead of
  // moving on.
  const isLast = step === STAFF_TOUR_STEPS.length - 1
  const { width, left, top } = cardPlace(hole, area)

  useLayoutEffect(() => {
    // Created once per layer; later runs redraw the same shade for a new hole or window size.
    if (layer.current) shade.current ??= createShade(layer.current)
    shade.current?.draw(area, [hole])
  }, [area, hole])
  // biome-ignore lint/correctness/useExhaustiveDependencies: at every step
  useEffect(() => card.current?.focus({ preventScroll: true }), [step])

  /** The page behind is out of reach for the keyboard, too. */
  function stay(event: KeyboardEvent) {
    if (event.key !== 'Tab') return
    const buttons = [...(card.current?.querySelectorAll('button') ?? [])]
    // Tab on the last button wraps to the first, Shift+Tab on the first to the last. The card
    // itself counts as an edge too, since it has the focus when a step begins. In between, the
    // browser moves the focus.
    const [edge, other] = event.shiftKey ? [buttons[0], buttons.at(-1)] : [buttons.at(-1), buttons[0]]
    if (document.activeElement !== edge && document.activeElement !== card.current) return
    event.preventDefault()
    other?.focus()
  }
  return (
    <div ref={layer} className="staff-tour">
      <div
        ref={card}
        className="menu stack"
        role="alertdialog"
        aria-labelledby={`${id}title`}
        aria-describedby={`${id}text`}
        tabIndex={-1}
        style={{ width, left, top }}
        onKeyDown={stay}
      >
        <header className="beside">
          <h3 id={`${id}title`}>{title}</h3>
          <Tool className="push" label="关闭引导" onClick={close}>
            <X className="icon" />
          </Tool>
        </header>
        <p id={`${id}text`}>{text}</p>
        <footer className="beside">
          <span className="small quiet">
            {String(step + 1).padStart(2, '0')} / {String(STAFF_TOUR_STEPS.length).padStart(2, '0')}
          </span>
          {step > 0 && (
            <Button variant="ghost" size="sm" className="push" onClick={() => move(step - 1)}>
              上一步
            </Button>
          )}
          <Button size="sm" className={step > 0 ? undefined : 'push'} onClick={isLast ? close : () => move(step + 1)}>
            {isLast ? '完成' : '下一步'}
          </Button>
        </footer>
      </div>
    </div>
  )
}
