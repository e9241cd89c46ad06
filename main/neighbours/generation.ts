import type { SessionScope, SnapshotSource } from '#common/account.ts'
import type { SaveOutcome } from '#common/bridge/index.ts'
import { messageOf } from '#common/failure.ts'
import type { DesktopShell } from '#platform/shell/index.ts'
import type { CloudClient } from '../cloud/index.ts'
import type { GeneratedDownloads } from '../media/downloads.ts'
import { notYet } from './not-yet.ts'
import type { PortraitService } from './portrait.ts'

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
  return { execute: notYet('智能素材生成') }
}

export type PosterService = { execute(args: unknown, context?: { owner: string }): Promise<unknown> }

/** One service for the poster page, the agent and the articles. */
export function createPosterService(_: {
  exportFile(input: { name: unknown; dataUrl: unknown }, expected: SessionScope): Promise<SaveOutcome>
  root: string
  snapshot: SnapshotSource
  request: CloudClient['request']
  upload: CloudClient['upload']
  downloads: GeneratedDownloads
  readMedia(value: string): Promise<Uint8Array>
  brandImage(assetId: string, expected: SessionScope, localOnly?: boolean): Promise<unknown>
  chooseFile(options?: { multiple?: boolean }): Promise<string | string[] | null>
}): PosterService {
  return {
    async execute(args) {
      // Forgetting a deleted project's posters: there are none.
      if ((args as { action?: unknown } | null)?.action === 'remove-work') return { removed: true }
      return notYet('海报创作')()
    },
  }
}

/** The offscreen product-card renderer that the program becomes when started with its flag. */
export async function renderProductCard(shell: DesktopShell, _requestFile: string | undefined): Promise<never> {
  // Whoever started it reads the reason on the error output.
  console.error(await notYet('商品卡渲染')().catch(messageOf))
  return shell.exit(1)
}
