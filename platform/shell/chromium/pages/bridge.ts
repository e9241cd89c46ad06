import { readFileSync } from 'node:fs'
import type { Call, DesktopShell, Page, PageOptions } from '../../index.ts'
import type { Session } from '../browser/protocol.ts'
import createParcels from '../page/parcels.ts'
import type { IsolatedOptions } from '../page-options.ts'
import { callOf, type PageScript, scriptOf } from '../page-scripts.ts'
import type { Addresses } from '../serving/addresses.ts'
import { MOST_MESSAGE_BYTES, type Socket } from '../serving/sockets.ts'
import type { Frames, World } from './frames.ts'

export type Caller = { mainFrame: boolean; url: string }

/** The isolated world in which bridge scripts run, and the one function that it alone has. */
export const WORLD = 'shell'
export const BINDING = 'shellSend'

type Data = string | Uint8Array[]
type Invocation = { id: number; channel: string; args: unknown[] }
/** One document's isolated world, as long as it has something to say. */
type Link = ReturnType<typeof createLink>

const { pack, unpack } = createParcels()

/** The main process's end of a page's bridge. */
export function createBridge(options: {
  session: Session
  frames: Frames
  addresses: Addresses
  /** The name by which the isolated world keeps what this end calls. */
  entry: string
  claimSocket(key: string): Socket | null
  call(caller: Caller, channel: string, args: unknown[]): unknown
}) {
  const { session, frames, addresses } = options
  const entry = `globalThis[${JSON.stringify(options.entry)}]`
  const links = new WeakMap<World, Link>()
  /** The main frame's present document. */
  let live: Link | null = null
  /** Messages are answered in the order in which the page has sent them. */
  let arrivals: Promise<unknown> = Promise.resolve()

  async function answer(link: Link, data: string | Uint8Array) {
    const { id, channel, args } = unpack(data, addresses.toProgram) as Invocation
    const { frame, document } = link.world
    let reply: Data
    try {
      const caller = { mainFrame: frames.isMain(frame), url: addresses.toProgram(document.url) }
      const value =
        channel === '~file' ? await pathOfFile(link, Number(args[0])) : await options.call(caller, channel, args)
      reply = pack({ id, value }, addresses.toBrowser)
    } catch (error) {
      reply = pack({ id, error: error instanceof Error ? error.message : String(error) })
    }
    link.send(reply)
  }

  async function pathOfFile({ context }: Link, index: number): Promise<string> {
    const { result } = await session.send('Runtime.callFunctionOn', {
      executionContextId: context,
      functionDeclaration: `index => ${entry}.takeFile(index)`,
      arguments: [{ value: index }],
    })
    return (await session.send('DOM.getFileInfo', { objectId: result.objectId ?? '' })).path
  }

  session.on('Runtime.bindingCalled', ({ name, payload, executionContextId: context }) => {
    const world = frames.world(context)
    if (name !== BINDING || world?.name !== WORLD) return
    const link = links.get(world) ?? createLink(session, entry, context, world)
    links.set(world, link)
    const [, word, text = ''] = /^~(\w+) ?(.*)$/.exec(payload) ?? []
    if (word === 'open') {
      if (frames.isMain(world.frame)) live = link
    } else if (word === 'socket') {
      const socket = options.claimSocket(text)
      if (socket) link.use(socket)
    } else {
      const data = word === 'bytes' ? link.bytes() : word === 'base64' ? Buffer.from(text, 'base64') : payload
      arrivals = arrivals.then(async () => {
        const message = await data
        if (message !== null) void answer(link, message)
        // The socket broke before the message was through. Without a word the page would wait for ever.
        else link.send(pack({ id: Number(text), error: '连接中断，请重试' }))
      })
    }
  })

  return {
    /** Reaches the page only while its document is there: what comes too early or too late is lost. */
    emit(event: string, args: unknown[]) {
      if (live && frames.isThere(live.context)) live.send(pack({ event, args }, addresses.toBrowser))
    },
  }
}

/** In characters. A page takes a twentieth of a second to read so many. */
const PIECE = 2_000_000

/** A long text of JSON as its page puts it together again: in between the page can do other things. */
function piecesOf(text: string): string[] {
  if (text.length <= PIECE) return [text]
  const pieces: string[] = []
  // The last character, a bracket, tells by itself that the text is complete.
  const end = text.length - 1
  for (let at = 0; at < end; ) {
    const last = text.charCodeAt(at + PIECE - 1)
    // A pair of surrogates is one character.
    const next = Math.min(end, at + PIECE - (last >= 0xd800 && last < 0xdc00 ? 1 : 0))
    pieces.push(`+${text.slice(at, next)}`)
    at = next
  }
  return [...pieces, text.slice(end)]
}

/** The way to one document's isolated world. */
function createLink(session: Session, entry: string, context: number, world: World) {
  let socket: Socket | null = null
  let delivered: Promise<void> = Promise.resolve()
  /** Slower than a socket, but needs nothing of the page's address. */
  const tell = (data: Data) => {
    const encoded = typeof data !== 'string'
    delivered = session.tell('Runtime.callFunctionOn', {
      executionContextId: context,
      functionDeclaration: `(data, encoded) => ${entry}.receive(data, encoded)`,
      arguments: [{ value: encoded ? Buffer.concat(data).toString('base64') : data }, { value: encoded }],
    })
  }
  let send = tell
  return {
    context,
    world,
    send: (data: Data) => send(data),
    bytes: () => socket?.receive() ?? null,
    /** The socket takes over once nothing is under way that it could overtake. */
    async use(opened: Socket) {
      socket = opened
      for (let last: unknown; last !== delivered; ) {
        last = delivered
        await last
      }
      send = data => {
        if (!opened.isOpen()) tell(data)
        else if (typeof data !== 'string') opened.send(data)
        else for (const piece of piecesOf(data)) opened.send(piece)
      }
    },
  }
}

/** A channel of the layer's own scripts; their names begin with "~". */
type OwnChannels = {
  calls: Record<string, (page: Page, ...args: unknown[]) => unknown>
  /** For questions that the page waits for: the name, then a text after a blank. */
  questions: Record<string, (page: Page, text: string) => unknown>
}

/** Who answers what the pages' bridges ask. */
export function createChannels(own: OwnChannels) {
  const answers = new Map<string, (call: Call, ...args: unknown[]) => unknown>()
  const questions = new Map<string, (call: Call) => unknown>()

  const answer: DesktopShell['answer'] = (channel, handler) => void answers.set(channel, handler)
  const answerNow: DesktopShell['answerNow'] = (channel, handler) => void questions.set(channel, handler)

  return {
    answer,
    answerNow,
    async call(page: Page, caller: Caller, channel: string, args: unknown[]): Promise<unknown> {
      const ownCall = caller.mainFrame ? own.calls[channel] : undefined
      if (ownCall) return ownCall(page, ...args)
      const handler = answers.get(channel)
      if (!handler) throw new Error(`No handler registered for '${channel}'`)
      return handler({ page, ...caller }, ...args)
    },
    async question(page: Page, caller: Caller, channel: string): Promise<unknown> {
      const [, name = '', text = ''] = /^(~\S+) ?([\s\S]*)$/.exec(channel) ?? []
      const ownQuestion = caller.mainFrame ? own.questions[name] : undefined
      return ownQuestion ? ownQuestion(page, text) : questions.get(channel)?.({ page, ...caller })
    },
  }
}

const bundles = new Map<string, string>()

/** A bundled bridge script as an expression: the file leaves its function in the variable `bridge`. */
function bridgeFunction(path: string): string {
  const code = bundles.get(path) ?? readFileSync(path, 'utf8')
  bundles.set(path, code)
  return `(() => {${code}\nreturn bridge})()`
}

/** Has every document of a page start with the bridge's two ends: one among its scripts, one in a world beside them. */
export async function installWorlds(
  session: Session,
  page: PageOptions,
  options: Pick<IsolatedOptions, 'names' | 'label' | 'system'> & { own: PageScript[] },
): Promise<void> {
  const { names, label, system, own } = options
  const isolated: IsolatedOptions = {
    names,
    label,
    system,
    binding: BINDING,
    mostBytes: MOST_MESSAGE_BYTES,
    args: page.args ?? {},
  }
  const scripts = [...own.map(scriptOf), ...(page.bridge ? [bridgeFunction(page.bridge)] : [])]
  const beside = callOf(
    'isolated-world',
    scriptOf('crossing'),
    scriptOf('parcels'),
    JSON.stringify(isolated),
    scriptOf('every-frame'),
    `[${scripts.join(',')}]`,
  )
  const among = callOf('page-world', scriptOf('crossing'), JSON.stringify(names))
  await Promise.all([
    session.send('Runtime.addBinding', { name: BINDING, executionContextName: WORLD }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: among }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: beside, worldName: WORLD }),
  ])
}
