/** Compares `nodeType`, since `instanceof` fails for nodes of the iframe's own realm. */
export const isElement = (node: Node | null | undefined): node is HTMLElement => node?.nodeType === 1
export const isTextNode = (node: Node | null | undefined): node is Text => node?.nodeType === 3

/** The tags of block-level elements. */
const blockTags =
  /^(?:P|DIV|H[1-6]|UL|OL|LI|BLOCKQUOTE|PRE|TABLE|THEAD|TBODY|TFOOT|TR|TD|TH|HR|SECTION|ARTICLE|MAIN|HEADER|FOOTER|ASIDE|NAV|FIGURE|FIGCAPTION|ADDRESS|DL|DT|DD|FORM|FIELDSET|DETAILS|SUMMARY|CAPTION|COLGROUP|COL)$/
export const isBlock = (node: Node | null | undefined) => isElement(node) && blockTags.test(node.tagName)

/** The closest ancestor inside the body that matches the selector. */
export function around(body: HTMLElement, node: Node | null, selector: string): HTMLElement | null {
  const found = (isElement(node) ? node : node?.parentElement)?.closest<HTMLElement>(selector)
  return found && found !== body && body.contains(found) ? found : null
}

export const rangeIn = (body: HTMLElement): Range | null => {
  const selection = body.ownerDocument.getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null
  return range && body.contains(range.commonAncestorContainer) ? range : null
}

/** Whether it contains visible text, a picture or a rule. */
export const showsSomething = (part: DocumentFragment | HTMLElement) =>
  Boolean(part.textContent?.trim()) || part.querySelector('img,hr') !== null
