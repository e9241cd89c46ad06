import { type ArticleBlock, type ArticleTag, articleTags, isBlank } from '#common/articles/blocks.ts'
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

/** Converts one DOM node to blocks that are not validated yet. */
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
      // Unknown variants are refused by the validation that follows.
      ...(variant && { variant: variant as BlockVariant }),
      ...(href && { href }),
      ...(src && { src, alt: node.getAttribute('alt') ?? '' }),
      ...(style && { style }),
      children,
    },
  ]
}

const lastPictures = new WeakMap<Node, { given: string; src: string }>()

/** The picture's safe URL, cached by element: checking a long data URL at every key press would be slow. */
function pictureOf(image: HTMLElement): string {
  const given = image.getAttribute('src') ?? ''
  const last = lastPictures.get(image)
  if (last?.given === given) return last.src
  const src = safeUrl(given, true)
  lastPictures.set(image, { given, src })
  return src
}

/** Converts a DOM tree to validated blocks and drops what an article can't hold. */
export const blocksFromDom = (root: Node) => validateBlocks([...root.childNodes].flatMap(blocksOf))

/** Holds the caret in an empty article; it is not read as a block. */
const emptyLine = '<p><br></p>'

/** `pictureOf` has already passed the URL through `safeUrl`. */
const checkedPicture = (src: unknown) => String(src)

/**
 * Converts the body to blocks and back. Top-level nodes without a mutation since the last call are cached, so the cost
 * of a key press doesn't grow with the article.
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
    return isBlank(blocks) ? [] : blocks
  }

  /**
   * From now on unchanged nodes are read as the blocks that they show, to the letter: a text that comes back by an undo is
   * recognised by that, and a generated picture is written in another way than the editor's.
   */
  function remember(nodes: readonly Node[], blocks: readonly ArticleBlock[]): void {
    forget(changes.takeRecords())
    // The parser has merged adjacent texts, so nodes and blocks don't correspond: nothing is cached.
    if (nodes.length !== blocks.length) return
    for (const [at, node] of nodes.entries()) {
      const block = blocks[at] as ArticleBlock
      const tally = { nodes: 0, text: 0 }
      const checked = checkedBlocks.get(block) ?? { ...checkBlock(block, tally, checkedPicture), block }
      checkedBlocks.set(block, checked)
      known.set(node, [checked])
    }
  }

  /** Counts the leading nodes that already show the leading blocks. */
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
    remember(drawn, fresh)
  }

  return { read, show, remember: (blocks: readonly ArticleBlock[]) => remember([...body.childNodes], blocks) }
}
