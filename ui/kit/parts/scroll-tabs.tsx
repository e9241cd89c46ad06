import { type ReactNode, type Ref, useEffect, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react'
import { oneStop } from './fields/one-stop.ts'

export type ScrollTabsHandle = { show(id: string): void }

export type ScrollTabsProps = {
  ref?: Ref<ScrollTabsHandle>
  label: string
  tabs: readonly (readonly [id: string, label: string])[]
  /** The section to start at, if not the first. */
  start?: string
  /** Contains an element with the attribute `data-tab` for each tab. */
  children: ReactNode
}

/** Pixels below the scroller's top at which a section counts as reached. */
const LINE = 70

/** The nearest scrolling ancestor, or the page. */
export function scrollerOf(element: Element): Element {
  let parent = element.parentElement
  while (parent && !/auto|scroll/.test(getComputedStyle(parent).overflowY)) parent = parent.parentElement
  return parent ?? document.documentElement
}

/** Sections below each other, with sticky tabs that scroll to them and mark the section that is being read. */
export function ScrollTabs({ ref, label, tabs, start, children }: ScrollTabsProps) {
  const whole = useRef<HTMLDivElement>(null)
  const [active, setActive] = useState(start ?? tabs[0]?.[0])
  /**
   * True while the page scrolls to a pressed tab. That tab stays marked: a short last section never reaches the line.
   */
  const leading = useRef(false)

  const sectionOf = (id: string | undefined) =>
    [...(whole.current?.querySelectorAll<HTMLElement>('[data-tab]') ?? [])].find(({ dataset }) => dataset.tab === id)
  function show(id: string, behavior: ScrollBehavior = 'smooth') {
    setActive(id)
    leading.current = true
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
    sectionOf(id)?.scrollIntoView({ block: 'start', behavior: isCalm ? 'instant' : behavior })
  }
  useImperativeHandle(ref, () => ({ show }))

  // biome-ignore lint/correctness/useExhaustiveDependencies: `start` counts only at the first render
  useEffect(() => {
    if (start && start !== tabs[0]?.[0]) show(start, 'instant')
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: `tabs` never changes
  useEffect(() => {
    if (!whole.current) return
    const scroller = scrollerOf(whole.current)
    const life = new AbortController()
    const { signal } = life
    const follow = () => {
      if (leading.current) return
      const top = scroller.getBoundingClientRect().top + LINE
      const reached = tabs.filter(([id]) => (sectionOf(id)?.getBoundingClientRect().top ?? top + 1) <= top)
      setActive((reached.at(-1) ?? tabs[0])?.[0])
    }
    const release = () => {
      leading.current = false
    }
    scroller.addEventListener('scroll', follow, { signal, passive: true })
    for (const event of ['scrollend', 'wheel', 'pointerdown', 'keydown'])
      scroller.addEventListener(event, release, { signal, passive: true })
    return () => life.abort()
  }, [])

  // Where the tabs need more room than there is, the marked one is scrolled into view.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when another tab is marked
  useLayoutEffect(() => {
    const marked = whole.current?.querySelector<HTMLElement>('[aria-selected="true"]')
    const line = marked?.parentElement
    if (line) line.scrollLeft = marked.offsetLeft - (line.clientWidth - marked.offsetWidth) / 2
  }, [active])

  return (
    <div ref={whole} className="scroll-tabs">
      <div ref={oneStop} className="tabs" role="tablist" aria-label={label}>
        {tabs.map(([id, name]) => (
          <button key={id} type="button" role="tab" aria-selected={id === active} onClick={() => show(id)}>
            {name}
          </button>
        ))}
      </div>
      {children}
    </div>
  )
}
