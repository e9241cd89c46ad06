import { type ReactNode, type Ref, useEffect, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react'
import { oneStop } from './fields/one-stop.ts'

export type ScrollTabsHandle = { show(id: string): void }

export type ScrollTabsProps = {
  ref?: Ref<ScrollTabsHandle>
  label: string
  tabs: readonly (readonly [id: string, label: string])[]
  /** Where to begin, if not at the top. */
  start?: string
  /** Holds an element with the attribute `data-tab` for each tab. */
  children: ReactNode
}

/** Below this line of the scroller a section hasn't begun yet. */
const LINE = 70

/** What scrolls the element; the page where nothing else does. */
export function scrollerOf(element: Element): Element {
  let parent = element.parentElement
  while (parent && !/auto|scroll/.test(getComputedStyle(parent).overflowY)) parent = parent.parentElement
  return parent ?? document.documentElement
}

/** Sections below each other, with tabs above that lead to them and tell which one is being read. */
export function ScrollTabs({ ref, label, tabs, start, children }: ScrollTabsProps) {
  const whole = useRef<HTMLDivElement>(null)
  const [active, setActive] = useState(start ?? tabs[0]?.[0])
  /** On the way to a tab that was pressed: a short last section never reaches the line, and is still the one meant. */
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

  // biome-ignore lint/correctness/useExhaustiveDependencies: the place to begin at counts once
  useEffect(() => {
    if (start && start !== tabs[0]?.[0]) show(start, 'instant')
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the tables of tabs are constant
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

  // Where the tabs have no room for all of them, the one that is being read stays in sight.
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever another one is marked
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
