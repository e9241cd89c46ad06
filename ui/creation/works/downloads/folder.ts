/*
 * Creates a controller that reads, chooses and resets the download folder through the desktop
 * bridge and keeps the result in a store for the interface. Its public operations run under one
 * busy flag, and each resolves to whether it was done. A successful save is followed by a new
 * read, so the store shows what the desktop reports, not what was sent.
 */
import type { DovrelDesktop } from '#common/bridge/index.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { createStore } from '#ui/kit/store.ts'

type Desktop = Pick<DovrelDesktop, 'getSettings' | 'getDownloadDirectory' | 'chooseDirectory' | 'saveSettings'>

/** The folder into which results are saved. */
export function createDownloadFolder(desktop: () => Desktop) {
  /** `chosen`: by the user; otherwise it is the system's own. */
  const store = createStore({ folder: '', chosen: false, busy: false })

  /** One thing at a time; answers whether it was done. */
  async function alone(work: () => Promise<boolean>): Promise<boolean> {
    // A call that comes while another runs is refused, not postponed.
    if (store.read().busy) return false
    store.set({ busy: true })
    try {
      return await work()
    } finally {
      // Also clears the flag when the work throws, so that later calls aren't refused for good.
      store.set({ busy: false })
    }
  }
  async function readBoth(): Promise<boolean> {
    try {
      // Stored together or not at all, so the folder and `chosen` come from the same read.
      const [{ downloadDirectory }, folder] = await Promise.all([
        desktop().getSettings(),
        desktop().getDownloadDirectory(),
      ])
      store.set({ folder, chosen: Boolean(downloadDirectory) })
      return true
    } catch {
      toast.error('下载设置读取失败，请重试', { id: 'download-folder' })
      return false
    }
  }
  async function save(downloadDirectory: string | null): Promise<boolean> {
    try {
      // Null removes the user's choice; `reset` relies on this.
      await desktop().saveSettings({ downloadDirectory })
    } catch (error) {
      toast.error(cleanBridgeError(error, '下载设置保存失败'), { id: 'download-folder' })
      return false
    }
    // `read` would be refused here, since the busy flag is still set. A failed read shows its own
    // message and doesn't undo the save.
    await readBoth()
    return true
  }

  return {
    store,
    read: () => alone(readBoth),
    reset: () => alone(() => save(null)),
    choose: () =>
      alone(async () => {
        try {
          const folder = await desktop().chooseDirectory()
          // With null, `save` isn't called and the answer is false.
          return folder !== null && (await save(folder))
        } catch {
          toast.error('文件夹选择失败，请重试', { id: 'download-folder' })
          return false
        }
      }),
  }
}
