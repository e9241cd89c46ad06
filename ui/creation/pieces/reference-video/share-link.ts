import { workLinkOf } from '#common/work-link.ts'

/** The video link in a pasted share text, without its query; undefined unless there is exactly one. */
export function parseShareLink(text: string): string | undefined {
  // In Chinese text no space separates the link from the following punctuation.
  const [found, ...others] = text.match(/https?:\/\/[^\s<>"'，。；！）》】]+/g) ?? []
  if (!found || others.length) return undefined
  const link = workLinkOf(found.replace(/[.,;!)]+$/, ''))
  return link && link.origin + link.pathname
}
