import { type ArticleBlock, isText, walkBlocks } from './blocks.ts'

/**
 * Saves bandwidth: an article's pictures are megabytes long, and autosave would send them every time. A body that is
 * saved over a known revision refers to that revision's pictures by index instead: "stored:3".
 */
const place = /^stored:(\d+)$/

/** The sources of all pictures, in order. */
export const picturesOf = (blocks: readonly ArticleBlock[]): string[] =>
  [...walkBlocks(blocks)].flatMap(block => (isText(block) || block.tag !== 'img' ? [] : [block.src ?? '']))

/** Replaces pictures that the store already has by references. */
export const withoutStored = (blocks: readonly ArticleBlock[], stored: readonly string[]): ArticleBlock[] =>
  blocks.map(block => {
    if (isText(block)) return block
    const { src, children } = block
    const at = src?.startsWith('data:') ? stored.indexOf(src) : -1
    return {
      ...block,
      ...(at >= 0 && { src: `stored:${at}` }),
      ...(children && { children: withoutStored(children, stored) }),
    }
  })

/** Resolves a reference to a stored picture; undefined if `src` is none. */
export const storedPicture = (src: unknown, stored: readonly string[]): string | undefined =>
  typeof src === 'string' ? stored[Number(place.exec(src)?.[1])] : undefined
