import { cleanBridgeError, codeOf, Failure, statusOf } from '#common/failure.ts'
import { createSendOnce } from '#common/send-once.ts'
import { settling } from '#ui/creation/model/requests/settling.ts'
import { isUsable, type SocialPublishingClient } from '../social-client.ts'
import {
  firstSnapshot,
  type ListsError,
  listsErrorOf,
  type Outstanding,
  outstandingOf,
  type PublishRegistry,
  type PublishSnapshot,
} from './state.ts'

/**
 * Whether a request was definitely refused. Unlike for orders, a 401 counts as refused here; but a session that has
 * ended says nothing about what was sent before.
 */
export const definiteSocialFailure = (error: unknown) =>
  settling.social[statusOf(error)] === 'refused' && codeOf(error) !== 'AUTH_SESSION_EXPIRED'

/**
 * The same for the repetition of a request whose outcome is unknown. 401, 402 and 429 are answered before the idempotency
 * key is looked up, so they say nothing about the first attempt.
 */
export const definiteRepeatFailure = (error: unknown) =>
  definiteSocialFailure(error) && ![401, 402, 429].includes(statusOf(error))

export const authorizationGone = (error: unknown) => [401, 403, 404, 410].includes(statusOf(error))

export type Timer = { set(callback: () => void, ms: number): unknown; clear(handle: unknown): void }

/** Before the cloud is asked again for a QR code's state or for the lists. */
export const PAUSE_AFTER_FAILURE_MS = 3000

/** Whether an operation that has waited may still change the state. */
export type IsCurrent = () => boolean
type Keyed = 'pending' | 'adding' | 'refreshing'

export type Core = ReturnType<typeof createCore>

/**
 * What the controller's parts share: the snapshot, the lock for one operation at a time, and the reload of the lists.
 */
export function createCore(
  client: SocialPublishingClient,
  newKey: () => string,
  timer: Timer,
  registry: PublishRegistry,
) {
  const listeners = new Set<() => void>()
  let state = firstSnapshot(registry)
  let { scope } = registry
  let live = true
  let operations = 0
  let reloads = 0
  let isReloadDeferred = false

  const isLive = () => live && registry.scope === scope
  function begin(): IsCurrent {
    const begun = operations
    return () => isLive() && operations === begun
  }

  function set(patch: Partial<PublishSnapshot>): void {
    if (!isLive()) return
    state = { ...state, ...('error' in patch && { errorAbout: undefined }), ...patch }
    const { platform, label } = state
    Object.assign(registry, outstandingOf(state), { platform, label })
    for (const listener of listeners) listener()
  }

  /** Runs one operation at a time; further ones are ignored meanwhile. */
  async function exclusive(work: (isCurrent: IsCurrent) => Promise<unknown>): Promise<void> {
    if (!isLive() || state.busy) return
    const isCurrent = begin()
    set({ busy: true, error: '' })
    try {
      await work(isCurrent)
    } catch (error) {
      if (isCurrent()) set({ error: cleanBridgeError(error, '操作失败') })
    }
    if (!isCurrent()) return
    set({ busy: false })
    if (isReloadDeferred && state.open) void exclusive(reload)
  }

  /** Reads the lists. A failure is reported, and they are read again until that has succeeded. */
  async function reload(isCurrent: IsCurrent, about: ListsError = 'lists'): Promise<void> {
    if (!isCurrent() || !state.open) return
    isReloadDeferred = false
    const begun = ++reloads
    const isWanted = () => isCurrent() && state.open && reloads === begun
    try {
      const [{ items: accounts }, { items: jobs }] = await Promise.all([client.accounts(), client.jobs()])
      if (!isWanted()) return
      const usable = accounts.filter(isUsable).map(({ account_ref }) => account_ref)
      const selected = state.selected.filter(ref => state.pending || usable.includes(ref))
      set({ accounts, jobs, listed: true, selected, ...(listsErrorOf(state) && { error: '' }) })
    } catch (error) {
      if (!isWanted()) return
      set({ listed: false })
      // Another error may have come meanwhile: it stays.
      if (!state.error || listsErrorOf(state)) set({ error: cleanBridgeError(error, '操作失败'), errorAbout: about })
      timer.set(() => isWanted() && void reload(isCurrent, about), PAUSE_AFTER_FAILURE_MS)
    }
  }

  /**
   * Sends the request that the snapshot records under `name`, or a new one with these fields. The record, with its
   * idempotency key, stays until the answer is definite. Returns undefined when the operation was overtaken.
   */
  async function sendOnce<Name extends Keyed, Answer>(
    name: Name,
    fields: Omit<NonNullable<Outstanding[Name]>, 'key'>,
    send: (key: string) => Promise<Answer>,
    isDefinite = definiteSocialFailure,
  ): Promise<{ value: Answer } | undefined> {
    const isCurrent = begin()
    const outcome = await createSendOnce<Answer>({
      // The registry belongs to one account, so an overtaken operation is reported as a change of account.
      snapshot: () => ({ generation: operations, user: isCurrent() ? { id: 'own' } : null }),
      store: {
        async read() {
          const record = state[name]
          return record && { key: record.key, body: JSON.stringify(fields), at: 0 }
        },
        write: async (_, { key }) => set({ [name]: { key, ...structuredClone(fields) } }),
        remove: async () => set({ [name]: null }),
      },
      newKey,
      send: (_, key) => send(key),
      settles: error => (isDefinite(error) ? 'refused' : 'unclear'),
    }).send(name, fields)
    if (outcome.state === 'changed' || !isCurrent()) return undefined
    if (outcome.state === 'done') return outcome
    throw new Failure(outcome.error.message, outcome.error)
  }

  return {
    client,
    newKey,
    timer,
    registry,
    read: () => state,
    set,
    isLive,
    begin,
    exclusive,
    reload,
    sendOnce,
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },

    /** Opening the dialog reloads the lists. */
    setOpen(open: boolean): void {
      reloads++
      isReloadDeferred = open && state.busy
      set(open ? { open } : { open, confirmation: null })
      if (open) void exclusive(reload)
    },
    reset(): void {
      operations++
      isReloadDeferred = false
      scope = registry.scope
      set(firstSnapshot(registry))
    },
    activate(): void {
      live = true
      set({ busy: false })
    },
    dispose(): void {
      live = false
      operations++
      listeners.clear()
    },
  }
}
