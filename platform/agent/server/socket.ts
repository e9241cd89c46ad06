import { WebSocket, WebSocketServer } from 'ws'
import type { SessionRow, SocketDown, SocketItem, SocketUp } from '#common/agent/wire.ts'
import { isRecord } from '#common/checks.ts'
import type { HostContext, StreamFrame } from '../contract.ts'
import type { Agents } from '../loop/agents.ts'
import type { SessionStore } from '../sessions/store.ts'
import type { WebServer } from './web-server.ts'

/** A batch ends near this many characters, unless one item is longer: the relay to a phone wants small ones. */
const LIST_LENGTH = 100_000
const LONGEST_MESSAGE = 1_000_000
const CLOSING_MS = 500

type Queued = { text: string; row?: string }

/** Sends items in batches with flow control: the next batch leaves when the page has acknowledged the last one. */
function outbox(socket: WebSocket) {
  let waiting: Queued[] = []
  let underWay: number | null = null
  let id = 0
  let planned = false

  function send() {
    planned = false
    if (underWay !== null || !waiting.length || socket.readyState !== WebSocket.OPEN) return
    let length = 0
    let count = 0
    for (const { text } of waiting) {
      if (count && length + text.length > LIST_LENGTH) break
      length += text.length
      count++
    }
    const items = waiting.splice(0, count).map(({ text }) => text)
    underWay = ++id
    socket.send(`{"id":${id},"items":[${items.join(',')}]}`)
  }

  return {
    /** Queues an item. A newer row of a conversation replaces the one that is still queued. */
    add(item: SocketItem) {
      const row = item.kind === 'row' ? item.row.sessionId : item.kind === 'gone' ? item.sessionId : undefined
      if (row !== undefined) waiting = waiting.filter(other => other.row !== row)
      waiting.push({ text: JSON.stringify(item), row })
      // Collects everything from the same tick into one batch.
      if (!planned) {
        planned = true
        setImmediate(send)
      }
    },
    acknowledged(given: SocketDown['id']) {
      if (given !== underWay) return
      underWay = null
      send()
    },
  }
}

function readUp(data: unknown): SocketUp | null {
  try {
    const message: unknown = JSON.parse(String(data))
    if (!isRecord(message)) return null
    if (typeof message.ack === 'number') return { ack: message.ack }
    if (typeof message.unwatch === 'string') return { unwatch: message.unwatch }
    if (typeof message.watch === 'string' && typeof message.afterSeq === 'number')
      return { watch: message.watch, afterSeq: message.afterSeq }
  } catch {
    // Malformed messages are ignored: the page sends none.
  }
  return null
}

/** Pushes changes to the pages: rows of the list, and events and frames of the conversations that they watch. */
export function createSocket({
  root,
  server,
  store,
  agents,
  rowOf,
}: {
  root: HostContext
  server: WebServer
  store: SessionStore
  agents: Agents
  rowOf(id: string): SessionRow | undefined
}) {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: LONGEST_MESSAGE, perMessageDeflate: false })
  type Page = { out: ReturnType<typeof outbox>; watched: Set<string> }
  const pages = new Set<Page>()
  const lastRows = new Map<string, string>()

  async function watch({ out, watched }: Page, sessionId: string, afterSeq: number) {
    watched.delete(sessionId)
    const session = await store.load(sessionId)
    // Synchronous from here on, so that no event is lost between those that were missed and the live ones.
    for (const event of session.events.slice(Math.max(0, afterSeq))) out.add({ kind: 'event', sessionId, event })
    for (const frame of agents.soFar(sessionId)) out.add({ kind: 'frame', sessionId, frame })
    watched.add(sessionId)
  }

  server.onUpgrade('/api/remote.mux', (request, stream, head) =>
    sockets.handleUpgrade(request, stream, head, socket => {
      const page: Page = { out: outbox(socket), watched: new Set() }
      pages.add(page)
      socket.on('message', data => {
        const message = readUp(data)
        if (!message) return
        if ('ack' in message) page.out.acknowledged(message.ack)
        else if ('unwatch' in message) page.watched.delete(message.unwatch)
        // Opening a conversation that can't be read reports the failure itself.
        else watch(page, message.watch, message.afterSeq).catch(() => {})
      })
      socket.on('error', () => socket.terminate())
      socket.on('close', () => pages.delete(page))
    }),
  )

  const tell = (sessionId: string, item: SocketItem) => {
    for (const { out, watched } of pages) if (watched.has(sessionId)) out.add(item)
  }
  const stopListening = store.listen({
    event: (sessionId, event) => tell(sessionId, { kind: 'event', sessionId, event }),
    row(sessionId) {
      // Rows are deduplicated while a page is connected. The next page reads the whole list first.
      if (!pages.size) return lastRows.clear()
      const row = rowOf(sessionId)
      const text = JSON.stringify(row)
      if (!row || lastRows.get(sessionId) === text) return
      lastRows.set(sessionId, text)
      for (const { out } of pages) out.add({ kind: 'row', row })
    },
  })
  root.on('agent/assistant-stream', ({ agent, frame }: { agent: { id: string }; frame: StreamFrame }) =>
    tell(agent.id, { kind: 'frame', sessionId: agent.id, frame }),
  )

  return {
    close() {
      stopListening()
      for (const socket of sockets.clients) {
        socket.close(1001)
        // A suspended page doesn't answer the close, and must not keep the process alive.
        setTimeout(() => socket.terminate(), CLOSING_MS).unref()
      }
      sockets.close()
    },
  }
}
