import { workLinkOf } from '#common/work-link.ts'

/** The one link to a published video in a pasted share text, without what follows its path. */
export function parseShareLink(text: string): string | undefined {
  // Chinese text goes on right behind the link's closing comma.
  const [found, ...others] = text.match(/https?:\/\/[^\s<>"'，。；！）》】]+/g) ?? []
  if (!found || others.length) return undefined
  const link = workLinkOf(found.replace(/[.,;!)]+$/, ''))
  return link && link.origin + link.pathname
}
