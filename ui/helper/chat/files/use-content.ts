import { useEffect, useRef, useState } from 'react'
import { markOnly } from '#common/agent/wire.ts'
import { messageOf } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import { decodeText } from '#common/text-encoding.ts'
import { usePicked } from '#ui/kit/store.ts'
import { extensionOf, fileAddress, fileKind } from '../file-addresses.ts'
import type { OpenFile } from '../services/page.ts'
import { usePage } from '../services/use-page.ts'
import type { Talk } from '../talk/talk.ts'
import { readTable, type TableSheet } from './table-view.tsx'

/** Media are loaded by the browser: their address changes with the file. */
export type Content = { address: string } | { text: string; mark: string } | { sheets: readonly TableSheet[] }

const longestText = 400_000
const byAddress = new Set(['picture', 'video', 'sound'])

const lastEndedTurn = ({ items }: ReturnType<Talk['store']['read']>) =>
  items.filter(item => item.kind === 'end' && item.reason).at(-1)?.key

/**
 * The content of an open file. The helper may change the file, so it is read again after each turn and whenever the user
 * opens it once more. What was shown stays until then, and also when the file can't be read any longer. Another file needs
 * a component of its own.
 */
export function useContent(file: OpenFile, talk: Talk) {
  const { readFile } = usePage()
  const { sessionId, path } = file
  const turn = usePicked(talk.store, lastEndedTurn)
  const [attempts, setAttempts] = useState(0)
  const [content, setContent] = useState<Content | null>(null)
  const [failure, setFailure] = useState('')
  const shownMark = useRef<string | null>(null)
  const [inOrder] = useState(serialQueue)
  const newest = useRef<object>(null)
  const closing = useRef(new AbortController())

  useEffect(() => {
    const controller = new AbortController()
    closing.current = controller
    return () => controller.abort()
  }, [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: opening it again, a turn and a retry each read the file
  useEffect(() => {
    const kind = fileKind(path)
    if (kind === 'other') return
    const { signal } = closing.current
    const address = fileAddress(sessionId, path)

    async function bytesOf(from: string) {
      const result = await readFile(from, { signal })
      if (result.ok) return result.value.data
      throw new Error(result.error.message)
    }
    async function contentOf(mark: string): Promise<Content> {
      if (byAddress.has(kind)) return { address: `${address}?${encodeURIComponent(mark)}` }
      const data = await bytesOf(address)
      if (kind === 'table') return { sheets: await readTable(data, extensionOf(path)) }
      return { text: decodeText(data).slice(0, longestText), mark }
    }
    async function read() {
      // Asked for first: a write in between is then noticed the next time.
      const mark = decodeText(await bytesOf(address + markOnly))
      const changed = mark === shownMark.current ? null : await contentOf(mark)
      if (signal.aborted) return
      shownMark.current = mark
      if (changed) setContent(changed)
      setFailure('')
    }
    const wish = {}
    newest.current = wish
    const isWanted = () => newest.current === wish && !signal.aborted
    // A running read is finished first: on a slow line, turns may end faster than the file arrives.
    inOrder(async () => isWanted() && (await read())).catch(cause => {
      if (!isWanted()) return
      console.error('A file could not be shown:', cause)
      setFailure(/[\u4e00-\u9fff]/.test(messageOf(cause)) ? messageOf(cause) : '文件内容读不出来，可以保存后打开')
    })
  }, [readFile, file, turn, attempts])

  const retry = () => {
    setFailure('')
    setAttempts(attempts + 1)
  }
  return { content, failure, retry }
}
