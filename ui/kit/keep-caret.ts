const isText = (node: Node | null): node is Text => node?.nodeType === Node.TEXT_NODE

/** The number of characters before a caret that directly follows one; null for any other selection. */
function lettersBeforeCaret(surface: HTMLElement): number | null {
  const selection = surface.ownerDocument.getSelection()
  const { anchorNode: node, anchorOffset } = selection ?? { anchorNode: null, anchorOffset: 0 }
  if (!selection?.isCollapsed || !isText(node) || anchorOffset === 0 || !surface.contains(node)) return null
  const before = surface.ownerDocument.createRange()
  before.setStart(surface, 0)
  before.setEnd(node, anchorOffset)
  return before.toString().length
}

function caretBehindLetters(surface: HTMLElement, letters: number): void {
  const texts = surface.ownerDocument.createTreeWalker(surface, NodeFilter.SHOW_TEXT)
  let rest = letters
  while (texts.nextNode()) {
    const node = texts.currentNode
    if (!isText(node)) continue
    if (rest <= node.length) return void surface.ownerDocument.getSelection()?.collapse(node, rest)
    rest -= node.length
  }
}

/**
 * Runs an editing command that changes lines but not their words. The caret stays behind its letter: the browser loses
 * it when a line becomes a list item.
 */
export function keepCaret(surface: HTMLElement, run: () => void): void {
  const letters = lettersBeforeCaret(surface)
  const text = surface.textContent
  run()
  if (letters !== null && text === surface.textContent) caretBehindLetters(surface, letters)
}
