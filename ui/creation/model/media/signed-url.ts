import { isRecord } from '#common/checks.ts'
import { cloudNow } from '#common/cloud/time.ts'
import { hasExpired } from '#common/creation/media.ts'

/** The current link of an asset; all times in Unix seconds. */
export type SignedLink = {
  url: string
  /** When this URL expires; in five minutes if absent. */
  ticket_expires_at?: number
  /** When the asset itself expires. */
  expires_at?: number | null
}

type RefresherOptions = {
  read(): Promise<SignedLink>
  /** Called with every new URL, and with undefined once the asset is deleted. */
  publish(url: string | undefined, revision: number): void
  visible?(): boolean
  initial?: string
  expiresAt?: number
  now?(): number
  schedule?(work: () => void, ms: number): unknown
  cancel?(timer: unknown): void
}

const SECOND = 1000
const MINUTE = 60 * SECOND
const RETRY = 30 * SECOND
/** Statuses that end the refresh: the asset is deleted or inaccessible. */
const definite = [401, 403, 404, 410]

/**
 * Prefetches fresh signed links for a playing medium. The URL in use is replaced only when the player calls
 * `recover`, so that a refresh never interrupts playback.
 */
export function createSignedUrlRefresher(options: RefresherOptions) {
  const { read, publish, visible = () => true, now = cloudNow } = options
  const schedule = options.schedule ?? ((work: () => void, ms: number) => setTimeout(work, ms))
  const cancel = options.cancel ?? (timer => clearTimeout(timer as ReturnType<typeof setTimeout>))
  let ended = false
  let url = options.initial
  let revision = 0
  let expiresAt: number | null | undefined = options.expiresAt
  let last: { url: string; ticketEnds: number } | undefined
  let dueAt = 0
  let timer: unknown
  let reading: Promise<boolean> | undefined
  let recovering: Promise<boolean> | undefined
  /** `recover` has failed to get a link: the next one is published at once. */
  let wanted = false
  let recoveries: number[] = []

  const stop = () => {
    ended = true
    cancel(timer)
  }
  function show(next: string | undefined) {
    url = next
    publish(url, ++revision)
  }
  /** Whether the asset has expired; then its URL is withdrawn. */
  function hasEnded(): boolean {
    if (!ended && hasExpired(expiresAt, now())) {
      stop()
      show(undefined)
    }
    return ended
  }
  function arm(ms: number) {
    cancel(timer)
    const left = expiresAt ? expiresAt * SECOND - now() : Number.POSITIVE_INFINITY
    timer = schedule(tick, Math.max(SECOND, Math.min(ms, left)))
  }
  function tick() {
    if (hasEnded()) return
    if (!visible()) arm(MINUTE)
    else if (now() >= dueAt) void refresh()
    else arm(dueAt - now())
  }

  async function load(): Promise<boolean> {
    if (hasEnded()) return false
    try {
      const link = await read()
      if (ended) return false
      if ('expires_at' in link) expiresAt = link.expires_at
      if (hasEnded()) return false
      const ticketEnds = link.ticket_expires_at === undefined ? now() + 5 * MINUTE : link.ticket_expires_at * SECOND
      last = { url: link.url, ticketEnds }
      dueAt = ticketEnds - RETRY
      if (wanted) show(link.url)
      else if (url === undefined) {
        url = link.url
        publish(url, revision)
      }
      wanted = false
      arm(Math.max(RETRY, dueAt - now()))
      return true
    } catch (error) {
      if (ended) return false
      if (isRecord(error) && definite.includes(Number(error.status))) {
        expiresAt = 0
        hasEnded()
        return false
      }
      dueAt = now() + RETRY
      arm(RETRY)
      return false
    }
  }
  const refresh = () => {
    reading ??= load().finally(() => {
      reading = undefined
    })
    return reading
  }

  async function renew(): Promise<boolean> {
    if (hasEnded()) return false
    recoveries = recoveries.filter(start => now() - start <= MINUTE)
    if (recoveries.length >= 2) return false
    recoveries.push(now())
    const shown = revision
    const isStale = !last || last.url === url || last.ticketEnds - now() <= 5 * SECOND
    if (isStale && !(await refresh())) {
      wanted = !ended
      return false
    }
    if (ended || !last) return false
    if (revision === shown) show(last.url)
    return true
  }

  publish(url, revision)
  void refresh()
  return {
    /** Call it when the URL fails to load; returns whether there is a new one. */
    recover(): Promise<boolean> {
      recovering ??= renew().finally(() => {
        recovering = undefined
      })
      return recovering
    },
    /** Call it when the page becomes visible again. */
    wake: tick,
    stop,
  }
}
