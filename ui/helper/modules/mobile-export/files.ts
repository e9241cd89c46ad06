/*
 * Turns a tab's address into a conversation and a path, and a path into a name and type for the
 * phone. An address passes through the same check as values that come from elsewhere, so both ways
 * lead to the same kind of file. What doesn't fit gives null or a fallback, not an exception.
 */
import { shownFileName } from '#common/file-names.ts'

/** URLs of a conversation's files, and their names on the phone. */

export type ConversationFile = { sessionId: string; path: string }

const ADDRESS = 'vav-resource://file/session/'
const LONGEST_NAME = 160

const types: Record<string, string> = {
  pdf: 'application/pdf',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  pptx: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  mp4: 'video/mp4',
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  txt: 'text/plain',
  md: 'text/plain',
  csv: 'text/csv',
  json: 'application/json',
  zip: 'application/zip',
}

/**
 * Accepts unknown values, so that it can check decoded addresses and a slot's props alike.
 */
export const isFile = ({ sessionId, path }: Record<keyof ConversationFile, unknown>): boolean =>
  typeof sessionId === 'string' &&
  /^[A-Za-z0-9_-]{1,128}$/.test(sessionId) &&
  typeof path === 'string' &&
  path !== '' &&
  !path.includes('\0')

/** Parses the URL of a tab's file as a string, since older web views can't parse the custom scheme. */
export function fileFromAddress(address: unknown): ConversationFile | null {
  if (typeof address !== 'string' || !address.startsWith(ADDRESS)) return null
  // Cuts the query and fragment before decoding, so an encoded "?" or "#" stays part of the path.
  const [place = ''] = address.slice(ADDRESS.length).split(/[?#]/, 1)
  try {
    // Splits before decoding: "%2Fhome/a.csv" becomes "/home" and "a.csv", joined to
    // "/home/a.csv". A malformed escape throws and ends in null.
    const [sessionId = '', ...pieces] = place.split('/').map(decodeURIComponent)
    const file = { sessionId, path: pieces.join('/') }
    return isFile(file) ? file : null
  } catch {
    return null
  }
}

/** Truncates a text without splitting a surrogate pair. */
function beginningOf(text: string, most: number): string {
  // Iterates by code point but counts UTF-16 units, so an emoji counts as two and is kept or
  // dropped whole.
  let kept = ''
  for (const character of text) {
    if (kept.length + character.length > most) break
    kept += character
  }
  return kept
}

export function filenameOf(path: string): string {
  const name = shownFileName(path.split(/[\\/]/).pop() ?? '').replace(/[\0-\x1f\x7f/:\\]/g, '_')
  if (name.length <= LONGEST_NAME) return name || '帮手成果.bin'
  const dot = name.lastIndexOf('.')
  // A leading dot starts no extension, so ".aaa…" is cut like a plain name. An extension that
  // would fill the whole limit is cut too.
  const extension = dot > 0 && name.length - dot < LONGEST_NAME ? name.slice(dot) : ''
  return beginningOf(name.slice(0, name.length - extension.length), LONGEST_NAME - extension.length) + extension
}

export function mimeOf(name: string): string {
  const extension = /\.([^.]*)$/.exec(name)?.[1]?.toLowerCase() ?? ''
  // The own-property check keeps an ending such as "constructor" from finding a member of the
  // object's prototype.
  return (Object.hasOwn(types, extension) && types[extension]) || 'application/octet-stream'
}

/** Whether this web view can parse the URLs of files. */
export function fileResourceUrlsSupported(): boolean {
  try {
    const { protocol, host } = new URL(`${ADDRESS}morvia-capability-check/unused`)
    return protocol === 'vav-resource:' && host === 'file'
  } catch {
    return false
  }
}
