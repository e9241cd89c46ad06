/*
 * Serves the built chat page over HTTP, answers its API calls from maps and arrays in memory, and
 * pushes changes over WebSockets. A test calls `startChatHost`, opens the returned `url`, and
 * plays the helper through the handles that `talk` returns: each entry, frame or row is stored
 * first and then sent to the sockets concerned. Because of this order a page that connects later
 * gets what it missed. The recorded `prompts`, `answers` and `attached` show the test what the
 * page has asked for. `close` must be awaited at the end, since it frees the port.
 */
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, join } from 'node:path'
import { type WebSocket, WebSocketServer } from 'ws'
import { contentOf, readDraft } from '#common/agent/draft.ts'
import type { ContentPart, LogData, LogEvent, LogType, StreamChunk, StreamFrame } from '#common/agent/events.ts'
import {
  markOnly,
  type PresetInfo,
  type RemoteMethods,
  type SessionRow,
  type SocketItem,
  type SocketUp,
} from '#common/agent/wire.ts'
import { titleOf } from '#platform/agent/session-control.ts'
import { dist } from '../support/program.ts'

/** A fake host for the chat page, controlled by the test. It implements common/agent/wire.ts. */

export type Entry = { [Type in LogType]: { type: Type; data: LogData[Type] } }[LogType]
/**
 * Handlers answer directly. `Promise<never>` lets one stay pending or fail, but not deliver a
 * value later, because the server below doesn't await what a handler returns.
 */
type Answers = {
  [Name in keyof RemoteMethods]?: (request: RemoteMethods[Name][0]) => RemoteMethods[Name][1] | Promise<never>
}

export type Talk = ReturnType<Awaited<ReturnType<typeof startChatHost>>['talk']>

const types: Record<string, string> = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css' }
export const said = (text: string): ContentPart[] => [{ type: 'text', text }]

/** The log of a turn, entry by entry. */
export const begins = (turn: number): Entry => ({ type: 'turn/start', data: { turn } })
/**
 * One id serves as the message's own and as `rpcId`. Passing the `requestId` of a recorded prompt
 * therefore makes the entry the arrival of that very message; another id makes it a message from
 * elsewhere.
 */
export const asked = (id: string, text: string): Entry => ({
  type: 'user/message',
  data: { id, content: said(text), source: { kind: 'user', rpcId: id } },
})
export const answered = (id: string, text: string): Entry => ({
  type: 'assistant/message',
  data: { interrupted: false, message: { id, content: [{ type: 'text', text }] } },
})
export const ends = (turn: number): Entry => ({ type: 'turn/end', data: { turn, reason: { kind: 'completed' } } })

/** The built page and its own modules. */
const built = join(dist, `harness-runtime/${process.platform}-${process.arch}/vav`)
const ownModules = () => {
  const folder = join(built, 'modules')
  return readdirSync(folder).map(name => readFileSync(join(folder, name), 'utf8'))
}

export async function startChatHost() {
  const rows = new Map<string, SessionRow>()
  const logs = new Map<string, LogEvent[]>()
  const open = new Map<string, StreamFrame[]>()
  const drafts = new Map<string, string>()
  const files = new Map<string, { body: Buffer | string; type?: string }>()
  const prompts: RemoteMethods['session/prompt'][0][] = []
  const answers: RemoteMethods['session/answer'][0][] = []
  const attached: RemoteMethods['session/attach'][0][] = []
  // Each open connection with the conversations that it watches. Events and frames go by this set.
  const sockets = new Map<WebSocket, Set<string>>()
  const presets: PresetInfo[] = [
    { id: 'standard', name: '生意帮手', order: 0, description: '聊经营、看数据、写文案、整理文件' },
  ]
  const workspaces = [{ workspaceId: 'default', name: '默认工作区' }]
  let state: Record<string, unknown> = {}
  // Both hold methods for one call: the server deletes the entry when it acts on it, so the
  // repeated call goes through.
  const losing = new Set<string>()
  const refusing = new Map<string, string>()
  let lastList = 0

  // An empty list isn't sent and takes no number. The numbers run across all connections, so a
  // single page may see gaps.
  const send = (socket: WebSocket, items: SocketItem[]) =>
    items.length && socket.send(JSON.stringify({ id: ++lastList, items }))
  // Rows and removals concern the list of conversations and go to each connection; the rest goes
  // to those that watch the conversation.
  const tell = (items: SocketItem[]) => {
    for (const [socket, watched] of sockets) {
      send(
        socket,
        items.filter(item => item.kind === 'row' || item.kind === 'gone' || watched.has(item.sessionId)),
      )
    }
  }

  /** Adds a conversation to the list. New entries of its log are sent to the page at once. */
  function talk(sessionId: string, { title = '', time = Date.now(), ...more }: Partial<SessionRow> & TalkOptions = {}) {
    // A second call with the same id puts a new row in place of the former one but goes on with
    // the same log. The call itself sends nothing: a page that is already open learns of the row
    // by `row`, for which an empty change is enough.
    const inbox = { 'next-turn': [], 'next-step': [] }
    const values = { agentPreset: 'standard', title, inbox }
    const known = { sessionId, updatedAt: time, running: false, waiting: false, blank: !title, workspaceId: 'default' }
    const row: SessionRow = { ...known, pinned: false, archived: false, projections: { values }, ...more }
    rows.set(sessionId, row)
    const log: LogEvent[] = logs.get(sessionId) ?? []
    logs.set(sessionId, log)
    // Counts on over all attempts of this handle, and doesn't start anew with the next answer.
    let revision = 0
    const frame = (attemptId: string, rest: object) => {
      const made = { attemptId, revision: revision++, ...rest } as StreamFrame
      // The frames so far are kept for pages that start watching in the middle of an answer. The
      // end empties them, as the finished answer is then expected in the log.
      open.set(sessionId, made.type === 'end' ? [] : [...(open.get(sessionId) ?? []), made])
      tell([{ kind: 'frame', sessionId, frame: made }])
    }
    return {
      sessionId,
      log(...entries: Entry[]) {
        // `push` returns the new length, so the first entry has seq 1. With 4 entries in the log,
        // two more get 5 and 6; they are pushed bare and then replaced from index 4 on by the
        // events that carry seq and time.
        const events = entries.map(entry => ({ ...entry, seq: log.push(entry as LogEvent), time }) as LogEvent)
        log.splice(log.length - events.length, events.length, ...events)
        tell(events.map(event => ({ kind: 'event', sessionId, event })))
      },
      row(change: Partial<SessionRow>) {
        // Changes the stored object itself, so that `session/list` reports the same as the row
        // sent here.
        Object.assign(row, change)
        tell([{ kind: 'row', row }])
      },
      begin: (attemptId: string) => frame(attemptId, { type: 'start' }),
      stream: (attemptId: string, chunk: StreamChunk) => frame(attemptId, { type: 'chunk', index: 0, chunk }),
      end: (attemptId: string) => frame(attemptId, { type: 'end', outcome: { kind: 'completed' } }),
    }
  }
  type TalkOptions = { title?: string; time?: number }

  const rowOf = (id: string) => {
    // The page may name a conversation that the test hasn't set up; it then gets a row with the
    // defaults.
    if (!rows.has(id)) talk(id)
    return rows.get(id) as SessionRow
  }
  const own: Answers = {
    'session/list': () => ({ items: [...rows.values()] }),
    'session/create': ({ sessionId, workspaceId, agentPreset }) => {
      const row = rowOf(sessionId)
      const { values } = row.projections
      values.agentPreset = agentPreset ?? values.agentPreset
      row.workspaceId = workspaceId
      return { sessionId, agentPreset: values.agentPreset }
    },
    'session/page': ({ address, beforeSeq = 1e9, maxMessages }) => {
      // Pages are counted back from `beforeSeq`; without it the last ones are returned. With 480
      // entries and a page of 100 these are seq 381 to 480, and `hasMore` is true.
      const before = (logs.get(address.sessionId) ?? []).filter(({ seq }) => seq < beforeSeq)
      return {
        records: before.slice(-maxMessages).map(event => ({ event })),
        hasMore: before.length > maxMessages,
      }
    },
    'session/prompt': request => {
      // A repeated `requestId` is accepted like the first but recorded once. Tests rely on this: a
      // second prompt in the list means that the page has made a second task.
      if (!prompts.some(({ requestId }) => requestId === request.requestId)) prompts.push(request)
      return { accepted: true }
    },
    'session/answer': request => {
      answers.push(request)
      return {}
    },
    'session/cancel': () => ({}),
    'session/archive': () => ({}),
    'session/folder': () => ({ path: 'D:\\小满面包房\\资料' }),
    'session/draft': ({ sessionId, draft }) => {
      // Without a draft the call only reads. An empty string is a draft too and overwrites the
      // stored one. While the conversation is blank, the row also carries a title made of the
      // draft, which names it in the list.
      if (draft !== undefined) {
        drafts.set(sessionId, draft)
        const row = rowOf(sessionId)
        const content = row.blank ? contentOf(readDraft(draft)) : []
        row.draft = content.length ? titleOf(content) : undefined
        tell([{ kind: 'row', row }])
      }
      return { draft: drafts.get(sessionId) ?? '' }
    },
    'session/attach': request => {
      // Unlike prompts, uploads are recorded each time, so a test can see a repeated one and
      // compare the keys.
      attached.push(request)
      const { name, mediaType } = request
      return { type: mediaType.startsWith('image/') ? 'image' : 'file', path: `attachments/${name}`, name, mediaType }
    },
    'session/permission': ({ preset = 'workspace-write' }) => ({ preset, policy: 'ask' }),
    'workspace/initializeDefault': () => ({ workspace: { workspaceId: 'default' } }),
    'workspace/list': () => ({ items: workspaces }),
    'preset/list': () => ({ items: presets }),
    'skill/list': () => ({ items: [{ id: 'campaign', name: '活动策划', description: '从目标到执行表' }] }),
    'settings/describe': () => ({
      namespaces: [{ ns: 'general', id: 'general', label: '', value: { permission: 'workspace-write' }, fields: {} }],
    }),
    'settings/update': () => ({}),
    'model/list': () => ({ items: [{ provider: 'own', id: 'one', name: '标准模型' }] }),
    'plugin/list': () => ({
      entries: [{ moduleName: 'office', enabled: true, meta: { title: '办公技能', description: '表格、文档和图表' } }],
      agentPresets: [],
    }),
    'plugin/enable': () => ({}),
    'page/state': ({ state: change = {} }) => {
      state = { ...state, ...change }
      return { state }
    },
  }

  const server = createServer(async (request, response) => {
    // The base is needed just to parse a relative URL. Decoding gives back names such as `价目.txt`,
    // by which `files` is keyed.
    const path = decodeURIComponent(new URL(request.url ?? '/', 'http://host').pathname)
    const answer = (status: number, type: string, body: string | Buffer) =>
      response.writeHead(status, { 'Content-Type': type }).end(body)
    if (path.startsWith('/api/')) {
      const parts: Buffer[] = []
      for await (const part of request) parts.push(part as Buffer)
      const method = path.slice(5)
      const { payload } = JSON.parse(Buffer.concat(parts).toString())
      const found = own[method as keyof Answers] as ((input: unknown) => unknown) | undefined
      const refusal = refusing.get(method)
      // A refusal is decided before the handler runs, so the refused call changes nothing here.
      refusing.delete(method)
      if (refusal) {
        const result = { ok: false, error: { code: 'session/agent-busy', message: refusal } }
        return answer(200, 'application/json', JSON.stringify({ result }))
      }
      const result = found
        ? { ok: true, value: found(payload.args.request ?? {}) }
        : { ok: false, error: { code: 'gateway/not-found', message: '没有这项操作' } }
      // The handler has run by now, so its effect stays while the page sees a broken connection.
      // `delete` tells whether the method was listed and unlists it in one step.
      if (losing.delete(method)) return request.socket.destroy()
      return answer(200, 'application/json', JSON.stringify({ result }))
    }
    if (path === '/modules.js') return answer(200, 'text/javascript', ownModules().join('\n'))
    // Takes off `/files/`, the next segment and one slash. `/files/x/attachments/a.txt` becomes
    // `attachments/a.txt`, while `/files/x//店/a.csv` keeps the slash of its absolute path.
    const file = files.get(path.replace(/^\/files\/[^/]+\//, ''))
    // With this ending the answer is the content's SHA-256 alone, so the page can learn of a
    // change without the file. The raw URL is tested because `pathname` has no query.
    if (file && request.url?.endsWith(markOnly))
      return answer(200, 'text/plain', createHash('sha256').update(file.body).digest('hex'))
    if (file) return answer(200, file.type ?? 'application/octet-stream', file.body)
    try {
      // A file that a test has deleted from `files` also ends up here; reading it fails, and the
      // answer is 404.
      const name = path === '/' ? 'index.html' : path.slice(1)
      answer(200, types[extname(name)] ?? 'text/plain', readFileSync(join(built, 'page', name)))
    } catch {
      answer(404, 'text/plain', '')
    }
  })
  const upgraded = new WebSocketServer({ server, path: '/api/remote.mux' })
  upgraded.on('connection', socket => {
    const watched = new Set<string>()
    sockets.set(socket, watched)
    socket.on('close', () => sockets.delete(socket))
    socket.on('message', data => {
      const message = JSON.parse(String(data)) as SocketUp
      if ('unwatch' in message) watched.delete(message.unwatch)
      if (!('watch' in message)) return
      // `afterSeq` is the last entry that the page has. It gets the later ones first and then the
      // frames of an unfinished answer. Nothing can be logged between adding the watch and
      // sending, as there is no `await`.
      const { watch: sessionId, afterSeq } = message
      watched.add(sessionId)
      const missed = (logs.get(sessionId) ?? []).filter(({ seq }) => seq > afterSeq)
      send(socket, [
        ...missed.map(event => ({ kind: 'event', sessionId, event }) as const),
        ...(open.get(sessionId) ?? []).map(frame => ({ kind: 'frame', sessionId, frame }) as const),
      ])
    })
  })
  // Port 0 lets the system choose a free one, so test files can run side by side.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    talk,
    presets,
    workspaces,
    files,
    drafts,
    prompts,
    answers,
    attached,
    /** Carries out the next call of the method but loses its answer. */
    loseAnswer: (method: keyof RemoteMethods) => void losing.add(method),
    /** Refuses the next call of the method with this message. */
    refuse: (method: keyof RemoteMethods, message: string) => void refusing.set(method, message),
    dropSockets() {
      for (const socket of sockets.keys()) socket.terminate()
    },
    /** Stops sending on all connections without closing them. */
    forgetSockets: () => sockets.clear(),
    async close() {
      // `closeAllConnections` doesn't reach upgraded connections, and `server.close` waits until
      // they are gone, so they are cut first.
      for (const socket of sockets.keys()) socket.terminate()
      upgraded.close()
      server.closeAllConnections()
      await new Promise(resolve => server.close(resolve))
    },
  }
}
