/*
 * Keeps the user's download folder in one JSON file below the user data folder. A new folder gets
 * there in two steps: the dialog resolves the chosen path and remembers it for this run, and a
 * later save accepts only a remembered path or the one already stored. A save fails when the
 * record can't be read, while a lookup of the download folder falls back to the system's, so files
 * can still be saved.
 */
import { mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'
import type { DesktopSettings } from '#common/bridge/records.ts'
import { hasOnly, isRecord } from '#common/checks.ts'
import { serialQueue } from '#common/queues.ts'
import { isFolder } from '#platform/node/index.ts'
import { storedFile, tellStoredDamage } from '#platform/node/stored-file.ts'
import type { DesktopShell, Window } from '#platform/shell/index.ts'

export type SettingsOptions = {
  shell: Pick<DesktopShell, 'folders' | 'openDialog' | 'openFolder'>
  window(): Window | null
  userData: string
}

/**
 * A record without the member is valid and means no choice; a relative path or another type
 * throws. The result is built anew, so other members of the stored JSON don't survive the next
 * save.
 */
function parse(text: string): DesktopSettings {
  const stored: unknown = JSON.parse(text)
  if (!isRecord(stored)) throw new Error('No settings')
  const { downloadDirectory: directory } = stored
  if (directory === undefined) return {}
  if (typeof directory !== 'string' || !isAbsolute(directory)) throw new Error('Not a folder')
  return { downloadDirectory: directory }
}

/** The user's settings on this computer: the download folder. */
export function createSettings({ shell, window, userData }: SettingsOptions) {
  const file = storedFile(join(userData, 'dovrel-settings.json'), {
    name: '下载设置',
    parse,
    anew: '作品会保存到系统的下载文件夹，可以重新选择',
  })
  /** Folders that the user has chosen in this run's dialogs; the page can't set any other. */
  const chosenDirectories = new Set<string>()
  // A save reads the record, changes it and writes it back. Side by side, two saves could start
  // from the same old record, and the later write would undo the earlier one.
  const inOrder = serialQueue()

  const readSettings = async (): Promise<DesktopSettings> => (await file.read()) ?? {}

  let isTold = false
  /** The chosen download folder; the system's where none is chosen or the settings can't be read. */
  async function downloadDirectory(): Promise<string> {
    try {
      return (await readSettings()).downloadDirectory ?? shell.folders.downloads
    } catch {
      if (!isTold) tellStoredDamage('下载设置暂时无法读取，作品会保存到系统的下载文件夹')
      isTold = true
      return shell.folders.downloads
    }
  }

  return {
    readSettings,
    downloadDirectory,

    /** `null` removes the chosen folder; a missing member keeps it. */
    saveSettings: (value: unknown): Promise<void> =>
      inOrder(async () => {
        if (!hasOnly(value, ['downloadDirectory'])) throw new Error('设置无效')
        const settings = await readSettings()
        const directory = value.downloadDirectory
        if (directory === null) delete settings.downloadDirectory
        else if (directory !== undefined) {
          // The set is empty after a restart, so the stored folder has to pass as well: a page
          // that sends the unchanged value back would otherwise be refused.
          const isKnown = (path: string) => chosenDirectories.has(path) || path === settings.downloadDirectory
          if (typeof directory !== 'string' || !isKnown(directory)) throw new Error('请使用选择文件夹按钮')
          if (!(await isFolder(directory))) throw new Error('目录不存在')
          await tryWriting(directory)
          settings.downloadDirectory = directory
        }
        await mkdir(userData, { recursive: true })
        await file.write(JSON.stringify(settings))
      }),

    async chooseDirectory(): Promise<string | null> {
      const [chosen] = await shell.openDialog(window(), { folder: true })
      if (!chosen) return null
      // The resolved path is both remembered and handed to the page, because saving compares plain
      // strings: a path that still contained a link would not match.
      const directory = await realpath(chosen)
      chosenDirectories.add(directory)
      return directory
    },

    async openDownloadDirectory(): Promise<void> {
      const directory = await downloadDirectory()
      if (!(await isFolder(directory))) throw new Error('下载文件夹已移动或不存在，请修改目录')
      if (!(await shell.openFolder(directory))) throw new Error('无法打开下载目录，请检查目录权限')
    },
  }
}

/** Writes a probe file, since permission bits don't prove that a folder is writable. */
async function tryWriting(directory: string): Promise<void> {
  try {
    const probe = await mkdtemp(join(directory, '.morvia-directory-check-'))
    try {
      await writeFile(join(probe, 'write-check'), '', { flag: 'wx' })
    } finally {
      // A failed removal also lands in the outer `catch`, so a folder where files can be made but
      // not deleted counts as unwritable.
      await rm(probe, { recursive: true, force: true })
    }
  } catch (cause) {
    throw new Error('这个文件夹无法写入，请选择其他下载位置', { cause })
  }
}
