/*
 * Finds a URL for a file of a work and keeps it in a store for the view. Opening or reloading
 * starts a load, which tries the local files first and then asks the cloud. A URL that the view
 * reports as failed is remembered, so the next reload moves on to another source. A counter makes
 * loads that were overtaken or closed end without effect.
 */
import type { WorksFile, WorksItem } from '#common/creation/works.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { createStore } from '#ui/kit/store.ts'
import { type Availability, firstPreviewableFile, isFileUsable, isImageFile, localFiles } from '../model/works/works.ts'

/**
 * While `url` and `error` are both empty, the preview is loading.
 */
export type Preview = { work: WorksItem; file: WorksFile; url: string; error: string }
export type WorkPreviewer = ReturnType<typeof createWorkPreviewer>

/** The controller of the preview of a work. */
export function createWorkPreviewer({
  availability,
  media,
}: {
  availability(): Availability
  media(id: string): Promise<{ url: string }>
}) {
  const store = createStore<{ preview: Preview | null }>({ preview: null })
  const set = (preview: Preview | null) => store.set({ preview })
  /** Local URLs that have failed: the file was deleted here, but may still be in the cloud. */
  let lost = new Set<string>()
  let newest = 0

  async function addressOf(file: WorksFile): Promise<string> {
    const known = availability()
    const local = localFiles(known, file).find(({ url }) => !lost.has(url))
    if (local) return local.url
    // Checked only after the local files, so an expired file still plays from this machine.
    if (!isFileUsable(file, known.now)) throw new Error('云端文件已清除。已下载的作品可在下载文件夹中查看。')
    return (await media(file.id)).url
  }
  async function load({ work, file }: Pick<Preview, 'work' | 'file'>) {
    const mine = ++newest
    const shown = { work, file, url: '', error: '' }
    set(shown)
    const result = await addressOf(file).then(
      url => ({ url }),
      (error: unknown) => ({ error: cleanBridgeError(error, '预览加载失败') }),
    )
    // A slow answer for an earlier file would otherwise replace the current preview.
    if (mine === newest) set({ ...shown, ...result })
  }

  return {
    store,
    open(work: WorksItem) {
      const file = firstPreviewableFile(work, availability())
      // Only a new opening gives failed local URLs another chance; `reload` keeps passing over
      // them.
      lost = new Set()
      if (file) void load({ work, file })
    },
    reload() {
      const { preview } = store.read()
      if (preview) void load(preview)
    },
    /** Call it when the picture or video fails to load. */
    failed() {
      const { preview } = store.read()
      if (!preview) return
      lost.add(preview.url)
      set({ ...preview, url: '', error: isImageFile(preview.file) ? '图片读取失败，请重试' : '视频读取失败，请重试' })
    },
    close() {
      // Makes a pending load stale, so that it can't bring the closed preview back.
      newest++
      set(null)
    },
  }
}
