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

/** The names of the isolated world for bridge scripts, and of the function by which it sends messages. */
export const WORLD = 'shell'
export const BINDING = 'shellSend'

type Data = string | Uint8Array[]
type Invocation = { id: number; channel: string; args: unknown[] }
type Link = ReturnType<typeof createLink>

const { pack, unpack } = createParcels()

/** The main process's side of a page's bridge. */
export function createBridge(options: {
  session: Session
  frames: Frames
  addresses: Addresses
  /** The global in the isolated world whose functions this side calls. */
  entry: string
  claimSocket(key: string): Socket | null
  call(caller: Caller, channel: string, args: unknown[]): unknown
}) {
  const { session, frames, addresses } = options
  const entry = `globalThis[${JSON.stringify(options.entry)}]`
  const links = new WeakMap<World, Link>()
  /** The link to the main frame's current document. */
  let live: Link | null = null
  /** A queue that keeps the order in which the page has sent its messages. */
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
        // The socket closed before the message arrived: the page's call is rejected, as it would wait for ever.
        else link.send(pack({ id: Number(text), error: '连接中断，请重试' }))
      })
    }
  })

  return {
    /** Sends an event to the current document; without one it is dropped. */
    emit(event: string, args: unknown[]) {
      if (live && frames.isThere(live.context)) live.send(pack({ event, args }, addresses.toBrowser))
    },
  }
}

/** In characters. A page needs about 50 ms to receive so many. */
const PIECE = 2_000_000

/** Splits a long JSON text into messages, so that the page isn't blocked by receiving it. */
function piecesOf(text: string): string[] {
  if (text.length <= PIECE) return [text]
  const pieces: string[] = []
  // The last piece is just the closing bracket. It has no "+" in front, which marks the text as complete.
  const end = text.length - 1
  for (let at = 0; at < end; ) {
    const last = text.charCodeAt(at + PIECE - 1)
    // Doesn't split a surrogate pair.
    const next = Math.min(end, at + PIECE - (last >= 0xd800 && last < 0xdc00 ? 1 : 0))
    pieces.push(`+${text.slice(at, next)}`)
    at = next
  }
  return [...pieces, text.slice(end)]
}

/** The connection to the isolated world of one document. */
function createLink(session: Session, entry: string, context: number, world: World) {
  let socket: Socket | null = null
  let delivered: Promise<void> = Promise.resolve()
  /** Sends by the debugging protocol: slower than a socket, but it works for every page. */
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
    /** Switches to the socket once the pending messages are delivered, which it could otherwise overtake. */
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

/** The channels of the shell's own page scripts; their names start with "~". */
type OwnChannels = {
  calls: Record<string, (page: Page, ...args: unknown[]) => unknown>
  /** Synchronous calls, sent as the name, a space and a text. */
  questions: Record<string, (page: Page, text: string) => unknown>
}

/** The handlers for calls from the pages' bridges. */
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

/** A bundled bridge script as an expression; the file defines its function in the variable `bridge`. */
function bridgeFunction(path: string): string {
  const code = bundles.get(path) ?? readFileSync(path, 'utf8')
  bundles.set(path, code)
  return `(() => {${code}\nreturn bridge})()`
}

/** Installs the bridge's scripts for every document of a page: one in the main world, one in the isolated world. */
export async function installWorlds(
  session: Session,
  page: PageOptions,
  options: Pick<IsolatedOptions, 'names' | 'label' | 'system' | 'isView'> & { own: PageScript[] },
): Promise<void> {
  const { names, label, system, isView, own } = options
  const isolated: IsolatedOptions = {
    names,
    label,
    system,
    isView,
    binding: BINDING,
    mostBytes: MOST_MESSAGE_BYTES,
    args: page.args ?? {},
  }
  const scripts = [...own.map(scriptOf), ...(page.bridge ? [bridgeFunction(page.bridge)] : [])]
  const isolatedScript = callOf(
    'isolated-world',
    scriptOf('crossing'),
    scriptOf('parcels'),
    JSON.stringify(isolated),
    scriptOf('every-frame'),
    `[${scripts.join(',')}]`,
  )
  const mainScript = callOf('page-world', scriptOf('crossing'), JSON.stringify(names), String(isView))
  await Promise.all([
    session.send('Runtime.addBinding', { name: BINDING, executionContextName: WORLD }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: mainScript }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: isolatedScript, worldName: WORLD }),
  ])
}

/** Installs the script of every frame in one that runs in its own process. */
export function installFrameScript(
  frame: Session,
  { system, isView }: Pick<IsolatedOptions, 'system' | 'isView'>,
): void {
  const source = callOf('every-frame', String(system.platform === 'darwin'), String(isView))
  frame.tell('Page.addScriptToEvaluateOnNewDocument', { source, worldName: WORLD })
  // It runs once the document's main world exists, which nothing else creates where the page's scripts are disabled.
  const createWorld = () => frame.tell('Runtime.evaluate', { expression: '0' })
  frame.on('Page.frameNavigated', createWorld)
  createWorld()
}
