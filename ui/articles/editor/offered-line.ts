import { edgeAtCaret, lineBetween } from './document/index.ts'

const arrows = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight']

/**
 * Boxes at the start and the end of an article leave no place before and behind them. A click there or an arrow key
 * opens a line, which is part of the article once something is written in it, and goes again when the caret leaves it.
 * `isOffered` is true while it waits.
 */
export function offerLines(body: HTMLElement, before: () => void, signal: AbortSignal): { isOffered(): boolean } {
  const page = body.ownerDocument
  let line: HTMLElement | null = null
  const isLocked = () => body.contentEditable === 'false'

  function withdraw(): void {
    line?.remove()
    line = null
  }

  function offer(above: Element | null, below: Element | null): boolean {
    if (line && (line === above || line === below)) return false
    withdraw()
    before()
    line = lineBetween(body, above, below)
    line?.scrollIntoView({ block: 'nearest' })
    return line !== null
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
      line = null
    },
    { signal },
  )
  page.addEventListener(
    'selectionchange',
    () => {
      if (line && !line.contains(page.getSelection()?.anchorNode ?? null)) withdraw()
    },
    { signal },
  )
  return { isOffered: () => line !== null }
}
