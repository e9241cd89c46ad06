import { X } from 'lucide-react'
import { type KeyboardEvent, type RefObject, useEffect, useId, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { Button, Tool } from '#ui/kit/parts/index.ts'
import { type Box, createShade, holeOf } from '#ui/kit/parts/over/shade.ts'
import { scrollerOf } from '#ui/kit/parts/scroll-tabs.tsx'
import { useLatest } from '#ui/kit/use-latest.ts'
import { STAFF_TOUR_STEPS } from './places.ts'
import '#ui/kit/parts/over/shade.css'

type StaffEditorTourProps = {
  /** Contains the explained elements. */
  root: RefObject<HTMLElement | null>
  step: number
  move(step: number): void
  close(): void
}

/** The editor's tour for a new staff member: points out the settings that should be checked. */
export function StaffEditorTour({ root, step, move, close }: StaffEditorTourProps) {
  const anchor = STAFF_TOUR_STEPS[step]?.anchor ?? ''
  const highlight = useAnchor(root, anchor)
  const latest = useLatest({ anchor, close })
  useEffect(() => {
    const end = (event: globalThis.KeyboardEvent) => {
      // Else it has closed what was opened through the hole.
      if (event.key === 'Escape' && !event.defaultPrevented) latest.current.close()
    }
    addEventListener('keydown', end)
    return () => removeEventListener('keydown', end)
  }, [])
  // Returns the focus to the element that was explained last.
  useLayoutEffect(
    () => () => {
      const place = `[data-guide="${latest.current.anchor}"]`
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
  const isLast = step === STAFF_TOUR_STEPS.length - 1
  const { width, left, top } = cardPlace(hole, area)

  useLayoutEffect(() => {
    if (layer.current) shade.current ??= createShade(layer.current)
    shade.current?.draw(area, [hole])
  }, [area, hole])
  // biome-ignore lint/correctness/useExhaustiveDependencies: at every step
  useEffect(() => card.current?.focus({ preventScroll: true }), [step])

  /** Focus trap: Tab stays in the card. Only a click leads through the hole. */
  function stay(event: KeyboardEvent) {
    if (event.key !== 'Tab') return
    const buttons = [...(card.current?.querySelectorAll('button') ?? [])]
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

const WIDTH = 280
const RIM = 12
/** The room that the card needs below or above the explained element. */
const HEIGHT = 160

/** Places the card below the highlighted element, or above it if there is no room. */
function cardPlace(hole: Box, area: { width: number; height: number }) {
  const width = Math.min(WIDTH, area.width - 2 * RIM)
  const centred = (hole.left + hole.right - width) / 2
  return {
    width,
    left: Math.max(RIM, Math.min(centred, area.width - width - RIM)),
    top: hole.bottom + HEIGHT <= area.height ? hole.bottom + RIM : Math.max(RIM, hole.top - HEIGHT),
  }
}

const MARGIN = 8
/** The number of frames to wait until the section has rendered. After that, the element doesn't exist. */
const MOST_LOOKS = 30

type Highlight = { hole: Box; area: { width: number; height: number } }

/** The visible part of an element that extends beyond its scroll container. */
const intersection = (one: Box, other: Box): Box => ({
  left: Math.max(one.left, other.left),
  top: Math.max(one.top, other.top),
  right: Math.min(one.right, other.right),
  bottom: Math.min(one.bottom, other.bottom),
})

/**
 * Follows the position of the element with this `data-guide`, also while the page scrolls or resizes, and then brings it
 * back into view. Null until the element is found.
 */
function useAnchor(root: RefObject<HTMLElement | null>, anchor: string): Highlight | null {
  const [found, setFound] = useState<(Highlight & { anchor: string }) | null>(null)
  useEffect(() => {
    const life = new AbortController()
    const { signal } = life
    let frame = 0
    let sizes: ResizeObserver | undefined

    function follow(element: Element) {
      const scroller = scrollerOf(element)
      const measure = () => {
        const area = { width: innerWidth, height: innerHeight }
        const seen = intersection(element.getBoundingClientRect(), scroller.getBoundingClientRect())
        const hole = holeOf(seen, { left: 0, top: 0, right: area.width, bottom: area.height }, MARGIN)
        // The last hole stays while the element is scrolled out of sight.
        if (hole) setFound({ hole, area, anchor })
      }
      const show = () => {
        element.scrollIntoView({ block: 'nearest', inline: 'nearest' })
        measure()
      }
      show()
      sizes = new ResizeObserver(measure)
      sizes.observe(element)
      addEventListener('resize', show, { signal })
      // Captured, because scroll events of inner containers don't bubble.
      addEventListener('scroll', measure, { signal, capture: true, passive: true })
      addEventListener('scrollend', show, { signal, capture: true })
    }
    function look(left: number) {
      frame = requestAnimationFrame(() => {
        const element = root.current?.querySelector(`[data-guide="${anchor}"]`)
        if (element) follow(element)
        else if (left > 1) look(left - 1)
      })
    }
    look(MOST_LOOKS)
    return () => {
      life.abort()
      cancelAnimationFrame(frame)
      sizes?.disconnect()
    }
  }, [root, anchor])
  return found?.anchor === anchor ? found : null
}
