import type { ArticleBlock } from '#common/articles/blocks.ts'
import { blockHtml } from '#common/articles/markup.ts'
import { validateBlocks } from '#common/articles/validate.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { isElement } from './nodes.ts'

type Shown = {
  /** The markup of each block. */
  texts: string[]
  /** Start and target of the last smooth scroll. */
  from: number
  to: number
  /** The article before the generation, and its scroll position. */
  before: { texts: readonly string[]; top: number }
}

/** The state of each body that shows a live preview. */
const streaming = new WeakMap<HTMLElement, Shown>()

/** Auto-scroll continues while the reader is within this distance of the end, in pixels. */
const NEAR_END = 48

const isCalm = () => matchMedia('(prefers-reduced-motion: reduce)').matches

function appear(node: Node): void {
  if (!isElement(node) || isCalm()) return
  node.animate(
    [
      { opacity: 0.35, transform: 'translateY(3px)' },
      { opacity: 1, transform: 'none' },
    ],
    { duration: 180 },
  )
}

/** Fades in only the text that was appended to a paragraph. */
function grow(node: HTMLElement, before: number): void {
  if (isCalm()) return
  const page = node.ownerDocument
  const walk = page.createTreeWalker(node, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walk.nextNode()) texts.push(walk.currentNode as Text)
  let passed = 0
  for (const text of texts) {
    const old = Math.max(0, before - passed)
    passed += text.length
    if (old >= text.length) continue
    const part = page.createElement('span')
    part.dataset.fresh = ''
    const end = text.splitText(old)
    end.replaceWith(part)
    part.append(end)
    part.animate([{ opacity: 0 }, { opacity: 1 }], { duration: 400 })
  }
}

/** Counts the equal blocks at both ends, which are not drawn again. */
function alike(before: readonly string[], now: readonly string[]): [start: number, end: number] {
  const most = Math.min(before.length, now.length)
  let start = 0
  while (start < most && before[start] === now[start]) start++
  let end = 0
  while (end < most - start && before.at(-1 - end) === now.at(-1 - end)) end++
  return [start, end]
}

/** Replaces only the blocks whose markup has changed, and returns the markup of all. */
function draw(body: HTMLElement, before: readonly string[], blocks: readonly ArticleBlock[], comesUp: boolean) {
  const texts = validateBlocks(blocks).map(blockHtml)
  const old = [...body.childNodes]
  const template = body.ownerDocument.createElement('template')
  const parse = (from: number, to: number) => {
    template.innerHTML = texts.slice(from, to).join('')
    return [...template.content.childNodes]
  }
  let [start, end] = old.length === before.length ? alike(before, texts) : [0, 0]
  let fresh = parse(start, texts.length - end)
  // Adjacent text nodes were merged by the parser, so nodes and blocks don't correspond: everything is drawn again.
  if (fresh.length !== texts.length - end - start) {
    start = 0
    end = 0
    fresh = parse(0, texts.length)
  }
  const gone = old.slice(start, old.length - end)
  const next = old[old.length - end] ?? null
  for (const [at, node] of fresh.entries()) {
    const place = gone[at]
    if (place) body.replaceChild(node, place)
    else body.insertBefore(node, next)
    if (!comesUp) continue
    const written = place?.textContent ?? ''
    const grows = isElement(node) && node.nodeName === place?.nodeName && written !== ''
    if (grows && node.textContent?.startsWith(written)) grow(node, written.length)
    else appear(node)
  }
  for (const node of gone.slice(fresh.length)) node.remove()
  return texts
}

const endOf = (page: Element) => page.scrollHeight - page.clientHeight

/** Compares with the last scroll target too, as a loaded picture or a resize moves the end away from the reader. */
const isAtEnd = (page: Element, shown: Shown | undefined) =>
  page.scrollTop > Math.min(endOf(page), shown?.to ?? 0) - NEAR_END

/** Scrolls to the first changed block, or back to the former position if nothing has changed. */
function showChange(body: HTMLElement, { texts: before, top }: Shown['before'], now: readonly string[]): void {
  const page = body.ownerDocument.scrollingElement ?? body
  const [start, end] = alike(before, now)
  const changed = body.children[start]
  if (before.length === 0) return
  if (start + end === Math.max(before.length, now.length) || !changed) page.scrollTop = top
  else page.scrollTop += changed.getBoundingClientRect().top - page.clientHeight / 4
}

/** Ends the live preview, if there is one: shows the article and unlocks the body. */
export function endArticlePreview(body: HTMLElement, article: readonly ArticleBlock[]): boolean {
  const shown = streaming.get(body)
  if (shown) {
    const follows = isAtEnd(body.ownerDocument.scrollingElement ?? body, shown)
    for (const part of body.querySelectorAll('[data-fresh]')) part.replaceWith(...part.childNodes)
    body.normalize()
    const texts = draw(body, shown.texts, article, false)
    if (follows) showChange(body, shown.before, texts)
    streaming.delete(body)
  }
  body.contentEditable = 'true'
  body.removeAttribute('aria-busy')
  return shown !== undefined
}

/** Shows what a generation has written so far and locks the body; without a preview, ends it. */
export function streamArticlePreview(
  body: HTMLElement,
  preview: readonly ArticleBlock[] | null,
  article: readonly ArticleBlock[],
): void {
  if (!preview) return void endArticlePreview(body, article)
  const page = body.ownerDocument.scrollingElement ?? body
  const shown = streaming.get(body)
  const before = shown?.before ?? { texts: article.map(blockHtml), top: page.scrollTop }
  const isNear = isAtEnd(page, shown)
  const isOnTheWay = shown !== undefined && page.scrollTop > shown.from && page.scrollTop < shown.to
  const texts = draw(body, shown?.texts ?? before.texts, preview, true)
  if (!shown) {
    body.contentEditable = 'false'
    body.setAttribute('aria-busy', 'true')
  }
  const to = endOf(page)
  streaming.set(body, { texts, from: page.scrollTop, to, before })
  // Doesn't scroll when the text is unchanged, as while only pictures are being made.
  const begins = !shown && !deepEqual(texts, before.texts)
  if (begins || (shown && (isNear || isOnTheWay)))
    page.scrollTo({ top: to, behavior: shown && !isCalm() ? 'smooth' : 'instant' })
}
