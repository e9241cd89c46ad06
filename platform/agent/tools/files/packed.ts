import { unzipSync, zipSync } from 'fflate'
import { Failure } from '#common/failure.ts'

/**
 * A packed office document reduced to its XML, no longer compressed. What says to hold more than `most` bytes is refused;
 * what holds more than it says is cut there, so that no reader unpacks a few kilobytes into all memory.
 */
export function onlyXml(bytes: Uint8Array, most: number, refusal: string): Buffer {
  let size = 0
  try {
    const files = unzipSync(bytes, {
      filter({ name, originalSize }) {
        if (!/\.(xml|rels)$/i.test(name)) return false
        size += originalSize
        return size <= most
      },
    })
    if (size <= most) return Buffer.from(zipSync(files, { level: 0 }))
  } catch (error) {
    throw new Failure('这个文件已损坏，或者不是它名字所说的格式，无法读取', { cause: error })
  }
  throw new Failure(refusal)
}
