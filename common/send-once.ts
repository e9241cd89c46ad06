import { accountScope, type SnapshotSource } from './account.ts'
import { isRecord } from './checks.ts'
import { type CloudError, isCloudError } from './cloud/exchange.ts'
import { codeOf, messageOf } from './failure.ts'
import { serialQueue, singleFlight } from './queues.ts'

/** A request whose outcome isn't known for certain yet: its key and the exact text that went out under it. */
export type PendingRequest = { key: string; body: string; at: number }

/** Where pending requests wait. A `write` resolves only once the entry would survive a kill of the program. */
export type PendingStore = {
  read(slot: string): Promise<PendingRequest | null>
  write(slot: string, entry: PendingRequest): Promise<void>
  remove(slot: string): Promise<void>
}

/** What a failure says about its request: exact statuses first, then "4xx" and "5xx"; anything else is unclear. */
export type SettleTable = Readonly<Record<string, 'refused' | 'unclear'>>

/** The usual table: a definite refusal ends the request, everything else leaves it open. */
export const usualSettling: SettleTable = { '408': 'unclear', '4xx': 'refused', '5xx': 'unclear' }

/** Reads a failure by a table. Trouble with the sign-in says nothing about the request, whatever status it has. */
export function settlementBy(table: SettleTable, error: unknown): 'refused' | 'unclear' {
  const status = isRecord(error) ? Number(error.status) : 0
  if (status === 401 || codeOf(error)?.startsWith('AUTH_')) return 'unclear'
  return table[status] ?? table[`${Math.floor(status / 100)}xx`] ?? 'unclear'
}

export type Found<Answer> =
  | { state: 'found'; value: Answer }
  /** `error` is told in place of the failure that led to the question. */
  | { state: 'none'; error?: CloudError }
  | { state: 'unclear'; error?: CloudError }

export type SendOutcome<Answer> =
  /** `earlier` marks the answer of a request with another body that was still open. */
  | { state: 'done'; value: Answer; earlier: boolean }
  | { state: 'refused'; error: CloudError }
  /** Nobody knows whether it was done. The key stays stored: `send` or `resume` look it up before anything else. */
  | { state: 'unclear'; key: string; error: CloudError }
  /** Somebody else is signed in. What was sent stays stored for its own account. */
  | { state: 'changed' }

export type SendOnceOptions<Answer> = {
  store: PendingStore
  snapshot: SnapshotSource
  /** Sends the frozen body under its key; answers with the value or an error envelope. */
  send(body: unknown, key: string): Promise<Answer | { cloudError: CloudError }>
  /** Asks what became of a key. Without it, the same body is sent again under the same key. */
  find?(key: string): Promise<Found<Answer>>
  /** Runs with a definite answer before its key is forgotten: the place to store a job's id. */
  keep?(value: Answer): Promise<void> | void
  settling?: SettleTable
  /** In place of the table, where a status alone doesn't tell. `resent`: the request was stored before this call. */
  settles?(error: CloudError, resent: boolean, cause: unknown): 'refused' | 'unclear'
  /**
   * Who asks what became of an unclear request: `send` itself, or only a call of `resume`. Then another body waits until
   * the open request is settled, and without `find` the same request goes out again under its key.
   */
  asks?: 'itself' | 'when resumed'
  /** Refuses another body with this sentence while a request is open, without asking what became of that one. */
  refuseOthers?: string
  /** A request that turns out never to have arrived goes out once more within the same call. */
  resendLost?: boolean
  newKey?(slot: string): string
  clock?(): number
}

/**
 * Sends what creates something remote or costs money so that it happens at most once:
 * the key and the frozen body are stored first, and an unclear answer is looked up by its key.
 * `slot` names what is being ordered ("cover of project …"); an account has at most one open request a slot.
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
    return { status: status ?? 0, message: messageOf(error), code: codeOf(error), details }
  }

  const settles = options.settles ?? (error => settlementBy(settling, error))

  /** Runs `work` for the account that is signed in now; a change at any wait ends it. */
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
    /** Sends `body` for this slot, or finishes what is still open there. Two equal calls at once are one. */
    send(slot: string, body: unknown): Promise<Outcome> {
      const text = JSON.stringify(body ?? null)
      const order = () =>
        forAccount(slot, async (place, check) => {
          let entry = await store.read(place)
          check()
          if (entry && entry.body !== text && options.refuseOthers)
            return stillOpen(entry, { status: 0, message: options.refuseOthers })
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

    /** Asks what became of the request that is open in this slot; null when there is none. */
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

    /** Gives up what is open in this slot: the next request is a new one. */
    forget: (slot: string) =>
      inOrder(() =>
        forAccount(slot, async place => {
          await store.remove(place)
          return null
        }),
      ),
  }
}

/** For requests that may be forgotten when their page or process ends. */
export function memoryPendingStore(): PendingStore {
  const entries = new Map<string, PendingRequest>()
  return {
    read: async slot => entries.get(slot) ?? null,
    write: async (slot, entry) => void entries.set(slot, entry),
    remove: async slot => void entries.delete(slot),
  }
}
