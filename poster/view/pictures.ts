import { bytesOfBase64 } from '#common/base64.ts'
import { Failure } from '#common/failure.ts'
import { posterFonts } from '../state/fonts.ts'

/** Loads the typefaces of all posters, so that text is measured and drawn with its own. */
export async function warmFonts(): Promise<void> {
  const loads = Object.values(posterFonts).map(({ family }) => document.fonts.load(`700 32px ${family}`))
  await Promise.all(loads).catch(cause => {
    throw new Failure('字体读取失败', { cause })
  })
}

/** How many pictures stay ready to be drawn; older ones are made again when they are needed. */
const kept = 200
const addresses = new Map<string, string>()

function blobOf(type: string, data: string): Blob | null {
  try {
    return new Blob([bytesOfBase64(data)], { type })
  } catch {
    return null
  }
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
  const picture = type && data ? blobOf(type, data) : null
  // What can't be decoded is left to the browser, which shows a broken picture.
  if (!picture) return source
  const address = URL.createObjectURL(picture)
  addresses.set(source, address)
  const [oldest] = addresses
  if (addresses.size > kept && oldest) {
    URL.revokeObjectURL(oldest[1])
    addresses.delete(oldest[0])
  }
  return address
}
