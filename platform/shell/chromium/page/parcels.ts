/** Where a byte buffer stood in the message that it was taken out of. */
type Place = { path: string[]; size: number; whole: boolean }

/**
 * Messages as a socket carries them: a text of JSON, or bytes when the message holds byte buffers, which JSON can't.
 * Both ends speak it. The function refers to nothing outside itself, because it's also sent into pages as text.
 */
export default function createParcels() {
  const bytesOf = (value: unknown) =>
    value instanceof ArrayBuffer
      ? new Uint8Array(value)
      : ArrayBuffer.isView(value)
        ? new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
        : null
  const holdsBytes = (value: unknown): boolean =>
    typeof value === 'object' && value !== null && (bytesOf(value) !== null || Object.values(value).some(holdsBytes))

  /** Copies a value without its buffers, which go into `buffers` and leave their place in `places`. */
  function takeOut(value: unknown, path: string[], buffers: Uint8Array[], places: Place[]): unknown {
    const bytes = bytesOf(value)
    if (bytes) {
      buffers.push(bytes)
      places.push({ path, size: bytes.length, whole: value instanceof ArrayBuffer })
      return null
    }
    if (!holdsBytes(value)) return value
    const copy = (member: unknown, key: string | number) => takeOut(member, [...path, String(key)], buffers, places)
    if (Array.isArray(value)) return Array.from(value, copy)
    return Object.fromEntries(Object.entries(value as object).map(([key, member]) => [key, copy(member, key)]))
  }

  /** A page has a say in the paths: they lead through the message's own members, to a gap that was left, or nowhere. */
  const step = (value: unknown, key: string): unknown => Object.getOwnPropertyDescriptor(Object(value), key)?.value

  function putBack(message: unknown, places: Place[], bytes: Uint8Array) {
    let start = 0
    for (const { path, size, whole } of places) {
      const copy = new Uint8Array(bytes.subarray(start, start + size))
      start += size
      if (path.reduce(step, message) !== null) continue
      const owner = path.slice(0, -1).reduce(step, message) as Record<string, unknown>
      owner[path.at(-1) ?? ''] = whole ? copy.buffer : copy
    }
  }

  const withHead = (json: string) => {
    const text = new TextEncoder().encode(json)
    const head = new Uint8Array(4)
    new DataView(head.buffer).setUint32(0, text.length)
    return [head, text]
  }

  return {
    /** A packed text in the form that messages with buffers have. */
    asBytes: (text: string): Uint8Array<ArrayBuffer>[] => withHead(`{"message":${text},"places":[]}`),
    /** `translate` sees the JSON text before it leaves. */
    pack(message: object, translate = (text: string) => text): string | Uint8Array<ArrayBuffer>[] {
      if (!holdsBytes(message)) return translate(JSON.stringify(message))
      const buffers: Uint8Array<ArrayBuffer>[] = []
      const places: Place[] = []
      const copy = takeOut(message, [], buffers, places)
      return [...withHead(translate(JSON.stringify({ message: copy, places }))), ...buffers]
    },
    unpack(data: string | Uint8Array, translate = (text: string) => text): unknown {
      if (typeof data === 'string') return JSON.parse(translate(data))
      const length = new DataView(data.buffer, data.byteOffset).getUint32(0)
      const text = new TextDecoder().decode(data.subarray(4, 4 + length))
      const { message, places } = JSON.parse(translate(text)) as { message: unknown; places: Place[] }
      putBack(message, places, data.subarray(4 + length))
      return message
    },
  }
}
