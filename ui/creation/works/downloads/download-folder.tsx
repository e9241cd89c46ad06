import { FolderCog, FolderOpen } from 'lucide-react'
import { useEffect, useState } from 'react'
import { getDesktopBridge, isDesktopShell } from '#ui/kit/desktop/bridge.ts'
import { Button, Popover, PopoverContent, PopoverTrigger, Tool } from '#ui/kit/parts/index.ts'
import { useStore } from '#ui/kit/store.ts'
import { openDownloadFolder } from './download-list.tsx'
import { createDownloadFolder } from './folder.ts'

/** Opens and changes the folder into which works are saved. */
export function DownloadFolderSettings() {
  const [settings] = useState(() => createDownloadFolder(getDesktopBridge))
  const { folder, chosen, busy } = useStore(settings.store)
  const [open, setOpen] = useState(false)
  useEffect(() => void settings.read(), [settings])
  const change = async (work: () => Promise<boolean>) => {
    if (await work()) setOpen(false)
  }
  const away = !isDesktopShell()
  // While something runs the buttons aren't `disabled`: the one that began it would lose the focus.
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
