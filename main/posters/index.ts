import type { SessionScope, SnapshotSource } from '#common/account.ts'
import type { SaveOutcome } from '#common/bridge/index.ts'
import type { CloudClient } from '../cloud/index.ts'
import type { GeneratedDownloads } from '../media/downloads.ts'
import { notYet } from '../neighbours/not-yet.ts'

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
