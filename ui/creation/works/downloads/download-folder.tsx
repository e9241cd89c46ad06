/*
 * Offers one tool that opens the download folder and one whose popover changes it, both backed by
 * a small controller over the desktop bridge. The controller's operations share a busy flag in its
 * store, so one that is started while another runs is dropped, not queued. Each resolves to a
 * boolean, which the popover uses to close after a success only. The settings are read on mount
 * and again after a successful save.
 */
import { FolderCog, FolderOpen } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { DovrelDesktop } from '#common/bridge/index.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { getDesktopBridge, isDesktopShell } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Popover, PopoverContent, PopoverTrigger, Tool } from '#ui/kit/parts/index.ts'
import { createStore, useStore } from '#ui/kit/store.ts'
import { openDownloadFolder } from './download-queue.tsx'

type Desktop = Pick<DovrelDesktop, 'getSettings' | 'getDownloadDirectory' | 'chooseDirectory' | 'saveSettings'>

/** The controller of the download folder setting. */
function createDownloadFolder(desktop: () => Desktop) {
  /** `chosen`: by the user; otherwise it is the system's default. */
  const store = createStore({ folder: '', chosen: false, busy: false })

  /** Runs one operation at a time; resolves to whether it succeeded. */
  async function alone(work: () => Promise<boolean>): Promise<boolean> {
    // No `await` lies between this test and setting the flag, so two calls can't both get through.
    // The dropped one resolves to false, as a failure does.
    if (store.read().busy) return false
    store.set({ busy: true })
    try {
      return await work()
    } finally {
      // Runs after a failure, too; otherwise the flag would stay set and block every later
      // operation.
      store.set({ busy: false })
    }
  }
  async function readBoth(): Promise<boolean> {
    try {
      // The settings tell whether the user chose a folder, the other call which folder is in use.
      // If either fails, the store keeps its former values.
      const [{ downloadDirectory }, folder] = await Promise.all([
        desktop().getSettings(),
        desktop().getDownloadDirectory(),
      ])
      // Null or an empty path counts as not chosen, which hides the button to restore the default.
      store.set({ folder, chosen: Boolean(downloadDirectory) })
      return true
    } catch {
      toast.error('下载设置读取失败，请重试', { id: 'download-folder' })
      return false
    }
  }
  async function save(downloadDirectory: string | null): Promise<boolean> {
    try {
      await desktop().saveSettings({ downloadDirectory })
    } catch (error) {
      toast.error(cleanBridgeError(error, '下载设置保存失败'), { id: 'download-folder' })
      return false
    }
    // Calls `readBoth` directly, because `read` would be refused while this operation holds the
    // busy flag. Its result is ignored: the setting is saved even if it can't be read back.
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
          // Null saves nothing and counts as not done, so the popover stays open. A failed save
          // has shown its own message and resolves to false, so it doesn't reach the `catch`.
          return folder !== null && (await save(folder))
        } catch {
          toast.error('文件夹选择失败，请重试', { id: 'download-folder' })
          return false
        }
      }),
  }
}

/** Buttons to open and to change the download folder. */
export function DownloadFolderSettings() {
  // The initializer keeps one controller for the life of the component. The bridge is passed as a
  // function and looked up when an operation runs.
  const [settings] = useState(() => createDownloadFolder(getDesktopBridge))
  const { folder, chosen, busy } = useStore(settings.store)
  const [open, setOpen] = useState(false)
  // `void` hides the promise from React, which accepts only a cleanup function or nothing from an
  // effect.
  useEffect(() => void settings.read(), [settings])
  const change = async (work: () => Promise<boolean>) => {
    if (await work()) setOpen(false)
  }
  const away = !isDesktopShell()
  // `aria-disabled` while busy, since a `disabled` button would lose the focus.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for what is filled in
    <div role="group" aria-label="下载设置">
      <Tool
        label="打开下载文件夹"
        disabled={away}
        aria-disabled={busy}
        onClick={() => !busy && void openDownloadFolder()}
      >
        <FolderOpen className="icon" />
      </Tool>
      <Popover open={open} onOpenChange={next => !busy && setOpen(next)}>
        <PopoverTrigger asChild>
          <Tool label="修改下载目录" disabled={away} aria-disabled={busy}>
            <FolderCog className="icon" />
          </Tool>
        </PopoverTrigger>
        <PopoverContent aria-label="修改下载目录">
          <header>
            <h2>下载目录</h2>
          </header>
          <p className="phrases">{folder || '系统默认下载目录'}</p>
          <div className="beside">
            <Button variant="secondary" size="sm" aria-disabled={busy} onClick={() => change(settings.choose)}>
              选择新目录
            </Button>
            {chosen && (
              <Button variant="ghost" size="sm" aria-disabled={busy} onClick={() => change(settings.reset)}>
                恢复默认目录
              </Button>
            )}
          </div>
        </PopoverContent>
      </Popover>
    </div>
  )
}
