import type { ArticleBlock } from '#common/articles/blocks.ts'
import { renderBody } from '#common/articles/markup.ts'
import { isElement } from './nodes.ts'

/** What each streaming body shows, one text a top-level node. */
const shown = new WeakMap<HTMLElement, string[]>()

/** How far from the end the reader may be and still follow the text, in pixels. */
const NEAR_END = 48

const textOf = (node: Node) => (isElement(node) ? node.outerHTML : (node.textContent ?? ''))

function appear(node: Node): void {
  if (!isElement(node) || matchMedia('(prefers-reduced-motion: reduce)').matches) return
  node.animate(
    [
      { opacity: 0.35, transform: 'translateY(3px)' },
      { opacity: 1, transform: 'none' },
    ],
    { duration: 180 },
  )
}

/**
 * Shows what a generation has written so far and locks the body, or, without a preview, gives the article back.
 * Only what changed is drawn anew, so that the beginning doesn't flicker while the end is written.
 */
export function streamArticlePreview(
  body: HTMLElement,
  preview: readonly ArticleBlock[] | null,
  article: readonly ArticleBlock[],
): void {
  const before = shown.get(body)
  if (!preview) {
    if (before) body.innerHTML = renderBody(article)
    shown.delete(body)
    body.contentEditable = 'true'
    body.removeAttribute('aria-busy')
    return
  }
  const page = body.ownerDocument.scrollingElement ?? body
  const follows = !before || page.scrollHeight - page.scrollTop - page.clientHeight < NEAR_END
  const template = body.ownerDocument.createElement('template')
  template.innerHTML = renderBody(preview)
  const nodes = [...template.content.childNodes]
  const texts = nodes.map(textOf)
  for (const [at, node] of nodes.entries()) {
    const old = body.childNodes[at]
    if (old && before && texts[at] === before[at]) continue
    if (old) old.replaceWith(node)
    else body.append(node)
    appear(node)
  }
  while (body.childNodes.length > nodes.length) body.lastChild?.remove()
  shown.set(body, texts)
  body.contentEditable = 'false'
  body.setAttribute('aria-busy', 'true')
  if (follows) page.scrollTop = page.scrollHeight
}
