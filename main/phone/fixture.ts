/*
 * Provides both neighbours of the desktop relay for tests: a scripted cloud, and an agent host
 * that accepts WebSockets, each on a free local port. `relayTo` builds a real relay between them
 * with a made-up account, and its `online` plays the cloud's part of the handshake. Tests send
 * frames with `say` and wait with `until` or `answered` for what comes back. Whoever starts a
 * server must close it.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { type WebSocket, WebSocketServer } from 'ws'
import type { AccountSnapshot } from '#common/account.ts'
import { createHarnessRemoteSocket } from './carrier.ts'
import { createDesktopRelay } from './relay.ts'

type Relay = Parameters<typeof createDesktopRelay>[0]
export type Said = Record<string, unknown> & { type: string; id?: string; data?: string }

export const idOf = (digit: string) => digit.repeat(32)
export const base64 = (text: string) => Buffer.from(text).toString('base64')
/**
 * Decodes each frame by itself, so a character split across two frames would come out broken.
 */
export const textOf = (frames: Said[]) => frames.map(({ data }) => Buffer.from(data ?? '', 'base64')).join('')

/** Polls in real time, even under a fake clock. The time limit shows which condition a hanging test waits for. */
export async function until<T>(read: () => T | undefined | false | null): Promise<T> {
  const late = performance.now() + 90_000
  for (;;) {
    const value = read()
    // Any truthy value ends the wait. A condition that yields 0 or an empty string is polled
    // again, which lets tests pass a plain length or count.
    if (value) return value
    if (performance.now() > late) throw new Error(`Never happened: ${read}`)
    await new Promise(resolve => setImmediate(resolve))
  }
}

/**
 * `noServer` fits the cloud, whose HTTP server passes upgrades on; `startMux` overrides it.
 */
const sockets = { noServer: true, allowSynchronousEvents: false, perMessageDeflate: false } as const

/** The cloud's end of the connection, scripted by the test. */
export async function startRelayCloud() {
  const tickets: (string | undefined)[] = []
  const lines: { socket: WebSocket; said: Said[]; closed?: number }[] = []
  // Handed out to the test, which can change the status or body for the requests that follow.
  const answer = { status: 200, body: JSON.stringify({ ticket: 't'.repeat(43) }) }
  const upgrades = new WebSocketServer(sockets)
  const server = createServer((request, response) => {
    // Notes the authorization header of each plain request, undefined if there was none. Upgrades
    // don't pass through here.
    tickets.push(request.headers.authorization)
    response.writeHead(answer.status).end(answer.body)
  })
  server.on('upgrade', (request, stream, head) =>
    upgrades.handleUpgrade(request, stream, head, socket => {
      const line: (typeof lines)[number] = { socket, said: [] }
      lines.push(line)
      socket.on('message', data => line.said.push(JSON.parse(String(data))))
      socket.on('close', code => {
        line.closed = code
      })
    }),
  )
  // Port 0 lets the system choose a free one, so test files can run side by side.
  await once(server.listen(0, '127.0.0.1'), 'listening')

  // The newest connection. After a reconnect, `say` and `answered` work with the new line, and the
  // frames of the old one remain in `lines`.
  const line = () => {
    const last = lines.at(-1)
    if (!last) throw new Error('No line')
    return last
  }
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    answer,
    tickets,
    lines,
    line,
    say(...frames: unknown[]) {
      // A string goes out as it is, so a test can also send something that isn't valid JSON.
      for (const frame of frames) line().socket.send(typeof frame === 'string' ? frame : JSON.stringify(frame))
    },
    /** Waits for a frame with this id and one of the types `endings`, and returns all frames with this id. */
    answered: (id: string, ...endings: string[]) =>
      until(() => {
        const said = line().said.filter(frame => frame.id === id)
        // Gives false until one of the endings has arrived, which keeps `until` polling.
        return said.some(({ type }) => endings.includes(type)) && said
      }),
    close() {
      // Upgraded sockets are no longer the HTTP server's to close, so they are ended one by one.
      for (const { socket } of lines) socket.terminate()
      server.closeAllConnections()
      server.close()
    },
  }
}

export type RelayCloud = Awaited<ReturnType<typeof startRelayCloud>>

/** The agent host's end of a channel. */
export async function startMux(talk: (socket: WebSocket) => void) {
  // `noServer` has to be unset, since the WebSocket server accepts just one of its modes and
  // listens on its own port here.
  const server = new WebSocketServer({ ...sockets, noServer: undefined, host: '127.0.0.1', port: 0 })
  server.on('connection', talk)
  await once(server, 'listening')
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return {
    origin,
    open: (events: Pick<Parameters<typeof createHarnessRemoteSocket>[0], 'onOpen' | 'onMessage' | 'onClose'>) =>
      createHarnessRemoteSocket({ ...events, origin, cookie: 'seat=1', current: () => true }),
    async close() {
      // Closing the server doesn't disconnect its clients, and the callback below would wait for
      // them.
      for (const socket of server.clients) socket.terminate()
      await new Promise(resolve => server.close(resolve))
    },
  }
}

/** A relay client for this fake cloud. The test can change its account. */
export function relayTo(cloud: RelayCloud, harness: Partial<Relay['harness']> = {}) {
  // `signIn` replaces this object, and the functions given to the relay read it at each call, so
  // they see the new account at once.
  let now: AccountSnapshot = { generation: 1, user: { id: 'ann', phone_masked: '138****0000' }, reason: 'login' }
  const states: string[] = []
  // Rejects, so that a test which reaches a part it didn't supply gets an error, not a made-up
  // answer.
  const unused = async (): Promise<never> => {
    throw new Error('Not part of this test')
  }
  const sessions = { checked: 0 }
  const relay = createDesktopRelay({
    origin: cloud.origin,
    auth: {
      snapshot: () => now,
      credentials: async () => ({ token: `token-of-${now.user?.id}`, generation: now.generation }),
      async session() {
        sessions.checked++
        return now.user
      },
    },
    harness: { remoteRequest: unused, openRemoteSocket: unused, mobileLaunch: unused, ...harness },
    portrait: { current: unused, preview: unused, prepare: unused, cancel: unused },
    name: '店里的电脑',
    onChange: ({ state }) => states.push(state),
  })
  return {
    relay,
    states,
    sessions,
    signIn(id: string | null) {
      const user = id === null ? null : { id, phone_masked: '138****0000' }
      // The generation rises at every call, even for the same id: signing 'ann' in again turns 1
      // into 2, a new session.
      now = { generation: now.generation + 1, user, reason: user ? 'login' : 'logout' }
      relay.sync()
    },
    /** Connects, and has the cloud accept the connection. */
    async online() {
      // Counted before `sync`, so that the wait below is for a new connection and not satisfied by
      // an earlier one.
      const before = cloud.lines.length
      relay.sync()
      // The relay must have spoken first on the new line before the cloud says 'ready'.
      await until(() => cloud.lines.length > before && cloud.line().said.length)
      cloud.say({ type: 'ready' })
      await until(() => relay.snapshot().state === 'online')
    },
  }
}
