export type PictureType = 'png' | 'jpg' | 'webp'

export const pictureMediaTypes: Record<PictureType, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  webp: 'image/webp',
}

/** Models refuse a conversation that holds a picture of more than 5 MB as base64 text. */
export const MAX_MODEL_PICTURE_BYTES = (5 * 1024 * 1024 * 3) / 4
/** The limit for width and height in pixels. A small file can declare a larger picture. */
export const MAX_MODEL_PICTURE_SIDE = 8000

const startsWith = (bytes: Uint8Array, signature: readonly number[], at = 0) =>
  signature.every((byte, index) => bytes[at + index] === byte)

const ascii = (text: string) => [...text].map(letter => letter.charCodeAt(0))

/** The picture's type by its first bytes. File names and servers' content types aren't reliable. */
export function pictureType(bytes: Uint8Array): PictureType | null {
  if (startsWith(bytes, [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])) return 'png'
  if (startsWith(bytes, [0xff, 0xd8, 0xff])) return 'jpg'
  if (startsWith(bytes, ascii('RIFF')) && startsWith(bytes, ascii('WEBP'), 8)) return 'webp'
  return null
}
