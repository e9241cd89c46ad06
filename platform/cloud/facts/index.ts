/*
 * Opens a file, recognises its format from its first bytes and returns its facts in one shape for
 * pictures, sounds and videos. mediaFacts owns the file handle and gives look a buffered reader;
 * look picks the parser by signature and names the format. The family is derived only afterwards,
 * from the format and from whether a width was found. Null travels up from the parsers, and reads
 * beyond the end of the data surface as RangeError, which also ends as null.
 */
import { open } from 'node:fs/promises'
import { pictureType } from '#common/pictures.ts'
import { pictureSize } from '#platform/node/index.ts'
import {
  aacDuration,
  aviFacts,
  createReader,
  flacDuration,
  mp3Duration,
  mp4Facts,
  type Reader,
  type Track,
  wavDuration,
  webmFacts,
} from './formats.ts'

export type MediaFacts = {
  family: 'picture' | 'sound' | 'video'
  format: string
  size: number
  /** Seconds; 0 for pictures. */
  duration: number
  width?: number
  height?: number
  /** Of videos: whether anything can be heard. */
  has_audio?: boolean
}

const mediaTypes: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  webp: 'image/webp',
  gif: 'image/gif',
  zip: 'application/zip',
  wav: 'audio/wav',
  mp3: 'audio/mpeg',
  flac: 'audio/flac',
  m4a: 'audio/mp4',
  aac: 'audio/aac',
  weba: 'audio/webm',
  mp4: 'video/mp4',
  mov: 'video/quicktime',
  webm: 'video/webm',
  avi: 'video/x-msvideo',
}
export const mediaTypeOf = (format: string) => mediaTypes[format] ?? 'application/octet-stream'

/** Detects a media file's format and metadata from its bytes; null for unsupported files. */
export async function mediaFacts(path: string): Promise<MediaFacts | null> {
  const file = await open(path)
  try {
    const { size } = await file.stat()
    const found = await look(createReader(file, size))
    if (!found) return null
    // The rest object keeps width and height only if the parser found them, so sounds carry
    // neither.
    const { format, duration, has_audio, ...picture } = found
    // Pictures have a width too, so the format must be asked before the width.
    const family = format in pictureFormats ? 'picture' : picture.width ? 'video' : 'sound'
    // Spreading false adds nothing, so only videos get has_audio, and a missing value becomes
    // false there.
    const sound = family === 'video' && { has_audio: has_audio === true }
    return { family, format, size, duration: Math.round(duration * 1000) / 1000, ...picture, ...sound }
  } catch (error) {
    // The file is truncated.
    if (error instanceof RangeError) return null
    throw error
  } finally {
    await file.close()
  }
}

const pictureFormats = { png: true, jpg: true, webp: true, gif: true }

async function look(reader: Reader): Promise<(Track & { format: string }) | null> {
  const head = await reader.bytes(0, 16)
  const text = (at: number) => head.toString('latin1', at, at + 4)
  const sound = (format: string, duration: number | null) => (duration === null ? null : { format, duration })

  const picture = text(0) === 'GIF8' ? 'gif' : pictureType(head)
  if (picture) {
    const size = await pictureSize(reader)
    return size && { format: picture, duration: 0, ...size }
  }
  // WAV and AVI both start with RIFF; the four bytes at offset 8 tell them apart.
  if (text(0) === 'RIFF' && text(8) === 'WAVE') return sound('wav', await wavDuration(reader))
  if (text(0) === 'RIFF' && text(8) === 'AVI ') return { format: 'avi', ...(await aviFacts(reader)) }
  if (text(0) === 'fLaC') return sound('flac', await flacDuration(reader))
  if (head.readUInt32BE(0) === 0x1a45dfa3) {
    const facts = await webmFacts(reader)
    return facts && { format: facts.width ? 'webm' : 'weba', ...facts }
  }
  // These files start with a box, whose type follows its four length bytes.
  if (['ftyp', 'moov', 'mdat', 'wide', 'free', 'skip'].includes(text(4))) {
    const facts = await mp4Facts(reader)
    // Without a leading ftyp box, or with the brand 'qt  ', a film counts as mov.
    const film = text(4) !== 'ftyp' || text(8) === 'qt  ' ? 'mov' : 'mp4'
    return facts && { format: facts.width ? film : 'm4a', ...facts }
  }
  // These two come last because they are recognised by trying to parse frames; AAC is tried only
  // when MP3 yields null.
  return sound('mp3', await mp3Duration(reader)) ?? sound('aac', await aacDuration(reader))
}
