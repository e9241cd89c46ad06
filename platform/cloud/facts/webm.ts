import type { Track } from './index.ts'
import type { Reader } from './reader.ts'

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

/** A number whose first byte tells its length by its leading zeros; as a size it comes without that mark. */
function variableNumber(bytes: Buffer, at: number, keepMark: boolean) {
  const length = Math.clz32(bytes.readUInt8(at)) - 23
  let value = keepMark ? bytes.readUInt8(at) : bytes.readUInt8(at) & (0xff >> length)
  for (let index = 1; index < length; index++) value = value * 256 + bytes.readUInt8(at + index)
  return { value, length }
}

/** Duration and picture size. A recording made in a page has no duration in its head: its last block tells it. */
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
    // Containers are walked into, so their size doesn't matter: while recording it is unknown.
    at += start + (containers.includes(id.value) ? 0 : size.value)
  }
  return { ...found, duration: ((found.duration || last) * scale) / 1e9 }
}
