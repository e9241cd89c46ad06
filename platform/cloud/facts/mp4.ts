/*
 * Reads duration, picture size and the presence of sound from an MP4 or QuickTime file, which is a
 * tree of nested boxes. boxes walks one level lazily, child follows a path of types downwards, and
 * mp4Facts uses both to reach the movie head and then each track. Without a moov box holding an
 * mvhd box the result is null.
 */
import type { Track } from './index.ts'
import type { Reader } from './reader.ts'

type Box = { type: string; from: number; to: number }

/** The boxes between two offsets. Their contents are read only by whoever wants them. */
async function* boxes(reader: Reader, start: number, end: number): AsyncGenerator<Box> {
  for (let at = start; at + 8 <= end; ) {
    const head = await reader.bytes(at, 16)
    const short = head.readUInt32BE(0)
    const long = short === 1
    // A length of 1 announces a 64-bit length behind the type, and 0 means up to the end: at 100
    // with end 500 it gives 400.
    const length = long ? Number(head.readBigUInt64BE(8)) : short === 0 ? end - at : short
    // A length of 0 in the 64-bit field would keep the loop on the same spot forever.
    if (length < 8) return
    yield { type: head.toString('latin1', 4, 8), from: at + (long ? 16 : 8), to: Math.min(at + length, end) }
    at += length
  }
}

/**
 * Follows the first box of each type and does not try a later sibling when the deeper path is
 * missing.
 */
async function child(reader: Reader, { from, to }: Box, ...[type, ...deeper]: string[]): Promise<Box | null> {
  for await (const box of boxes(reader, from, to))
    if (box.type === type) return deeper.length === 0 ? box : child(reader, box, ...deeper)
  return null
}

/** Duration and, where there is a picture track, its size as it is shown. */
export async function mp4Facts(reader: Reader): Promise<Track | null> {
  const moov = await child(reader, { type: '', from: 0, to: reader.size }, 'moov')
  const mvhd = moov && (await child(reader, moov, 'mvhd'))
  if (!mvhd) return null
  const head = await reader.bytes(mvhd.from, 32)
  // Version 1 has 64-bit times, which move the fields back. Units divided by units per second:
  // 6000 / 600 is 10 seconds.
  const duration =
    head.readUInt8(0) === 1
      ? Number(head.readBigUInt64BE(24)) / head.readUInt32BE(20)
      : head.readUInt32BE(16) / head.readUInt32BE(12)

  const found: Track = { duration }
  for await (const track of boxes(reader, moov.from, moov.to)) {
    const handler = track.type === 'trak' && (await child(reader, track, 'mdia', 'hdlr'))
    const type = handler && (await reader.bytes(handler.from, 12)).toString('latin1', 8, 12)
    if (type === 'soun') found.has_audio = true
    // Once a width is known, further video tracks are ignored.
    const tkhd = type === 'vide' && !found.width && (await child(reader, track, 'tkhd'))
    if (tkhd) Object.assign(found, shownSize(await reader.bytes(tkhd.from, 96)))
  }
  return found
}

/** Phones film lying down and note a quarter turn in the track's matrix. */
function shownSize(tkhd: Buffer) {
  const matrix = tkhd.readUInt8(0) === 1 ? 52 : 40
  // Sizes are 16.16 fixed point, so a stored 35,389,440 is 540 pixels.
  const width = Math.round(tkhd.readUInt32BE(matrix + 36) / 65_536)
  const height = Math.round(tkhd.readUInt32BE(matrix + 40) / 65_536)
  const turned = tkhd.readInt32BE(matrix) === 0 && tkhd.readInt32BE(matrix + 4) !== 0
  return turned ? { width: height, height: width } : { width, height }
}
