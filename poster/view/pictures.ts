import { bytesOfBase64 } from '#common/base64.ts'
import { Failure } from '#common/failure.ts'
import { posterFonts } from '../state/fonts.ts'

/** Loads all fonts of the posters, which measuring and drawing text require. */
export async function warmFonts(): Promise<void> {
  const loads = Object.values(posterFonts).map(({ family }) => document.fonts.load(`700 32px ${family}`))
  await Promise.all(loads).catch(cause => {
    throw new Failure('字体读取失败', { cause })
  })
}

/** Size of the LRU cache of blob URLs. */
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
 * Converts a data URL to a cached blob URL, so that renders don't copy megabytes of markup. Other URLs are returned
 * unchanged.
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
  // An undecodable picture is returned as it is; the browser then shows a broken image.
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
