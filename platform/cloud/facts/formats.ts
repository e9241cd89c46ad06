import type { FileHandle } from 'node:fs/promises'

/** The metadata in a video or sound file. Sounds have no width. */
export type Track = { duration: number; width?: number; height?: number; has_audio?: boolean }

const WINDOW = 64 * 1024

/** Random access to a file, buffered for reads that lie close together. */
export function createReader(file: FileHandle, size: number) {
  let start = 0
  let window: Buffer = Buffer.alloc(0)
  return {
    size,
    /** The bytes from `at` on; fewer than asked for at the end of the file. */
    async bytes(at: number, length: number): Promise<Buffer> {
      if (at < start || at + length > start + window.length) {
        const buffer = Buffer.alloc(Math.max(WINDOW, length))
        const { bytesRead } = await file.read(buffer, 0, buffer.length, at)
        start = at
        window = buffer.subarray(0, bytesRead)
      }
      return window.subarray(at - start, at - start + length)
    },
  }
}

export type Reader = ReturnType<typeof createReader>

export async function wavDuration(reader: Reader): Promise<number | null> {
  let bytesPerSecond = 0
  for (let at = 12; at + 8 <= reader.size; ) {
    const head = await reader.bytes(at, 20)
    const name = head.toString('latin1', 0, 4)
    const length = head.readUInt32LE(4)
    if (name === 'fmt ') bytesPerSecond = head.readUInt32LE(16)
    // A recorder that was stopped before it wrote the length leaves it 0 or at its maximum.
    if (name === 'data' && bytesPerSecond > 0) {
      const rest = reader.size - at - 8
      return (length === 0 ? rest : Math.min(length, rest)) / bytesPerSecond
    }
    at += 8 + length + (length % 2)
  }
  return null
}

export async function aviFacts(reader: Reader): Promise<Track> {
  const header = (await reader.bytes(32, 40)).subarray(0, 40)
  const duration = (header.readUInt32LE(0) * header.readUInt32LE(16)) / 1e6
  const has_audio = /strh.{4}auds/s.test((await reader.bytes(0, 32_768)).toString('latin1'))
  return { duration, width: header.readUInt32LE(32), height: header.readUInt32LE(36), has_audio }
}

export async function flacDuration(reader: Reader): Promise<number | null> {
  const info = await reader.bytes(18, 8)
  const rate = info.readUIntBE(0, 3) >>> 4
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
  const rate = (rates[(third >> 2) & 3] ?? 0) / (full ? 1 : version === 2 ? 2 : 4)
  const bits = (full ? kilobits.full : kilobits.low)[third >> 4] ?? 0
  if (((second >> 1) & 3) !== 1 || version === 1 || rate === 0 || bits === 0) return null
  const samples = full ? 1152 : 576
  return { length: Math.floor((samples * bits * 125) / rate) + ((third >> 1) & 1), samples, rate, full }
}

function aacFrame(head: Buffer): Frame | null {
  if (head.length < 7 || (head.readUInt16BE(0) & 0xfff6) !== 0xfff0) return null
  const table = [96_000, 88_200, 64_000, 48_000, 44_100, 32_000, 24_000, 22_050, 16_000, 12_000, 11_025, 8000, 7350]
  const rate = table[(head.readUInt8(2) >> 2) & 0x0f]
  const length = (head.readUIntBE(3, 3) >>> 5) & 0x1fff
  return rate === undefined || length < 7
    ? null
    : { length, samples: 1024 * ((head.readUInt8(6) & 3) + 1), rate, full: true }
}

/** The offset of the first frame, behind an ID3 tag if there is one. */
async function startOf(reader: Reader): Promise<number> {
  const head = await reader.bytes(0, 10)
  if (head.toString('latin1', 0, 3) !== 'ID3') return 0
  return 10 + head.subarray(6, 10).reduce((sum, byte) => sum * 128 + byte, 0)
}

/** Adds up the length of all frames, since neither MP3 nor AAC has to state the duration. */
async function framesFrom(start: number, reader: Reader, frameOf: (head: Buffer) => Frame | null) {
  let seconds = 0
  let count = 0
  for (let at = start; at < reader.size; count++) {
    const frame = frameOf(await reader.bytes(at, 7))
    if (!frame) break
    seconds += frame.samples / frame.rate
    at += frame.length
  }
  // A single match may be chance in a file of another kind.
  return count < 2 ? null : seconds
}

export async function mp3Duration(reader: Reader): Promise<number | null> {
  const start = await startOf(reader)
  const first = await reader.bytes(start, 200)
  const frame = mp3Frame(first)
  const tag = Math.max(first.indexOf('Xing'), first.indexOf('Info'))
  // A Xing or Info frame carries no sound, only the number of the frames that follow.
  if (frame && tag > 0 && first.readUInt32BE(tag + 4) & 1)
    return (first.readUInt32BE(tag + 8) * frame.samples) / frame.rate
  return framesFrom(start, reader, mp3Frame)
}

export const aacDuration = async (reader: Reader) => framesFrom(await startOf(reader), reader, aacFrame)

type Box = { type: string; from: number; to: number }

/** The MP4 boxes between two offsets, without reading their contents. */
async function* boxes(reader: Reader, start: number, end: number): AsyncGenerator<Box> {
  for (let at = start; at + 8 <= end; ) {
    const head = await reader.bytes(at, 16)
    const short = head.readUInt32BE(0)
    const long = short === 1
    const length = long ? Number(head.readBigUInt64BE(8)) : short === 0 ? end - at : short
    if (length < 8) return
    yield { type: head.toString('latin1', 4, 8), from: at + (long ? 16 : 8), to: Math.min(at + length, end) }
    at += length
  }
}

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
  const duration =
    head.readUInt8(0) === 1
      ? Number(head.readBigUInt64BE(24)) / head.readUInt32BE(20)
      : head.readUInt32BE(16) / head.readUInt32BE(12)

  const found: Track = { duration }
  for await (const track of boxes(reader, moov.from, moov.to)) {
    const handler = track.type === 'trak' && (await child(reader, track, 'mdia', 'hdlr'))
    const type = handler && (await reader.bytes(handler.from, 12)).toString('latin1', 8, 12)
    if (type === 'soun') found.has_audio = true
    const tkhd = type === 'vide' && !found.width && (await child(reader, track, 'tkhd'))
    if (tkhd) Object.assign(found, shownSize(await reader.bytes(tkhd.from, 96)))
  }
  return found
}

/** The size as shown. Phones film in landscape and store a rotation by 90° in the track's matrix. */
function shownSize(tkhd: Buffer) {
  const matrix = tkhd.readUInt8(0) === 1 ? 52 : 40
  const width = Math.round(tkhd.readUInt32BE(matrix + 36) / 65_536)
  const height = Math.round(tkhd.readUInt32BE(matrix + 40) / 65_536)
  const turned = tkhd.readInt32BE(matrix) === 0 && tkhd.readInt32BE(matrix + 4) !== 0
  return turned ? { width: height, height: width } : { width, height }
}

const SEGMENT = 0x18538067
const INFO = 0x1549a966
const TIME_SCALE = 0x2ad7b1
const DURATION = 0x4489
const TRACKS = 0x1654ae6b
const TRACK = 0xae
const TRACK_TYPE = 0x83
const SOUND = 2
const VIDEO = 0xe0
const WIDTH = 0xb0
const HEIGHT = 0xba
const CLUSTER = 0x1f43b675
const CLUSTER_TIME = 0xe7
const BLOCK_GROUP = 0xa0
const BLOCK = 0xa1
const SIMPLE_BLOCK = 0xa3

const containers = [SEGMENT, INFO, TRACKS, TRACK, VIDEO, CLUSTER, BLOCK_GROUP]

/** An EBML number: the leading zeros of its first byte give its length. Sizes come without that mark, ids with it. */
function variableNumber(bytes: Buffer, at: number, keepMark: boolean) {
  const length = Math.clz32(bytes.readUInt8(at)) - 23
  let value = keepMark ? bytes.readUInt8(at) : bytes.readUInt8(at) & (0xff >> length)
  for (let index = 1; index < length; index++) value = value * 256 + bytes.readUInt8(at + index)
  return { value, length }
}

/** Duration and picture size. A recording made in a browser has no duration in its head, only times of its blocks. */
export async function webmFacts(reader: Reader): Promise<Track | null> {
  const found: Track = { duration: 0 }
  let scale = 1_000_000
  let clusterTime = 0
  let last = 0
  for (let at = 0; at + 2 <= reader.size; ) {
    const head = await reader.bytes(at, 32)
    const id = variableNumber(head, 0, true)
    const size = variableNumber(head, id.length, false)
    const start = id.length + size.length
    const number = () => (size.value > 0 && size.value <= 6 ? head.readUIntBE(start, size.value) : 0)
    if (id.value === TIME_SCALE) scale = number()
    else if (id.value === DURATION)
      found.duration = size.value === 4 ? head.readFloatBE(start) : head.readDoubleBE(start)
    else if (id.value === TRACK_TYPE && number() === SOUND) found.has_audio = true
    else if (id.value === WIDTH) found.width = number()
    else if (id.value === HEIGHT) found.height = number()
    else if (id.value === CLUSTER_TIME) clusterTime = number()
    else if (id.value === CLUSTER && found.duration > 0) break
    else if (id.value === SIMPLE_BLOCK || id.value === BLOCK) {
      const track = variableNumber(head, start, false)
      last = Math.max(last, clusterTime + head.readInt16BE(start + track.length))
    }
    // Only the heads of containers are skipped: their size may be unknown while recording.
    at += start + (containers.includes(id.value) ? 0 : size.value)
  }
  return { ...found, duration: ((found.duration || last) * scale) / 1e9 }
}
