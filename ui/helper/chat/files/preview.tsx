/*
 * Draws a conversation's file according to its kind. Pictures, videos and sounds only get an
 * address, from which the browser loads them. The other known kinds are read as bytes through the
 * page, turned into text or sheets and kept in state until they are drawn. The hook has to run at
 * each render, before any early return, so a flag tells it when there is nothing to read.
 */
import { useCallback, useEffect, useState } from 'react'
import { messageOf } from '#common/failure.ts'
import { FailedFace, LoadingFace } from '#ui/kit/parts/faces.tsx'
import { MarkdownText } from '../markdown/markdown-text.tsx'
import type { OpenFile } from '../services/page.ts'
import { Slots } from '../services/slots.tsx'
import { usePage } from '../services/use-page.ts'
import { extensionOf, fileAddress, fileKind } from './addresses.ts'
import { decodeText, readTable, type TableSheet } from './read-table.ts'
import { TableView } from './table-view.tsx'

type Content = { text: string } | { sheets: readonly TableSheet[] }
/**
 * Counted in UTF-16 units after decoding. Tables are not cut here.
 */
const longestText = 400_000

/** What a file holds, for those kinds that the page draws itself. */
function useContent({ sessionId, path }: OpenFile, wanted: boolean) {
  const { readBytes } = usePage()
  const [content, setContent] = useState<Content | null>(null)
  const [failure, setFailure] = useState('')
  // Gets a new identity when the session, the path or `wanted` changes, which makes the effect
  // below load again. The retry button calls the same function.
  const load = useCallback(async () => {
    if (!wanted) return
    setFailure('')
    try {
      const result = await readBytes(sessionId, path)
      // Turns an unsuccessful result into an exception, so that it ends in the same catch as a
      // rejected read or a table that can't be parsed.
      if (!result.ok) throw new Error(result.error.message)
      const { data } = result.value
      if (fileKind(path) === 'table') setContent({ sheets: await readTable(data, extensionOf(path)) })
      else setContent({ text: decodeText(data).slice(0, longestText) })
    } catch (cause) {
      console.error('A file could not be shown:', cause)
      // Only a message with a Chinese character reaches the user. Another, such as "Failed to
      // fetch", goes to the console and is replaced by the general sentence.
      setFailure(/[\u4e00-\u9fff]/.test(messageOf(cause)) ? messageOf(cause) : '文件内容读不出来，可以保存后打开')
    }
  }, [readBytes, sessionId, path, wanted])
  useEffect(() => void load(), [load])
  return { content, failure, load }
}

/** The file itself: media by their address, texts and tables drawn by the page. */
export function Preview({ file }: { file: OpenFile }) {
  const { sessionId, path, name } = file
  const kind = fileKind(path)
  const address = fileAddress(sessionId, path)
  const byAddress = kind === 'picture' || kind === 'video' || kind === 'sound'
  const { content, failure, load } = useContent(file, !byAddress && kind !== 'other')

  if (kind === 'picture') return <img className="shown-picture" src={address} alt={name} />
  // biome-ignore lint/a11y/useMediaCaption: the user's own films have none
  if (kind === 'video') return <video className="shown-picture" src={address} controls playsInline />
  // biome-ignore lint/a11y/useMediaCaption: the user's own sounds have none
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
  // Must precede the check for content: after a failed first read there is none, and the loading
  // face would hide the failure and its retry button.
  if (failure) return <FailedFace title="没有打开这个文件" text={failure} onRetry={load} />
  if (!content) return <LoadingFace label="正在打开文件" />
  if ('sheets' in content) return <TableView sheets={content.sheets} />
  // As a picture it can neither run anything nor load from elsewhere.
  if (kind === 'drawing')
    return <img className="shown-picture" src={`data:image/svg+xml,${encodeURIComponent(content.text)}`} alt={name} />
  // Without scripts, and without the page's address.
  if (kind === 'html') return <iframe className="shown-page" sandbox="" srcDoc={content.text} title={name} />
  return kind === 'markdown' ? <MarkdownText text={content.text} /> : <pre className="shown-text">{content.text}</pre>
}
