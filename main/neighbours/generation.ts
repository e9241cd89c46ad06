/*
 * Answers every operation with the same UNAVAILABLE error, without looking at the operation, its
 * arguments or the services handed in.
 */
import type { SnapshotSource } from '#common/account.ts'
import type { CloudClient } from '../cloud/index.ts'
import type { GeneratedDownloads } from '../media/downloads.ts'
import type { PortraitService } from '../portrait/index.ts'
import type { PosterService } from '../posters/index.ts'

export type MediaService = { execute(operation: string, args: unknown, context: unknown): Promise<unknown> }

/** Plans and generates media for the agent. */
export function createMediaService(_: {
  poster: PosterService['execute']
  snapshot: SnapshotSource
  request: CloudClient['request']
  upload: CloudClient['upload']
  downloads: GeneratedDownloads
  readBrandImage(address: string): Promise<{ mediaType: string; data: string }>
  portraitPrepare: PortraitService['prepare']
  prepareAvatarPair: CloudClient['prepareAvatarPair']
  releaseAvatarPair: CloudClient['releaseAvatarPair']
  chooseFile(kind: string): Promise<string | null>
}): MediaService {
  // The error is a resolved value, not a rejection, so a caller that only catches would take it
  // for a result; it has to look for `error`.
  return { execute: async () => ({ error: { code: 'UNAVAILABLE', message: '多模态工具尚未接入' } }) }
}
