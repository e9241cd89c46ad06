/** Characters of a whole data URL: about 2 MB of picture. */
export const MOST_PICTURE = 2_800_000

const pictureStart = /^data:image\/(?:png|jpeg|webp|gif);base64,/

/** Two quick looks: one pattern over a picture of megabytes would fill the engine's stack. */
function isPictureData(value: string): boolean {
  const start = pictureStart.exec(value)?.[0].length ?? value.length
  return value.length <= MOST_PICTURE && start < value.length && !/[^A-Za-z0-9+/=]/.test(value.slice(start))
}

/** An address that an article may hold, in its normal form, or nothing. With `image`, a picture itself counts, too. */
export function safeUrl(value: unknown, image = false): string {
  if (typeof value !== 'string') return ''
  if (image && isPictureData(value)) return value
  // Saves the parser a refused picture of megabytes.
  if (/^data:/i.test(value) || !URL.canParse(value)) return ''
  const url = new URL(value)
  return url.protocol === 'https:' && !url.username && !url.password ? url.href : ''
}
