import { WebSocket, WebSocketServer } from 'ws'
import { type CloudFrame, LONGEST_MESSAGE, REPLACED, readFrame } from '#common/phone/frames.ts'
import type { Core } from '../core/core.ts'
import { refusal, type Upgrade } from '../core/route.ts'
import { newToken } from '../core/secrets.ts'
import { createChannels } from './channels.ts'
import { createRequests, offline } from './requests.ts'

const TICKET_MS = 60_000
const SILENCE_MS = 65_000

/** Without these a burst of small messages is handed over all at once, and nothing can hold it back. */
export const socketOptions = { perMessageDeflate: false, allowSynchronousEvents: false } as const

export type Desktop = ReturnType<typeof createDesktop>

/** One desktop that waits for its account's phones. */
function createDesktop(socket: WebSocket, name: string) {
  let silent = false
  const say = (frame: CloudFrame) =>
    new Promise<void>((resolve, reject) => {
      if (!silent) socket.send(JSON.stringify(frame), error => (error ? reject(error) : resolve()))
    })
  const requests = createRequests(say, () => socket.readyState === WebSocket.OPEN)
  const channels = createChannels(say)

  let quiet = setTimeout(() => socket.terminate(), SILENCE_MS)
  socket.on('close', () => {
    clearTimeout(quiet)
    requests.close()
    channels.close()
  })

  return {
    name,
    say,
    request: requests.send,
    openChannel: channels.open,
    receive(data: unknown) {
      if (silent) return
      const frame = readFrame(data, ['ping'])
      if (frame.type !== 'ping') return void (requests.receive(frame) || channels.receive(frame))
      clearTimeout(quiet)
      quiet = setTimeout(() => socket.terminate(), SILENCE_MS)
      say({ type: 'pong' }).catch(() => {})
    },
    fallSilent() {
      silent = true
    },
    /** The phones hear of it at once, whether or not the desktop still answers. */
    end(code: number) {
      socket.close(code)
      requests.close()
      channels.close()
    },
  }
}

/** The desktops that can be reached, one an account. */
export function createDesktops({ clock, desktopOrders }: Pick<Core, 'clock' | 'desktopOrders'>) {
  const tickets = new Map<string, { owner: string; until: number }>()
  const desktops = new Map<string, Desktop>()
  const server = new WebSocketServer({ noServer: true, maxPayload: LONGEST_MESSAGE, ...socketOptions })

  desktopOrders.carryOut = ({ code }) => {
    for (const desktop of desktops.values()) {
      if (code === undefined) desktop.fallSilent()
      else desktop.end(code)
    }
  }

  /** Whose desktop it is; null unless its first words name a ticket that is good. */
  function ownerOf(data: unknown): { owner: string; name: string } | null {
    const { type, ticket, name } = readFrame(data, ['authenticate'])
    const known = typeof ticket === 'string' ? tickets.get(ticket) : undefined
    if (type !== 'authenticate' || !known) return null
    tickets.delete(String(ticket))
    return known.until > clock() ? { owner: known.owner, name: String(name).slice(0, 80) } : null
  }

  function accept(socket: WebSocket) {
    let desktop: Desktop | null = null
    const stranger = setTimeout(() => socket.terminate(), 15_000)
    socket.on('error', () => socket.terminate())
    socket.on('close', () => clearTimeout(stranger))
    socket.on('message', (data, binary) => {
      try {
        const message = binary ? null : String(data)
        if (desktop) return desktop.receive(message)
        const known = ownerOf(message)
        if (!known) return socket.close(1008)
        clearTimeout(stranger)
        const { owner, name } = known
        desktops.get(owner)?.end(REPLACED)
        const own = createDesktop(socket, name)
        desktop = own
        desktops.set(owner, own)
        socket.on('close', () => desktops.get(owner) === own && desktops.delete(owner))
        own.say({ type: 'ready' }).catch(() => {})
      } catch {
        socket.close(1008)
      }
    })
  }

  return {
    ticket(owner: string) {
      const now = clock()
      for (const [ticket, { until }] of tickets) if (until <= now) tickets.delete(ticket)
      const ticket = newToken()
      tickets.set(ticket, { owner, until: now + TICKET_MS })
      return { ticket }
    },
    connect: (async (request, connection, head) => {
      // No web page has a ticket, but none needs to try.
      if (request.headers.origin !== undefined) throw refusal(403, '请从电脑上连接')
      server.handleUpgrade(request, connection, head, accept)
    }) satisfies Upgrade,
    find: (owner: string) => desktops.get(owner),
    get(owner: string): Desktop {
      const desktop = desktops.get(owner)
      if (!desktop) throw offline()
      return desktop
    },
  }
}
