import type { ClipboardEvent } from 'react'
import { workLinkOf } from '#common/work-link.ts'

/** The video link in a pasted share text, without its query; undefined unless there is exactly one. */
export function parseShareLink(text: string): string | undefined {
  // In Chinese text no space separates the link from the following punctuation.
  const [found, ...others] = text.match(/https?:\/\/[^\s<>"'，。；！）》】]+/g) ?? []
  if (!found || others.length) return undefined
  const link = workLinkOf(found.replace(/[.,;!)]+$/, ''))
  return link && link.origin + link.pathname
}

/** Handles a paste into a field for one link: a pasted link takes the place of all that stands there. */
export function pasteShareLink({
  clipboardData,
  currentTarget,
}: ClipboardEvent<HTMLInputElement | HTMLTextAreaElement>) {
  if (parseShareLink(clipboardData.getData('text/plain'))) currentTarget.select()
}
