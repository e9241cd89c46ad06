import type { SnapshotSource } from '#common/account.ts'
import type { CloudClient } from '../../cloud/index.ts'
import type { GeneratedDownloads } from '../../media/downloads.ts'
import type { PortraitService } from '../../portrait/index.ts'
import type { PosterService } from '../../posters/index.ts'
import type { BrandImageReader } from './assets.ts'
import type { MediaContext } from './frame/index.ts'
import type { FileChooser } from './uploads.ts'

export type { MediaContext } from './frame/index.ts'

export type MediaServiceOptions = {
  snapshot: SnapshotSource
  request: CloudClient['request']
  upload: CloudClient['upload']
  downloads: Pick<GeneratedDownloads, 'save'>
  chooseFile: FileChooser
  readBrandImage: BrandImageReader
  portraitPrepare?: PortraitService['prepare']
  prepareAvatarPair?: CloudClient['prepareAvatarPair']
  releaseAvatarPair?: CloudClient['releaseAvatarPair']
  poster: PosterService['execute']
  /** Milliseconds since 1970. */
  now?(): number
}

export type MediaService = {
  /** The operation's answer, or its failure as an answer for the tools. */
  execute(operation: string, args: unknown, context: MediaContext): Promise<unknown>
}

/** Plans and generates media for the agent. Imported lazily, since most runs of the program never need it. */
export function createMediaService(options: MediaServiceOptions): MediaService {
  let loading: Promise<MediaService> | null = null
  const load = () => import('./service.ts').then(({ createMediaOperations }) => createMediaOperations(options))

  return {
    async execute(...call) {
      loading ??= load()
      return (await loading).execute(...call)
    },
  }
}
