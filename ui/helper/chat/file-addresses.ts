import { shownFileName } from '#common/file-names.ts'

/** URLs of a conversation's files. Handled as strings, as older web views can't parse the custom scheme. */

const scheme = 'vav-resource://file/session/'

/** Encodes the leading slash of an absolute path as %2F: a relay would collapse the double slash. */
const encoded = (path: string) =>
  path.replace(/\\/g, '/').split('/').map(encodeURIComponent).join('/').replace(/^\//, '%2F')

/** The id of an open file for modules (see `FileTab` in contract.ts). */
export const contentIdOf = (sessionId: string, path: string) =>
  `${scheme}${encodeURIComponent(sessionId)}/${encoded(path)}`

/** The URL from which the page loads a file. */
export const fileAddress = (sessionId: string, path: string) =>
  `files/${encodeURIComponent(sessionId)}/${encoded(path)}`

/** The name that is shown for a file, by its path or its name. */
export const nameOf = (path: string) => shownFileName(path.split(/[\\/]/).pop() || path)

export type FileKind = 'picture' | 'drawing' | 'video' | 'sound' | 'markdown' | 'text' | 'table' | 'html' | 'other'

const kinds: Record<Exclude<FileKind, 'other'>, string> = {
  picture: 'png jpg jpeg webp gif bmp avif',
  drawing: 'svg',
  video: 'mp4 webm mov m4v',
  sound: 'mp3 wav m4a ogg aac flac',
  markdown: 'md markdown',
  text: 'txt json srt vtt log yml yaml',
  table: 'xlsx csv tsv',
  html: 'html htm',
}

export const extensionOf = (path: string) => /\.([^.\\/]+)$/.exec(path)?.[1]?.toLowerCase() ?? ''

export function fileKind(path: string): FileKind {
  const extension = extensionOf(path)
  const found = Object.entries(kinds).find(([, extensions]) => extensions.split(' ').includes(extension))
  return (found?.[0] as FileKind | undefined) ?? 'other'
}

/** Extracts a local path from a link as models write them; undefined for web URLs. */
export function localPath(address: string): string | undefined {
  const plain = address.replace(/^file:\/\//i, '').replace(/^\/(?=[a-z]:)/i, '')
  const isPath = /^[a-z]:[\\/]/i.test(plain) || !/^(?:[a-z][a-z\d+.-]*:|\/\/|#|$)/i.test(plain)
  if (!isPath) return undefined
  const path = plain.replace(/^\.\//, '')
  try {
    return decodeURIComponent(path)
  } catch {
    return path
  }
}
