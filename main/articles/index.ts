import type { SnapshotSource } from '#common/account.ts'
import type { GrowthHostReceipt, GrowthHostRequest } from '#common/agent/article-request.ts'
import { codeOf, Failure, messageOf, sentenceOf, statusOf } from '#common/failure.ts'
import type { DesktopShell } from '#platform/shell/index.ts'
import type { CloudClient } from '../cloud/index.ts'
import type { PosterService } from '../posters/index.ts'
import type { Saving } from '../saving/saving.ts'
import type { createArticleEngine } from './engine.ts'

export type ArticleGrowthOptions = {
  /** Holds a folder for each user. */
  root: string
  shell: Pick<DesktopShell, 'copy' | 'folders' | 'recode' | 'partition' | 'createWindow' | 'openAddress'>
  snapshot: SnapshotSource
  request: CloudClient['request']
  saving: Pick<Saving, 'saveTarget' | 'checkDownloadSession' | 'writeSavedMedia' | 'addOpenedPath'>
  /** The user's business context. */
  myContext: { read(): Promise<unknown> }
  /** The account's agent host. */
  agent(request: GrowthHostRequest): Promise<GrowthHostReceipt>
  /** Makes the pictures. */
  poster: Pick<PosterService, 'execute'>
}

/** Replaces a system message about networks or disks by a sentence for the user. */
function readable(error: unknown): unknown {
  const sentence = sentenceOf(error, '操作未完成，请检查网络和磁盘空间后重试')
  if (sentence === messageOf(error)) return error
  return new Failure(sentence, { code: codeOf(error), status: statusOf(error) || undefined, cause: error })
}

/** The article engine, loaded and built at the first call: most starts of the program don't wait for it. */
export function createArticleGrowth(options: ArticleGrowthOptions) {
  let engine: Promise<ReturnType<typeof createArticleEngine>> | null = null
  const load = () => import('./engine.ts').then(({ createArticleEngine }) => createArticleEngine(options))

  return {
    async execute(input: unknown): Promise<unknown> {
      const generation = options.snapshot()?.generation
      engine ??= load()
      const { execute } = await engine
      if (options.snapshot()?.generation !== generation) throw new Failure('账号已变化，请重新打开文章')
      return execute(input).catch(error => {
        throw readable(error)
      })
    },

    /** Null until an article request has built the engine in this run. */
    whenIdle: (): Promise<void> | null =>
      engine?.then(
        ({ whenIdle }) => whenIdle(),
        // An engine that failed to load has no work. An update waits for this, and may bring the file that it lacks.
        () => {},
      ) ?? null,
  }
}
