/** How many pictures stay ready to be drawn; older ones are made again when they are needed. */
const kept = 200
const addresses = new Map<string, string>()

function bytesOf(base64: string): Uint8Array<ArrayBuffer> | null {
  let text: string
  try {
    text = atob(base64)
  } catch {
    return null
  }
  const bytes = new Uint8Array(text.length)
  for (let index = 0; index < text.length; index++) bytes[index] = text.charCodeAt(index)
  return bytes
}

/**
 * The address to draw a picture from on the screen. A data address is decoded once, so a rebuild doesn't carry its
 * megabytes through the markup again; any other address is given back.
 */
export function pictureAddress(source: string): string {
  const known = addresses.get(source)
  if (known) {
    addresses.delete(source)
    addresses.set(source, known)
    return known
  }
  const [, type, data] = /^data:(image\/[a-z+.-]+);base64,(.*)$/s.exec(source) ?? []
  const bytes = data === undefined ? null : bytesOf(data)
  // What can't be decoded is left to the browser, which shows a broken picture.
  if (!type || !bytes) return source
  const address = URL.createObjectURL(new Blob([bytes], { type }))
  addresses.set(source, address)
  const [oldest] = addresses
  if (addresses.size > kept && oldest) {
    URL.revokeObjectURL(oldest[1])
    addresses.delete(oldest[0])
  }
  return address
}
