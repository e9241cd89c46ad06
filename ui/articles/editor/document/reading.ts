import { type ArticleBlock, type ArticleTag, articleTags, isText } from '#common/articles/blocks.ts'
import { blockHtml } from '#common/articles/markup.ts'
import type { BlockVariant } from '#common/articles/themes/index.ts'
import {
  type CheckedBlock,
  checkBlock,
  checkLength,
  countBlock,
  joinChecked,
  safeUrl,
  styleNames,
  validateBlocks,
} from '#common/articles/validate.ts'
import { isElement, isTextNode } from './nodes.ts'

const dropped = new Set(['script', 'style', 'iframe', 'object', 'embed', 'video', 'audio'])
const renamed: Record<string, string> = { div: 'p', font: 'span', strike: 's', del: 's' }
const fontSizes: Record<string, number> = { 1: 10, 2: 13, 3: 16, 4: 18, 5: 24, 6: 32, 7: 36 }

const isTag = (tag: string): tag is ArticleTag => articleTags.some(known => known === tag)

function styleOf(element: HTMLElement): Record<string, string> | undefined {
  const style: Record<string, string> = {}
  if (element.hasAttribute('style'))
    for (const name of styleNames) {
      const value = element.style?.getPropertyValue(name)
      if (value) style[name] = value
    }
  if (element.tagName === 'FONT') {
    const [colour, size] = [element.getAttribute('color'), element.getAttribute('size')]
    if (colour) style.color = colour
    if (size) style['font-size'] = `${fontSizes[size] ?? 16}px`
  }
  return Object.keys(style).length > 0 ? style : undefined
}

/** What one node of a document is in an article: unchecked blocks, or nothing. */
export function blocksOf(node: Node): ArticleBlock[] {
  if (isTextNode(node)) return [{ text: node.data }]
  if (!isElement(node)) return []
  const name = node.tagName.toLowerCase()
  if (dropped.has(name)) return []
  const tag = renamed[name] ?? name
  const children = [...node.childNodes].flatMap(blocksOf)
  if (!isTag(tag)) return children
  const href = tag === 'a' ? safeUrl(node.getAttribute('href')) : ''
  if (tag === 'a' && !href) return children
  const src = tag === 'img' ? pictureOf(node) : ''
  if (tag === 'img' && !src) return []
  const variant = node.getAttribute('data-wg-variant')
  const style = styleOf(node)
  return [
    {
      tag,
      // The check behind this refuses a variant that doesn't exist.
      ...(variant && { variant: variant as BlockVariant }),
      ...(href && { href }),
      ...(src && { src, alt: node.getAttribute('alt') ?? '' }),
      ...(style && { style }),
      children,
    },
  ]
}

const lastPictures = new WeakMap<Node, { given: string; src: string }>()

/** A picture is checked once, not at every key of the paragraph around it. */
function pictureOf(image: HTMLElement): string {
  const given = image.getAttribute('src') ?? ''
  const last = lastPictures.get(image)
  if (last?.given === given) return last.src
  const src = safeUrl(given, true)
  lastPictures.set(image, { given, src })
  return src
}

/** The document as the blocks of an article; whatever no article may hold is gone. */
export const blocksFromDom = (root: Node) => validateBlocks([...root.childNodes].flatMap(blocksOf))

/** Where the caret goes in an article without a word; it is no block. */
const emptyLine = '<p><br></p>'
const isEmpty = ([first, ...rest]: readonly ArticleBlock[]) => {
  if (!first || rest.length > 0 || isText(first)) return !first
  const { tag, variant, style, children = [] } = first
  const isBreak = (child: ArticleBlock) => (isText(child) ? !child.text : child.tag === 'br')
  return tag === 'p' && !variant && !style && children.length <= 1 && children.every(isBreak)
}

/** The reading has put it through `safeUrl`, once. */
const checkedPicture = (src: unknown) => String(src)

/**
 * Reads the body as blocks and shows blocks in it. Top-level nodes that didn't change since the last look are neither
 * read nor drawn again, so a key costs the same however many pictures the article holds.
 */
export function createBodyReader(body: HTMLElement) {
  const known = new WeakMap<Node, readonly CheckedBlock[]>()
  const checkedBlocks = new WeakMap<ArticleBlock, CheckedBlock>()

  function forget(records: MutationRecord[]): void {
    for (const { target, addedNodes } of records) {
      for (const node of addedNodes) known.delete(node)
      for (let node: Node | null = target; node && node !== body; node = node.parentNode) known.delete(node)
    }
  }
  const changes = new MutationObserver(forget)
  changes.observe(body, { subtree: true, childList: true, characterData: true, attributes: true })

  function read(): ArticleBlock[] {
    forget(changes.takeRecords())
    const tally = { nodes: 0, text: 0 }
    const checked = [...body.childNodes].flatMap(node => {
      const before = known.get(node)
      if (before) return before.map(block => countBlock(block, tally))
      const now = blocksOf(node).map(block => checkBlock(block, tally, checkedPicture))
      known.set(node, now)
      for (const block of now) checkedBlocks.set(block.block, block)
      return now
    })
    checkLength(checked.length)
    const blocks = joinChecked(checked)
    return isEmpty(blocks) ? [] : blocks
  }

  /** The nodes that show these blocks already, from one end. */
  function alike(nodes: readonly Node[], blocks: readonly ArticleBlock[]): number {
    const most = Math.min(nodes.length, blocks.length)
    for (let count = 0; count < most; count++) {
      const shown = known.get(nodes[count] as Node)
      if (shown?.length !== 1 || shown[0]?.block !== blocks[count]) return count
    }
    return most
  }

  function show(blocks: readonly ArticleBlock[]): void {
    forget(changes.takeRecords())
    const nodes = [...body.childNodes]
    const start = alike(nodes, blocks)
    const end = alike(nodes.slice(start).reverse(), blocks.slice(start).reverse())
    const fresh = blocks.slice(start, blocks.length - end)
    const template = body.ownerDocument.createElement('template')
    template.innerHTML = blocks.length > 0 ? fresh.map(blockHtml).join('') : emptyLine
    const drawn = [...template.content.childNodes]
    for (const node of nodes.slice(start, nodes.length - end)) node.remove()
    body.insertBefore(template.content, nodes[nodes.length - end] ?? null)
    changes.takeRecords()
    // Neighbouring texts have become one node: then the nodes are read again.
    if (drawn.length !== fresh.length) return
    for (const [at, node] of drawn.entries()) {
      const block = fresh[at]
      const checked = block && checkedBlocks.get(block)
      if (checked) known.set(node, [checked])
    }
  }

  return { read, show }
}
