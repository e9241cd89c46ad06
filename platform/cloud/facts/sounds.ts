/*
 * Works out how long WAV, FLAC, MP3 and AAC files play, and reads the main header of AVI files.
 * WAV, FLAC and AVI state enough in their headers for a division or a product. MP3 and AAC share
 * framesFrom, which hops from frame to frame with the parser it is given, though MP3 first looks
 * for a stated frame count. The duration functions return null when they find nothing usable.
 */
import type { Track } from './index.ts'
import type { Reader } from './reader.ts'

export async function wavDuration(reader: Reader): Promise<number | null> {
  let bytesPerSecond = 0
  // Chunks begin behind the 12 bytes of RIFF, length and WAVE.
  for (let at = 12; at + 8 <= reader.size; ) {
    const head = await reader.bytes(at, 20)
    const name = head.toString('latin1', 0, 4)
    const length = head.readUInt32LE(4)
    if (name === 'fmt ') bytesPerSecond = head.readUInt32LE(16)
    // A recorder that never came back to write the length leaves it 0 or at its maximum.
    if (name === 'data' && bytesPerSecond > 0) {
      // What the file really holds caps the stated length. With 88,244 bytes, data at 36 and
      // length 0, rest is 88,200, which at 44,100 bytes per second is 2 seconds.
      const rest = reader.size - at - 8
      return (length === 0 ? rest : Math.min(length, rest)) / bytesPerSecond
    }
    // Chunks are padded to an even length: one of 5 bytes takes 8 + 5 + 1 = 14.
    at += 8 + length + (length % 2)
  }
  return null
}

export async function aviFacts(reader: Reader): Promise<Track> {
  const header = (await reader.bytes(32, 40)).subarray(0, 40)
  // Microseconds per frame times frames: 40,000 * 50 / 1e6 is 2 seconds.
  const duration = (header.readUInt32LE(0) * header.readUInt32LE(16)) / 1e6
  // Latin1 maps each byte to one character, and the s flag lets the dot match length bytes that
  // look like line breaks.
  const has_audio = /strh.{4}auds/s.test((await reader.bytes(0, 32_768)).toString('latin1'))
  return { duration, width: header.readUInt32LE(32), height: header.readUInt32LE(36), has_audio }
}

export async function flacDuration(reader: Reader): Promise<number | null> {
  const info = await reader.bytes(18, 8)
  const rate = info.readUIntBE(0, 3) >>> 4
  // The count has 36 bits. Multiplying places the upper four, since a shift would be cut to 32
  // bits.
  const samples = (info.readUInt8(3) & 0x0f) * 2 ** 32 + info.readUInt32BE(4)
  return rate === 0 ? null : samples / rate
}

const rates = [44_100, 48_000, 32_000]
const kilobits = {
  full: [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320],
  low: [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160],
}

type Frame = { length: number; samples: number; rate: number; full: boolean }

function mp3Frame(head: Buffer): Frame | null {
  if (head.length < 4 || head.readUInt16BE(0) >>> 5 !== 0x7ff) return null
  const [, second = 0, third = 0] = head
  const version = (second >> 3) & 3
  const full = version === 3
  // Version 3 uses the table as it is, version 2 half of it and version 0 a quarter. Index 3 has
  // no entry and becomes 0, which is rejected below.
  const rate = (rates[(third >> 2) & 3] ?? 0) / (full ? 1 : version === 2 ? 2 : 4)
  const bits = (full ? kilobits.full : kilobits.low)[third >> 4] ?? 0
  if (((second >> 1) & 3) !== 1 || version === 1 || rate === 0 || bits === 0) return null
  const samples = full ? 1152 : 576
  // The factor 125 turns kilobits into bytes: 1152 * 128 * 125 / 44,100 gives 417, plus one if the
  // padding bit is set.
  return { length: Math.floor((samples * bits * 125) / rate) + ((third >> 1) & 1), samples, rate, full }
}

function aacFrame(head: Buffer): Frame | null {
  // The mask leaves out the version bit and the checksum bit, which may have either value.
  if (head.length < 7 || (head.readUInt16BE(0) & 0xfff6) !== 0xfff0) return null
  const table = [96_000, 88_200, 64_000, 48_000, 44_100, 32_000, 24_000, 22_050, 16_000, 12_000, 11_025, 8000, 7350]
  const rate = table[(head.readUInt8(2) >> 2) & 0x0f]
  // The 13-bit length includes the 7-byte head, so a smaller one is invalid; 0 would stall
  // framesFrom.
  const length = (head.readUIntBE(3, 3) >>> 5) & 0x1fff
  return rate === undefined || length < 7
    ? null
    : { length, samples: 1024 * ((head.readUInt8(6) & 3) + 1), rate, full: true }
}

/** Where the sound begins: behind a block of titles and covers, if there is one. */
async function startOf(reader: Reader): Promise<number> {
  const head = await reader.bytes(0, 10)
  if (head.toString('latin1', 0, 3) !== 'ID3') return 0
  // Each length byte carries seven bits: 0, 0, 2, 1 is 257, so the frames start at 267.
  return 10 + head.subarray(6, 10).reduce((sum, byte) => sum * 128 + byte, 0)
}

/** Adds up all frames: neither format has to say how long it is. */
async function framesFrom(start: number, reader: Reader, frameOf: (head: Buffer) => Frame | null) {
  let seconds = 0
  let count = 0
  for (let at = start; at < reader.size; count++) {
    const frame = frameOf(await reader.bytes(at, 7))
    // Anything that is no frame, such as a tag at the end, stops the walk but keeps the sum so
    // far.
    if (!frame) break
    seconds += frame.samples / frame.rate
    at += frame.length
  }
  // A single match may be chance in a file of any other kind.
  return count < 2 ? null : seconds
}

export async function mp3Duration(reader: Reader): Promise<number | null> {
  const start = await startOf(reader)
  const first = await reader.bytes(start, 200)
  const frame = mp3Frame(first)
  // A missing word gives -1, so tag is positive only if one was found. The lowest bit of the
  // number behind it says whether a frame count follows: 50 frames of 1152 samples at 48,000 make
  // 1.2 seconds.
  const tag = Math.max(first.indexOf('Xing'), first.indexOf('Info'))
  // This first frame carries no sound, only the number of those that follow.
  if (frame && tag > 0 && first.readUInt32BE(tag + 4) & 1)
    return (first.readUInt32BE(tag + 8) * frame.samples) / frame.rate
  return framesFrom(start, reader, mp3Frame)
}

export const aacDuration = async (reader: Reader) => framesFrom(await startOf(reader), reader, aacFrame)
