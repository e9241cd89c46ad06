import { accountScope, type SnapshotSource } from './account.ts'
import { isRecord } from './checks.ts'
import { type CloudError, isCloudError } from './cloud/exchange.ts'
import { codeOf, messageOf, withoutTransportPrefix } from './failure.ts'
import { serialQueue, singleFlight } from './queues.ts'

/** A request whose outcome isn't certain yet: its idempotency key and the exact body that was sent. */
export type PendingRequest = { key: string; body: string; at: number }

/** Stores pending requests. `write` resolves only once the entry would survive a crash of the program. */
export type PendingStore = {
  read(slot: string): Promise<PendingRequest | null>
  write(slot: string, entry: PendingRequest): Promise<void>
  remove(slot: string): Promise<void>
}

/**
 * Which HTTP statuses settle a request: exact ones first, then "4xx" and "5xx". Anything else leaves the outcome
 * unclear.
 */
export type SettleTable = Readonly<Record<string, 'refused' | 'unclear'>>

/** The default: a client error means that the request was refused, anything else leaves its outcome unclear. */
export const usualSettling: SettleTable = { '408': 'unclear', '4xx': 'refused', '5xx': 'unclear' }

/** Looks the failure up in the table. Authentication errors never settle a request, whatever their status. */
export function settlementBy(table: SettleTable, error: unknown): 'refused' | 'unclear' {
  const status = isRecord(error) ? Number(error.status) : 0
  if (status === 401 || codeOf(error)?.startsWith('AUTH_')) return 'unclear'
  return table[status] ?? table[`${Math.floor(status / 100)}xx`] ?? 'unclear'
}

export type Found<Answer> =
  | { state: 'found'; value: Answer }
  /** `error` replaces the error that led to the look-up. */
  | { state: 'none'; error?: CloudError }
  | { state: 'unclear'; error?: CloudError }

export type SendOutcome<Answer> =
  /** `earlier`: this is the answer to a previous request with another body, which was still open in this slot. */
  | { state: 'done'; value: Answer; earlier: boolean }
  | { state: 'refused'; error: CloudError }
  /** The cloud may or may not have carried it out. The key stays stored, and `send` and `resume` look it up first. */
  | { state: 'unclear'; key: string; error: CloudError }
  /** The account changed meanwhile. The pending request stays stored for its own account. */
  | { state: 'changed' }

export type SendOnceOptions<Answer> = {
  store: PendingStore
  snapshot: SnapshotSource
  /** Sends the stored body under its idempotency key. Resolves to the answer or an error envelope. */
  send(body: unknown, key: string): Promise<Answer | { cloudError: CloudError }>
  /** Looks up the outcome by idempotency key. Without it, the same body is sent again under the same key. */
  find?(key: string): Promise<Found<Answer>>
  /** Stores the answer, for example a job's id. Runs before the key is deleted. */
  keep?(value: Answer): Promise<void> | void
  settling?: SettleTable
  /** Replaces the table where the status alone isn't enough. `resent`: the request was stored before this call. */
  settles?(error: CloudError, resent: boolean, cause: unknown): 'refused' | 'unclear'
  /**
   * When the outcome of an unclear request is looked up: by `send` itself, or only by `resume`. With the latter,
   * another body has to wait until the open request is settled, and without `find` the same request is sent again under
   * its key.
   */
  asks?: 'itself' | 'when resumed'
  /** Sends a request again within the same call if the look-up shows that it never arrived. */
  resendLost?: boolean
  newKey?(slot: string): string
  clock?(): number
}

/**
 * Sends paid or remote-creating requests at most once: the idempotency key and the body are stored before sending, and
 * after an unclear answer the outcome is looked up by the key. `slot` names what is ordered, such as "cover of project
 * …"; each account has at most one open request per slot.
 */
export function createSendOnce<Answer>(options: SendOnceOptions<Answer>) {
  const { store, snapshot, send, find, keep, settling = usualSettling } = options
  const newKey = options.newKey ?? (() => crypto.randomUUID())
  const clock = options.clock ?? Date.now
  const joined = singleFlight()
  const inOrder = serialQueue()
  const asksItself = options.asks !== 'when resumed'
  type Outcome = SendOutcome<Answer>

  const readFailure = (error: unknown): CloudError => {
    const { status, details } = error as Partial<CloudError>
    return { status: status ?? 0, message: withoutTransportPrefix(messageOf(error)), code: codeOf(error), details }
  }

  const settles = options.settles ?? (error => settlementBy(settling, error))

  /** Runs `work` for the signed-in account and stops it if the account changes. */
  async function forAccount(
    slot: string,
    work: (place: string, check: () => void) => Promise<Outcome | null>,
  ): Promise<Outcome | null> {
    try {
      const scope = accountScope(snapshot, 'changed')
      return await work(`${scope.ownerId}:${slot}`, scope.check)
    } catch (error) {
      if (codeOf(error) === 'AUTH_SESSION_CHANGED') return { state: 'changed' }
      throw error
    }
  }

  async function finish(place: string, value: Answer, earlier: boolean): Promise<Outcome> {
    await keep?.(value)
    await store.remove(place)
    return { state: 'done', value, earlier }
  }

  async function lookUp(key: string): Promise<Found<Answer>> {
    if (!find) return { state: 'unclear' }
    try {
      return await find(key)
    } catch {
      return { state: 'unclear' }
    }
  }

  async function sendStored(
    place: string,
    entry: PendingRequest,
    check: () => void,
    resent: boolean,
  ): Promise<Outcome> {
    let cause: unknown
    const answer = await send(JSON.parse(entry.body), entry.key).catch(error => {
      cause = error
      return { cloudError: readFailure(error) }
    })
    check()
    if (!isCloudError(answer)) return finish(place, answer as Answer, false)
    const error = answer.cloudError
    if (error.code === 'AUTH_SESSION_CHANGED') return { state: 'changed' }
    if (settles(error, resent, cause) === 'refused') {
      await store.remove(place)
      return { state: 'refused', error }
    }
    if (!asksItself) return { state: 'unclear', key: entry.key, error }
    const found = await lookUp(entry.key)
    check()
    if (found.state === 'found') return finish(place, found.value, false)
    if (found.state === 'none' && options.resendLost && !resent) return sendStored(place, entry, check, true)
    return { state: 'unclear', key: entry.key, error: found.error ?? error }
  }

  const stillOpen = (entry: PendingRequest, error?: CloudError): Outcome => ({
    state: 'unclear',
    key: entry.key,
    error: error ?? { status: 0, message: '原请求结果尚未确认，请稍后查询' },
  })

  return {
    /** Sends `body`, or settles the request that is still open in this slot. Equal concurrent calls are joined. */
    send(slot: string, body: unknown): Promise<Outcome> {
      const text = JSON.stringify(body ?? null)
      const order = () =>
        forAccount(slot, async (place, check) => {
          let entry = await store.read(place)
          check()
          if (entry && !asksItself && entry.body !== text) return stillOpen(entry)
          if (entry && asksItself && (find || entry.body !== text)) {
            const found = await lookUp(entry.key)
            check()
            if (found.state === 'found') return finish(place, found.value, entry.body !== text)
            if (found.state === 'unclear') return stillOpen(entry, found.error)
            if (entry.body !== text) entry = null
          }
          const resent = entry !== null
          if (!entry) {
            entry = { key: newKey(slot), body: text, at: clock() }
            await store.write(place, entry)
            check()
          }
          return sendStored(place, entry, check, resent)
        })
      const account = `${snapshot()?.user?.id}:${snapshot()?.generation}`
      return joined(`${account}:${slot}\n${text}`, () => inOrder(order)) as Promise<Outcome>
    },

    /** Looks up the request that is open in this slot; null if there is none. */
    resume(slot: string): Promise<Outcome | null> {
      return inOrder(() =>
        forAccount(slot, async (place, check) => {
          const entry = await store.read(place)
          check()
          if (!entry) return null
          if (!asksItself && !find) return sendStored(place, entry, check, true)
          const found = await lookUp(entry.key)
          check()
          if (found.state === 'found') return finish(place, found.value, false)
          if (found.state === 'unclear') return stillOpen(entry, found.error)
          await store.remove(place)
          return null
        }),
      )
    },

    /** Drops the open request of this slot, so that the next `send` starts a new one. */
    forget: (slot: string) =>
      inOrder(() =>
        forAccount(slot, async place => {
          await store.remove(place)
          return null
        }),
      ),
  }
}

/** Keeps pending requests in memory only: for those that may be lost when the page or the process ends. */
export function memoryPendingStore(): PendingStore {
  const entries = new Map<string, PendingRequest>()
  return {
    read: async slot => entries.get(slot) ?? null,
    write: async (slot, entry) => void entries.set(slot, entry),
    remove: async slot => void entries.delete(slot),
  }
}
