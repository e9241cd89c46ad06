import { Download, Ellipsis, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Menu, MenuContent, MenuTrigger } from '#ui/kit/parts/over/menus.tsx'
import { catchFocus } from '#ui/kit/parts/over/return-focus.ts'
import { Tool } from '#ui/kit/parts/over/tooltips.tsx'
import { documentPreviewKey } from '../contract.ts'
import type { OpenFile } from '../services/page.ts'
import { Slot, Slots, useSlotPlaces } from '../services/slots.tsx'
import { usePage } from '../services/use-page.ts'
import { contentIdOf, fileAddress } from './addresses.ts'
import { phoneExport } from './phone-export.ts'
import { Preview } from './preview.tsx'
import './files.css'

/** An open file beside the talk; where there is no room, over it. */
export function FilePane({ file }: { file: OpenFile }) {
  const { panes } = usePage()
  const { sessionId, path, name } = file
  const pane = useRef<HTMLElement>(null)
  const close = () => panes.set({ file: null })
  const tab = { contentId: contentIdOf(sessionId, path) }
  const [menu, setMenu] = useState(false)
  const hasMenu = useSlotPlaces('sidebar.right.tab.menu.item').length > 0
  useEffect(() => {
    const before = document.activeElement
    pane.current?.focus({ preventScroll: true })
    return () => catchFocus(before)
  }, [])

  return (
    <aside
      ref={pane}
      className="file-pane sheet"
      aria-label={name}
      tabIndex={-1}
      // What happens in the menu belongs to it, wherever that stands in the page.
      onKeyDown={event => event.key === 'Escape' && event.currentTarget.contains(event.target as Node) && close()}
    >
      <header className="talk-head">
        <h2 className="cut" title={name}>
          {name}
        </h2>
        <div className="beside push">
          <Slots name="sidebar.right.tab.document.actions" props={{ sessionId, absolutePath: path }} />
          {!phoneExport() && (
            <a className="button outline sm" href={fileAddress(sessionId, path)} download={name}>
              <Download className="icon" />
              保存
            </a>
          )}
          {hasMenu && (
            <Menu open={menu} onOpenChange={setMenu}>
              <MenuTrigger className="tool" aria-label="更多">
                <Ellipsis className="icon" />
              </MenuTrigger>
              <MenuContent align="end">
                <Slots name="sidebar.right.tab.menu.item" props={{ tab, close: () => setMenu(false) }} />
              </MenuContent>
            </Menu>
          )}
          <Tool label="关闭文件" onClick={close}>
            <X className="icon" />
          </Tool>
        </div>
      </header>
      <div className="file-body">
        <Slot
          name="sidebar.right.pane.tab"
          slotKey={documentPreviewKey}
          props={{ tab, close }}
          otherwise={<Preview file={file} />}
        />
      </div>
    </aside>
  )
}
