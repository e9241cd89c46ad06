import { Download, Ellipsis, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Button } from '#ui/kit/parts/buttons.tsx'
import { FailedFace, Failure, LoadingFace } from '#ui/kit/parts/faces.tsx'
import { Menu, MenuContent, MenuTrigger } from '#ui/kit/parts/over/menus.tsx'
import { catchFocus } from '#ui/kit/parts/over/return-focus.ts'
import { Tool } from '#ui/kit/parts/over/tooltips.tsx'
import { documentPreviewKey } from '../contract.ts'
import { contentIdOf, type FileKind, fileAddress, fileKind } from '../file-addresses.ts'
import { MarkdownText } from '../markdown/markdown-text.tsx'
import type { OpenFile } from '../services/page.ts'
import { Slot, Slots, useSlotPlaces } from '../services/slots.tsx'
import { usePage } from '../services/use-page.ts'
import type { Talk } from '../talk/talk.ts'
import { phoneExport } from './phone-export.ts'
import { TableView } from './table-view.tsx'
import { type Content, useContent } from './use-content.ts'
import './files.css'

/** An open file, beside the conversation or over it in a narrow window. */
export function FilePane({ file, talk }: { file: OpenFile; talk: Talk }) {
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
          otherwise={<Preview file={file} talk={talk} />}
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

/** Previews a file: media load by URL, texts and tables are rendered by the page. */
function Preview({ file, talk }: { file: OpenFile; talk: Talk }) {
  const { sessionId, path, name } = file
  const kind = fileKind(path)
  const { content, failure, retry } = useContent(file, talk)

  if (kind === 'other') {
    return (
      <div className="face">
        <h2>这种文件不能在这里预览</h2>
        <p>保存后用对应的软件打开</p>
        <Slots name="sidebar.right.tab.document.unpreviewable" props={{ sessionId, absolutePath: path }} />
      </div>
    )
  }
  if (!content && failure) return <FailedFace title="没有打开这个文件" text={failure} onRetry={retry} />
  if (!content) return <LoadingFace label="正在打开文件" />
  return (
    <>
      {failure && (
        <Failure
          role="status"
          title="下面是之前的内容"
          cause={failure}
          action={
            <Button variant="outline" size="sm" onClick={retry}>
              重试
            </Button>
          }
        />
      )}
      <Shown content={content} kind={kind} name={name} />
    </>
  )
}

function Shown({ content, kind, name }: { content: Content; kind: FileKind; name: string }) {
  if ('sheets' in content) return <TableView sheets={content.sheets} />
  if ('address' in content) {
    const { address } = content
    if (kind === 'picture') return <img className="shown-picture" src={address} alt={name} />
    // biome-ignore lint/a11y/useMediaCaption: the user's own videos have no captions
    if (kind === 'video') return <video className="shown-picture" src={address} controls playsInline />
    // biome-ignore lint/a11y/useMediaCaption: the user's own recordings have no captions
    return <audio src={address} controls />
  }
  const { text, mark } = content
  // Inside an `img` element an SVG can neither run scripts nor load external resources.
  if (kind === 'drawing')
    return <img className="shown-picture" src={`data:image/svg+xml,${encodeURIComponent(text)}`} alt={name} />
  // The empty sandbox disables scripts and gives the document an opaque origin.
  if (kind === 'html') return <iframe className="shown-page" sandbox="" srcDoc={withoutServers(text)} title={name} />
  return kind === 'markdown' ? <MarkdownText text={text} version={mark} /> : <pre className="shown-text">{text}</pre>
}
