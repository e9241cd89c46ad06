import { type ArticleBlock, isText, walkBlocks } from './blocks.ts'

/**
 * An article's pictures are megabytes, and every autosave would carry them to a store that has them. So a body that is
 * saved over a known revision may name a picture of that revision by its place.
 */
const place = /^stored:(\d+)$/

/** The pictures of a body, one after another. */
export const picturesOf = (blocks: readonly ArticleBlock[]): string[] =>
  [...walkBlocks(blocks)].flatMap(block => (isText(block) || block.tag !== 'img' ? [] : [block.src ?? '']))

/** The body with places where the store has the picture. */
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

/** The picture that a source names by its place, if it does. */
export const storedPicture = (src: unknown, stored: readonly string[]): string | undefined =>
  typeof src === 'string' ? stored[Number(place.exec(src)?.[1])] : undefined
