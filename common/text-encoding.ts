/** The encodings of text files. Without a mark at their beginning the bytes decide. */
export type TextEncoding = 'utf-8' | 'utf-16le' | 'gb18030'

/**
 * UTF-16 has a byte order mark. Anything else is UTF-8, unless it has more broken letters than Chinese ones: then it is
 * GB18030 or GBK, as older Chinese programs write. A UTF-8 file may well have a letter that some program has cut.
 */
export function encodingOf(bytes: Uint8Array): TextEncoding {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return 'utf-16le'
  if (bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf) return 'utf-8'
  try {
    new TextDecoder('utf-8', { fatal: true }).decode(bytes)
    return 'utf-8'
  } catch {}
  const text = new TextDecoder().decode(bytes)
  const broken = text.split('\ufffd').length - 1
  // Letters below U+0800 don't count: every sixth Chinese letter of GBK happens to look like one of them.
  const whole = text.replace(/[\0-\u07ff\ufffd]+/g, '').length
  return whole > broken ? 'utf-8' : 'gb18030'
}

/** Decodes a text file without its byte order mark. A broken letter becomes "�". */
export const decodeText = (bytes: Uint8Array): string => new TextDecoder(encodingOf(bytes)).decode(bytes)
