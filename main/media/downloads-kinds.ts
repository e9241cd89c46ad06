import type { GeneratedKind } from '#common/bridge/records.ts'

/** What a kind of result may be in the cloud, and what its file is called here. */
export type Kind = {
  /** The kinds of cloud assets that it may be. */
  assets: readonly string[]
  /** File extensions by the content types that are accepted. */
  extensions: ReadonlyMap<string, string>
  prefix: string
}

const sounds = new Map([
  ['audio/wav', 'wav'],
  ['audio/x-wav', 'wav'],
  ['audio/mpeg', 'mp3'],
  ['audio/mp4', 'm4a'],
  ['audio/flac', 'flac'],
  ['application/octet-stream', 'wav'],
])
const videos = new Map([
  ['video/mp4', 'mp4'],
  ['application/octet-stream', 'mp4'],
])
const pictures = new Map([
  ['image/png', 'png'],
  ['image/jpeg', 'jpg'],
  ['image/webp', 'webp'],
  ['application/octet-stream', 'png'],
])

export const generatedKinds: Record<GeneratedKind, Kind> = {
  audio: { assets: ['audio', 'voice', 'voice_prepared', 'voice_candidate'], extensions: sounds, prefix: 'Morvia配音' },
  avatar: { assets: ['avatar', 'video', 'live_video'], extensions: videos, prefix: 'Morvia数字人' },
  video: { assets: ['video'], extensions: videos, prefix: 'Morvia成片' },
  image: { assets: ['photo', 'cover', 'reference_image'], extensions: pictures, prefix: 'Morvia图片' },
  cover: { assets: ['cover'], extensions: pictures, prefix: 'Morvia封面' },
}
