import { type ArticleBlock, isText } from '#common/articles/blocks.ts'
import { sha256 } from '../../sha256.ts'

/** The placeholder URL of a picture in texts for the model. `.invalid` domains never resolve. */
const referenceOf = (src: string) => `https://article-images.invalid/${sha256(src)}`

const withSources = (blocks: readonly ArticleBlock[], sourceOf: (src: string) => string): ArticleBlock[] =>
  blocks.map(block => {
    if (isText(block)) return block
    if (block.tag === 'img') return { ...block, src: sourceOf(block.src ?? '') }
    return block.children ? { ...block, children: withSources(block.children, sourceOf) } : block
  })

/** Replaces pictures by placeholder URLs, and tells which picture each one stands for. */
export function abstractImages(blocks: readonly ArticleBlock[]) {
  const assets: Record<string, string> = {}
  const abstracted = withSources(blocks, src => {
    const reference = referenceOf(src)
    assets[reference] = src
    return reference
  })
  return { blocks: abstracted, assets }
}

/** Puts the pictures back in place of their placeholders. */
export const restoreImages = (blocks: readonly ArticleBlock[], assets: Readonly<Record<string, string>>) =>
  withSources(blocks, src => (Object.hasOwn(assets, src) ? (assets[src] ?? src) : src))
