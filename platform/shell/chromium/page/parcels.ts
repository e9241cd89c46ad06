/// <reference lib="es2024.string" />

/** The path of a byte buffer or a long text within its message. */
type Place = { path: string[]; size: number; kind: 'part' | 'whole' | 'text' }

/**
 * Encodes the messages between a page and the main process: as JSON text, or as bytes when they hold byte buffers, or
 * texts so long that JSON would block the page. Both ends use it; self-contained, as it is also injected as text.
 */
export default function createParcels() {
  const bytesOf = (value: unknown) =>
    value instanceof ArrayBuffer
      ? new Uint8Array(value)
      : ArrayBuffer.isView(value)
        ? new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
        : null
  /** In characters. */
  const PIECE = 65_536
  /**
   * Encodes a text in pieces. Allocating three bytes per character for all of a long text would take several times as
   * long as encoding it.
   */
  function encoded(text: string): Uint8Array<ArrayBuffer>[] {
    const encoder = new TextEncoder()
    const room = new Uint8Array(3 * Math.min(text.length, PIECE))
    const parts: Uint8Array<ArrayBuffer>[] = []
    for (let at = 0; at < text.length; ) {
      const last = text.charCodeAt(at + PIECE - 1)
      // Doesn't split a surrogate pair.
      const end = at + PIECE - (last >= 0xd800 && last < 0xdc00 ? 1 : 0)
      parts.push(room.slice(0, encoder.encodeInto(text.slice(at, end), room).written))
      at = end
    }
    return parts
  }
  const sizeOf = (parts: Uint8Array[]) => parts.reduce((sum, { length }) => sum + length, 0)

  /** In characters. */
  const LONG_TEXT = 100_000
  /** Lone surrogates can't be encoded as UTF-8, so texts with them stay in the JSON. */
  const isLong = (value: unknown) => typeof value === 'string' && value.length > LONG_TEXT && value.isWellFormed()
  const holdsApart = (value: unknown, texts: boolean): boolean =>
    typeof value === 'object' && value !== null
      ? bytesOf(value) !== null || Object.values(value).some(member => holdsApart(member, texts))
      : texts && isLong(value)

  type Apart = { buffers: Uint8Array[]; places: Place[]; texts: boolean }
  /** Copies a value and moves byte buffers and long texts to `buffers`, with their paths in `places`. */
  function takeOut(value: unknown, path: string[], apart: Apart): unknown {
    const { buffers, places, texts } = apart
    const isText = texts && isLong(value)
    const bytes = isText ? null : bytesOf(value)
    const parts = isText ? encoded(value as string) : bytes && [bytes]
    if (parts) {
      for (const part of parts) buffers.push(part)
      places.push({
        path,
        size: sizeOf(parts),
        kind: isText ? 'text' : value instanceof ArrayBuffer ? 'whole' : 'part',
      })
      return null
    }
    if (!holdsApart(value, texts)) return value
    const copy = (member: unknown, key: string | number) => takeOut(member, [...path, String(key)], apart)
    if (Array.isArray(value)) return Array.from(value, copy)
    return Object.fromEntries(Object.entries(value as object).map(([key, member]) => [key, copy(member, key)]))
  }

  /** The paths may come from a page: only own members are followed, and only null placeholders are replaced. */
  const step = (value: unknown, key: string): unknown => Object.getOwnPropertyDescriptor(Object(value), key)?.value

  function putBack(message: unknown, places: Place[], bytes: Uint8Array, translate: (text: string) => string) {
    const contentOf = (part: Uint8Array, kind: Place['kind']) => {
      if (kind === 'text') return translate(new TextDecoder('utf-8', { ignoreBOM: true }).decode(part))
      const copy = new Uint8Array(part)
      return kind === 'whole' ? copy.buffer : copy
    }
    let start = 0
    for (const { path, size, kind } of places) {
      const part = bytes.subarray(start, start + size)
      start += size
      if (path.reduce(step, message) !== null) continue
      const owner = path.slice(0, -1).reduce(step, message) as Record<string, unknown>
      owner[path.at(-1) ?? ''] = contentOf(part, kind)
    }
  }

  const withHead = (json: string) => {
    const parts = encoded(json)
    const head = new Uint8Array(4)
    new DataView(head.buffer).setUint32(0, sizeOf(parts))
    return [head, ...parts]
  }

  return {
    /** Converts a packed text to the byte format. */
    asBytes: (text: string): Uint8Array<ArrayBuffer>[] => withHead(`{"message":${text},"places":[]}`),
    /** `translate` changes the JSON text. With `texts` long texts are sent as bytes, untranslated. */
    pack(message: object, translate = (text: string) => text, texts = false): string | Uint8Array<ArrayBuffer>[] {
      if (!holdsApart(message, texts)) return translate(JSON.stringify(message))
      const buffers: Uint8Array<ArrayBuffer>[] = []
      const places: Place[] = []
      const copy = takeOut(message, [], { buffers, places, texts })
      return [...withHead(translate(JSON.stringify({ message: copy, places }))), ...buffers]
    },
    unpack(data: string | Uint8Array, translate = (text: string) => text): unknown {
      if (typeof data === 'string') return JSON.parse(translate(data))
      const length = new DataView(data.buffer, data.byteOffset).getUint32(0)
      const text = new TextDecoder().decode(data.subarray(4, 4 + length))
      const { message, places } = JSON.parse(translate(text)) as { message: unknown; places: Place[] }
      putBack(message, places, data.subarray(4 + length), translate)
      return message
    },
  }
}
