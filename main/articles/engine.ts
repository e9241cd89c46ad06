/*
 * Wires the article controller to the system shell, the platform and the media makers, and
 * finishes the operations whose result leaves the program. Every request runs through the
 * controller first; copy, export and imageExport then take its result on to the clipboard or a
 * chosen file. The account generation noted on entry is compared again before that happens, so one
 * user's article doesn't end up with the next.
 */
import { plainText } from '#common/articles/blocks.ts'
import type { GrowthArticle } from '#common/articles/records.ts'
import { renderWechat } from '#common/articles/render/index.ts'
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { decodeMedia } from '../program/policy.ts'
import { notWritten } from '../saving/adapters.ts'
import { createGrowthController } from './controller.ts'
import type { ArticleGrowthOptions } from './index.ts'
import { createGrowthMedia } from './media/index.ts'
import { createCapture } from './outside/capture.ts'
import { createImageImporter, createJpegMaker } from './outside/images.ts'
import { createWechatPlatform } from './platform/index.ts'

/** The article engine behind the bridge. Three operations end on the clipboard or in a file. */
export function createArticleEngine(options: ArticleGrowthOptions) {
  const { root, shell, snapshot, request, saving, myContext, agent, poster } = options
  const imageImport = createImageImporter({ shell })
  const openExternal = shell.openAddress
  const platform = createWechatPlatform({
    root,
    snapshot,
    request,
    openExternal,
    imageImport,
    toJpeg: createJpegMaker(shell),
  })
  const controller = createGrowthController({
    root,
    snapshot,
    platform,
    imageImport,
    myContext,
    agent,
    media: createGrowthMedia({ poster, codec: shell }),
    capture: createCapture({ shell }),
    autoAdvance: true,
  })

  /** Saves a file where the user wants it, for the account that asked; null when cancelled. */
  async function save(name: string, bytesOf: () => Uint8Array, entry: number | undefined, changed: string) {
    const target = await saving.saveTarget({ suggestedName: name })
    // Cancelling is looked at first, so a user who closes the dialog gets no complaint about a
    // changed account.
    if (target.canceled) return null
    // The dialog can stay open for long; the generation it reports has to be the one the request
    // began with.
    if (target.generation !== entry) throw new Failure(changed)
    saving.checkDownloadSession(target)
    // The bytes are made here and not earlier, so a cancelled export never decodes its image. A
    // failure in making them is thrown as it is, since the catch covers the writing alone.
    await saving.writeSavedMedia(target.filePath, bytesOf()).catch(notWritten('文件保存失败，请检查磁盘空间后重试'))
    // Comes after the write, so a path whose file could not be written isn't added.
    saving.addOpenedPath(target.filePath)
    return target.filePath
  }

  return {
    async execute(input: unknown): Promise<unknown> {
      // Taken before the controller runs, or a change of account during the operation would go
      // unnoticed.
      const entry = snapshot()?.generation
      const check = (changed: string) => {
        if (snapshot()?.generation !== entry) throw new Failure(changed)
      }
      const result = await controller.execute(input)

      // The casts below rest on the operation's name: the controller has accepted the input by
      // now, and its result has the shape of that operation.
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
          // The path goes back to the caller here, whereas imageExport tells no more than whether
          // it was cancelled.
          return path === null ? { canceled: true } : { canceled: false, path }
        }
        default:
          return result
      }
    },

    whenIdle: controller.whenIdle,
  }
}
