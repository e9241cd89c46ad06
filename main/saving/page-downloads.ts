import { randomUUID } from 'node:crypto'
import { readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { sentenceOf } from '#common/failure.ts'
import { notWritten } from './adapters.ts'
import type { Saving } from './saving.ts'

export type PageDownloadsOptions = {
  saving: Pick<Saving, 'saveTarget' | 'checkDownloadSession' | 'writeSavedMedia'>
  /** Tells the user directly, because the page gets no result of its downloads. */
  tell(message: string): Promise<unknown>
}

export type PageDownloads = ReturnType<typeof createPageDownloads>

/** Has the user choose where a download of the main window's page is saved. */
export function createPageDownloads({ saving, tell }: PageDownloadsOptions) {
  const targets = new Map<string, { filePath: string; generation: number }>()
  const failed = (error?: unknown) => void tell(sentenceOf(error, '文件保存失败，请重试')).catch(() => {})

  return {
    /**
     * A temporary path for the shell's download: at the chosen path it would number the name instead of replacing the
     * file.
     */
    async place(name: string): Promise<string | null> {
      try {
        const suggestedName = (name.split(/[\\/]/).at(-1) ?? '').replace(/[:\0-\x1f]/g, '_')
        const target = await saving.saveTarget({ suggestedName })
        if (target.canceled) return null
        const path = join(tmpdir(), `morvia-download-${randomUUID()}`)
        targets.set(path, target)
        return path
      } catch (error) {
        failed(error)
        return null
      }
    },
    async saved(path: string | null): Promise<void> {
      const target = path !== null && targets.get(path)
      if (!target) return failed()
      targets.delete(path)
      try {
        const bytes = await readFile(path)
        saving.checkDownloadSession(target)
        await saving.writeSavedMedia(target.filePath, bytes).catch(notWritten('文件保存失败，请检查磁盘空间后重试'))
      } catch (error) {
        failed(error)
      } finally {
        await rm(path, { force: true }).catch(() => {})
      }
    },
  }
}
