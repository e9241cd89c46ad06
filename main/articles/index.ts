import type { SnapshotSource } from '#common/account.ts'
import type { GrowthHostReceipt, GrowthHostRequest } from '#common/agent/article-request.ts'
import { plainText } from '#common/articles/plain-text.ts'
import type { GrowthArticle } from '#common/articles/records.ts'
import { renderWechat } from '#common/articles/render/index.ts'
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import type { DesktopShell } from '#platform/shell/index.ts'
import type { CloudClient } from '../cloud/index.ts'
import type { PosterService } from '../posters/index.ts'
import { decodeMedia } from '../program/policy.ts'
import { notWritten } from '../saving/adapters.ts'
import type { Saving } from '../saving/saving.ts'
import { createGrowthController } from './controller.ts'
import { createGrowthMedia } from './media/index.ts'
import { createCapture } from './outside/capture.ts'
import { createImageImporter } from './outside/images.ts'
import { createWechatPlatform } from './platform/index.ts'

export type ArticleGrowthOptions = {
  /** Holds a folder for each user. */
  root: string
  shell: Pick<DesktopShell, 'copy' | 'folders' | 'recode' | 'partition' | 'createWindow' | 'openAddress'>
  snapshot: SnapshotSource
  request: CloudClient['request']
  saving: Pick<Saving, 'saveTarget' | 'checkDownloadSession' | 'writeSavedMedia' | 'addOpenedPath'>
  /** What the user has told about the business. */
  myContext: { read(): Promise<unknown> }
  /** The account's agent host. */
  agent(request: GrowthHostRequest): Promise<GrowthHostReceipt>
  /** Makes the pictures. */
  poster: Pick<PosterService, 'execute'>
}

/** The article engine as the page reaches it. It is built at the first call; some answers end on the clipboard or disk. */
export function createArticleGrowth(options: ArticleGrowthOptions) {
  const { root, shell, snapshot, request, saving, myContext, agent, poster } = options
  type Controller = ReturnType<typeof createGrowthController>
  let built: Controller | null = null

  function build(): Controller {
    const imageImport = createImageImporter({ shell })
    const openExternal = shell.openAddress
    const platform = createWechatPlatform({ root, snapshot, request, openExternal, imageImport })
    return createGrowthController({
      ...{ root, snapshot, platform, imageImport, myContext, agent },
      media: createGrowthMedia({ poster, codec: shell }),
      capture: createCapture({ shell }),
      autoAdvance: true,
    })
  }

  /** Saves a file where the user wants it, for the account that asked; null when cancelled. */
  async function save(name: string, bytesOf: () => Uint8Array, entry: number | undefined, changed: string) {
    const target = await saving.saveTarget({ suggestedName: name })
    if (target.canceled) return null
    if (target.generation !== entry) throw new Failure(changed)
    saving.checkDownloadSession(target)
    await saving.writeSavedMedia(target.filePath, bytesOf()).catch(notWritten('文件保存失败，请检查磁盘空间后重试'))
    saving.addOpenedPath(target.filePath)
    return target.filePath
  }

  return {
    async execute(input: unknown): Promise<unknown> {
      const entry = snapshot()?.generation
      const check = (changed: string) => {
        if (snapshot()?.generation !== entry) throw new Failure(changed)
      }
      built ??= build()
      const result = await built.execute(input)

      switch (isRecord(input) ? input.operation : null) {
        case 'copy': {
          check('登录账号已变化，请重新复制')
          const article = result as GrowthArticle
          const text = `${article.title}\n\n${plainText(article.blocks)}`
          await shell.copy({ text, html: renderWechat(article) })
          return { copied: true }
        }
        case 'imageExport': {
          const { name, dataUrl } = result as { name: string; dataUrl: string }
          const path = await save(name, () => decodeMedia(dataUrl), entry, '登录账号已变化')
          return { canceled: path === null }
        }
        case 'export': {
          const changed = '登录账号已变化，请重新导出'
          check(changed)
          const { name, text } = result as { name: string; text: string }
          const path = await save(name, () => Buffer.from(text), entry, changed)
          return path === null ? { canceled: true } : { canceled: false, path }
        }
        default:
          return result
      }
    },

    /** Null until an article request has built the engine in this run. */
    whenIdle: (): Promise<void> | null => built?.whenIdle() ?? null,
  }
}
