import { type ArticleBlock, type ArticleTag, articleTags } from '#common/articles/blocks.ts'
import type { BlockVariant } from '#common/articles/themes/index.ts'
import { safeUrl } from '#common/articles/urls.ts'
import { styleNames, validateBlocks } from '#common/articles/validate.ts'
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
