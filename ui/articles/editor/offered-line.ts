import { edgeAtCaret, lineBetween } from './document/index.ts'

const arrows = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight']

type Offering = {
  readonly body: HTMLElement
  /** An empty line that isn't part of the article yet. */
  offered: HTMLElement | null
}

/**
 * Lets the user write before a box at the start of the article and after one at its end. A click there or an arrow key
 * inserts an empty line, which becomes part of the article when it is used and is removed when the caret leaves it.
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
      // Ignores clicks beside a block, such as next to a narrow picture.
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
