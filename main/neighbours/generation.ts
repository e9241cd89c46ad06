import type { SnapshotSource } from '#common/account.ts'
import { messageOf } from '#common/failure.ts'
import type { DesktopShell } from '#platform/shell/index.ts'
import type { CloudClient } from '../cloud/index.ts'
import type { GeneratedDownloads } from '../media/downloads.ts'
import type { PortraitService } from '../portrait/index.ts'
import type { PosterService } from '../posters/index.ts'
import { notYet } from './not-yet.ts'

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
  return { execute: async () => ({ error: { code: 'UNAVAILABLE', message: '多模态工具尚未接入' } }) }
}

/** The offscreen product-card renderer that the program becomes when started with its flag. */
export async function renderProductCard(shell: DesktopShell, _requestFile: string | undefined): Promise<never> {
  // Whoever started it reads the reason on the error output.
  console.error(await notYet('商品卡渲染')().catch(messageOf))
  return shell.exit(1)
}
