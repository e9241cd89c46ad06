import { edgeAtCaret, lineBetween } from './document/index.ts'

const arrows = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight']

type Offering = {
  readonly body: HTMLElement
  /** An empty line that is no part of the article yet. */
  offered: HTMLElement | null
}

/**
 * Boxes at the start and the end of an article leave no place before and behind them. A click there or an arrow key
 * opens a line, which is part of the article once something is done with it, and goes again when the caret leaves it.
 */
export function offerLines(open: Offering, before: () => void, signal: AbortSignal): void {
  const { body } = open
  const page = body.ownerDocument
  const isLocked = () => body.contentEditable === 'false'

  function withdraw(): void {
    open.offered?.remove()
    open.offered = null
  }

  function offer(above: Element | null, below: Element | null): boolean {
    if (open.offered && (open.offered === above || open.offered === below)) return false
    withdraw()
    before()
    open.offered = lineBetween(body, above, below)
    open.offered?.scrollIntoView({ block: 'nearest' })
    return open.offered !== null
  }

  page.addEventListener(
    'click',
    ({ target, clientY }) => {
      if (isLocked() || (target !== body && target !== page.documentElement)) return
      if (!page.getSelection()?.isCollapsed) return
      const blocks = [...body.children]
      const above = blocks.findLast(block => block.getBoundingClientRect().bottom <= clientY) ?? null
      const below = blocks.find(block => block.getBoundingClientRect().top >= clientY) ?? null
      // Beside a block, as beside a narrow picture, there is no place for a line.
      if ((above ? above.nextElementSibling : body.firstElementChild) === below) offer(above, below)
    },
    { signal },
  )
  body.addEventListener(
    'keydown',
    event => {
      const { key, shiftKey, ctrlKey, metaKey, altKey, isComposing } = event
      if (isLocked() || isComposing || shiftKey || ctrlKey || metaKey || altKey || !arrows.includes(key)) return
      const edge = edgeAtCaret(body, key)
      const down = key === 'ArrowDown' || key === 'ArrowRight'
      if (edge && offer(down ? edge : null, down ? null : edge)) event.preventDefault()
    },
    { signal },
  )
  body.addEventListener(
    'input',
    () => {
      open.offered = null
    },
    { signal },
  )
  page.addEventListener(
    'selectionchange',
    () => {
      if (open.offered?.contains(page.getSelection()?.anchorNode ?? null) === false) withdraw()
    },
    { signal },
  )
}
