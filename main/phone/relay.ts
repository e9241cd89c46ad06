import { accountScope } from '#common/account.ts'
import type { RelayState } from '#common/bridge/index.ts'
import { isRecord, matches } from '#common/checks.ts'
import type { TokenPath } from '#common/cloud/unlisted.ts'
import { Failure } from '#common/failure.ts'
import { REPLACED } from '#common/phone/frames.ts'
import type { AccountSession } from '../account/session.ts'
import { createRemoteCalls, type PortraitCalls } from './calls.ts'
import type { HostAccess } from './contract.ts'
import { createPeer, type RelayPeer } from './line.ts'

const TICKET: TokenPath = '/v1/desktop-relay/connect-ticket'
const SOCKET: TokenPath = '/v1/desktop-relay/connect'
const TICKET_MS = 15_000
const AFTER_FAILURE_MS = 10_000
const AFTER_ABSENCE_MS = 60_000
const AFTER_CLOSE_MS = 3000
/** Random jitter: without it, all computers would reconnect to a restarted cloud at once. */
const SPREAD_MS = 4000

const isTicket = matches(/^[A-Za-z0-9_-]{43}$/)

export const relayOffline: RelayState = { state: 'offline', transport: 'cloud-relay' }

export type DesktopRelay = ReturnType<typeof createDesktopRelay>

/** Keeps a connection to the cloud's relay while a user is signed in, so that their phone can reach this computer. */
export function createDesktopRelay({
  origin,
  auth,
  harness,
  portrait,
  name = '我的电脑',
  fetcher = fetch,
  onChange,
}: {
  origin: string
  auth: Pick<AccountSession, 'snapshot' | 'credentials' | 'session'>
  harness: HostAccess
  portrait: PortraitCalls
  /** The name of this computer on the phone. */
  name?: string
  fetcher?: typeof fetch
  onChange(state: RelayState): void
}) {
  const calls = createRemoteCalls({ harness, portrait, generation: () => auth.snapshot().generation })
  let state = relayOffline.state
  let stopped = false
  let generation = -1
  let userId: string | undefined
  let active: RelayPeer | null = null
  let attempt: AbortController | null = null
  let retry: ReturnType<typeof setTimeout> | undefined

  const snapshot = (): RelayState => ({ ...relayOffline, state })
  function announce(next: RelayState['state']) {
    state = next
    onChange(snapshot())
  }

  /** Ends the connection and any attempt to open one. With `forget`, also the records of the phone's calls. */
  function stop({ forget }: { forget: boolean }) {
    clearTimeout(retry)
    attempt?.abort()
    attempt = null
    const peer = active
    active = null
    peer?.stop()
    if (forget) calls.forget()
    announce('offline')
  }

  function again(ms: number) {
    clearTimeout(retry)
    retry = setTimeout(connect, ms)
  }

  /** Fetches a ticket for one connection; null from a cloud without a relay. */
  async function fetchTicket(expected: number, signal: AbortSignal): Promise<string | null> {
    const { token } = await auth.credentials(false, expected)
    signal.throwIfAborted()
    if (!token) throw new Failure('请先登录')
    // In a variable of its own: Node 20 drops a time limit that only `any` refers to.
    const limit = AbortSignal.timeout(TICKET_MS)
    const answer = await fetcher(origin + TICKET, {
      method: 'POST',
      headers: { Authorization: `Bearer ${token}` },
      redirect: 'error',
      signal: AbortSignal.any([signal, limit]),
    })
    if (answer.ok) {
      const body: unknown = await answer.json()
      if (isRecord(body) && isTicket(body.ticket)) return body.ticket
      throw new Failure('连接凭据无效')
    }
    answer.body?.cancel().catch(() => {})
    signal.throwIfAborted()
    if (answer.status === 404) return null
    // The session may have been ended elsewhere: checking it signs this program out, too.
    if (answer.status === 401) await auth.session()
    throw new Failure('暂时无法连接', { status: answer.status })
  }

  async function connect(): Promise<void> {
    const begun = auth.snapshot()
    if (stopped || !begun.user || active || attempt) return
    clearTimeout(retry)
    const own = new AbortController()
    attempt = own
    const scope = accountScope(auth.snapshot, '登录或连接已变化')
    const current = () => attempt === own && scope.holds()
    announce('connecting')
    try {
      const ticket = await fetchTicket(begun.generation, own.signal)
      if (!current()) return
      if (ticket) open(ticket, scope)
      else {
        announce('unavailable')
        again(AFTER_ABSENCE_MS)
      }
    } catch {
      if (!current()) return
      announce('offline')
      again(AFTER_FAILURE_MS)
    } finally {
      if (attempt === own) attempt = null
    }
  }

  function open(ticket: string, scope: ReturnType<typeof accountScope>) {
    const address = new URL(SOCKET, origin)
    address.protocol = address.protocol === 'https:' ? 'wss:' : 'ws:'
    const peer = createPeer({
      address,
      ticket,
      name,
      generation: scope.generation,
      current: () => active === peer && scope.holds(),
      harness,
      calls,
      onReady: () => announce('online'),
      onClosed(code) {
        if (active !== peer) return
        stop({ forget: false })
        // Another computer of the account has taken over: reconnecting would take the phone away from it.
        if (code === REPLACED) auth.session().catch(() => {})
        else if (!stopped && auth.snapshot().user) again(AFTER_CLOSE_MS + Math.random() * SPREAD_MS)
      },
    })
    active = peer
  }

  return {
    snapshot,
    /** Follows the account session. Call it at every change. */
    sync() {
      const now = auth.snapshot()
      const changed = now.generation !== generation || now.user?.id !== userId
      generation = now.generation
      userId = now.user?.id
      if (changed || !now.user) stop({ forget: true })
      if (now.user) void connect()
    },
    close() {
      stopped = true
      stop({ forget: true })
    },
  }
}
