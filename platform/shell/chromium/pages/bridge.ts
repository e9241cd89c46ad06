import type { Session } from '../browser/protocol.ts'
import createParcels from '../page/parcels.ts'
import type { Addresses } from '../serving/addresses.ts'
import type { Socket } from '../serving/sockets.ts'
import type { Frames } from './frames.ts'

export type Caller = { mainFrame: boolean; url: string }
export type Bridge = ReturnType<typeof createBridge>

/** The isolated world in which bridge scripts run, and the one function that it alone has. */
export const WORLD = 'shell'
export const BINDING = 'shellSend'

type Invocation = { id: number; channel: string; args: unknown[] }
/** One document's isolated world. */
type Link = { context: number; frame: string; send(data: string | Uint8Array[]): void }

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
  const { session, frames, addresses, entry } = options
  let live: Link | null = null

  async function receive(link: Link, data: string | Uint8Array) {
    const { id, channel, args } = unpack(data, addresses.toProgram) as Invocation
    let reply: string | Uint8Array[]
    try {
      const caller = { mainFrame: frames.isMain(link.frame), url: addresses.toProgram(frames.address(link.frame)) }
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
      functionDeclaration: `index => globalThis[${JSON.stringify(entry)}].takeFile(index)`,
      arguments: [{ value: index }],
    })
    return (await session.send('DOM.getFileInfo', { objectId: result.objectId ?? '' })).path
  }

  /** The way into a world without a socket: slower, but it needs nothing of the page's address. */
  const sendByProtocol = (context: number) => (data: string | Uint8Array[]) => {
    const encoded = typeof data !== 'string'
    session.tell('Runtime.callFunctionOn', {
      executionContextId: context,
      functionDeclaration: `(data, encoded) => globalThis[${JSON.stringify(entry)}].receive(data, encoded)`,
      arguments: [{ value: encoded ? Buffer.concat(data).toString('base64') : data }, { value: encoded }],
    })
  }

  session.on('Runtime.bindingCalled', ({ name, payload, executionContextId: context }) => {
    const world = frames.world(context)
    if (name !== BINDING || world?.name !== WORLD) return
    const { frame } = world
    const message = JSON.parse(payload) as { socket?: string | null; parcel?: string }
    if (message.socket === undefined) {
      const link = { context, frame, send: sendByProtocol(context) }
      receive(link, message.parcel === undefined ? payload : Buffer.from(message.parcel, 'base64'))
      return
    }
    const socket = message.socket === null ? null : options.claimSocket(message.socket)
    const link: Link = { context, frame, send: socket?.send ?? sendByProtocol(context) }
    socket?.onMessage(data => receive(link, data))
    socket?.send('')
    if (frames.isMain(frame)) live = link
  })

  return {
    /** Reaches the page only while its document is there: what comes too early or too late is lost. */
    emit(event: string, args: unknown[]) {
      if (live && frames.world(live.context)) live.send(pack({ event, args }, addresses.toBrowser))
    },
  }
}
