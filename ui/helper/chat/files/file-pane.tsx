import { Download, Ellipsis, X } from 'lucide-react'
import { useCallback, useEffect, useRef, useState } from 'react'
import { messageOf } from '#common/failure.ts'
import { FailedFace, LoadingFace } from '#ui/kit/parts/faces.tsx'
import { Menu, MenuContent, MenuTrigger } from '#ui/kit/parts/over/menus.tsx'
import { catchFocus } from '#ui/kit/parts/over/return-focus.ts'
import { Tool } from '#ui/kit/parts/over/tooltips.tsx'
import { documentPreviewKey } from '../contract.ts'
import { contentIdOf, extensionOf, fileAddress, fileKind } from '../file-addresses.ts'
import { MarkdownText } from '../markdown/markdown-text.tsx'
import type { OpenFile } from '../services/page.ts'
import { Slot, Slots, useSlotPlaces } from '../services/slots.tsx'
import { usePage } from '../services/use-page.ts'
import { phoneExport } from './phone-export.ts'
import { decodeText, readTable, type TableSheet, TableView } from './table-view.tsx'
import './files.css'

/** An open file, beside the conversation or over it in a narrow window. */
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
      // Ignores keys from the menu, whose React events bubble here although it is rendered in a portal.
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

/**
 * Disarms the elements that make a browser look up a server, and even connect to it, in spite of a frame's sandbox and
 * policy. The server's name alone could carry away what the helper has read.
 */
const withoutServers = (html: string) => html.replace(/<(?=link|i?frame)/gi, '<x-')

type Content = { text: string } | { sheets: readonly TableSheet[] }
const longestText = 400_000

/** Loads the content of a file that the page renders itself. */
function useContent({ sessionId, path }: OpenFile, wanted: boolean) {
  const { readBytes } = usePage()
  const [content, setContent] = useState<Content | null>(null)
  const [failure, setFailure] = useState('')
  const load = useCallback(async () => {
    if (!wanted) return
    setFailure('')
    try {
      const result = await readBytes(sessionId, path)
      if (!result.ok) throw new Error(result.error.message)
      const { data } = result.value
      if (fileKind(path) === 'table') setContent({ sheets: await readTable(data, extensionOf(path)) })
      else setContent({ text: decodeText(data).slice(0, longestText) })
    } catch (cause) {
      console.error('A file could not be shown:', cause)
      setFailure(/[\u4e00-\u9fff]/.test(messageOf(cause)) ? messageOf(cause) : '文件内容读不出来，可以保存后打开')
    }
  }, [readBytes, sessionId, path, wanted])
  useEffect(() => void load(), [load])
  return { content, failure, load }
}

/** Previews a file: media load by URL, texts and tables are rendered by the page. */
export function Preview({ file }: { file: OpenFile }) {
  const { sessionId, path, name } = file
  const kind = fileKind(path)
  const address = fileAddress(sessionId, path)
  const byAddress = kind === 'picture' || kind === 'video' || kind === 'sound'
  const { content, failure, load } = useContent(file, !byAddress && kind !== 'other')

  if (kind === 'picture') return <img className="shown-picture" src={address} alt={name} />
  // biome-ignore lint/a11y/useMediaCaption: the user's own videos have no captions
  if (kind === 'video') return <video className="shown-picture" src={address} controls playsInline />
  // biome-ignore lint/a11y/useMediaCaption: the user's own recordings have no captions
  if (kind === 'sound') return <audio src={address} controls />
  if (kind === 'other') {
    return (
      <div className="face">
        <h2>这种文件不能在这里预览</h2>
        <p>保存后用对应的软件打开</p>
        <Slots name="sidebar.right.tab.document.unpreviewable" props={{ sessionId, absolutePath: path }} />
      </div>
    )
  }
  if (failure) return <FailedFace title="没有打开这个文件" text={failure} onRetry={load} />
  if (!content) return <LoadingFace label="正在打开文件" />
  if ('sheets' in content) return <TableView sheets={content.sheets} />
  // Inside an `img` element an SVG can neither run scripts nor load external resources.
  if (kind === 'drawing')
    return <img className="shown-picture" src={`data:image/svg+xml,${encodeURIComponent(content.text)}`} alt={name} />
  // The empty sandbox disables scripts and gives the document an opaque origin.
  if (kind === 'html')
    return <iframe className="shown-page" sandbox="" srcDoc={withoutServers(content.text)} title={name} />
  return kind === 'markdown' ? <MarkdownText text={content.text} /> : <pre className="shown-text">{content.text}</pre>
}
