import type { SnapshotSource } from '#common/account.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import { cleanBridgeError, Failure } from '#common/failure.ts'
import type { PendingStore } from '#common/send-once.ts'
import { createStore } from '#ui/kit/store.ts'
import { type CreationState, initialCreationState, isBusy, type VoiceOrder } from './state.ts'

export type Form = ReturnType<typeof createForm>

type Needs = {
  user: { id: string; phone_masked: string }
  generation: number
  /** Persists what a later opening needs of the form; resolves once it would survive a kill. */
  keep(state: CreationState): Promise<void>
  finish(asset: LibraryAsset): Promise<void>
}

/** The form that both ways to a new voice share. Operations exclude each other, and closing the form ends them. */
export function createForm({ user, generation, keep, finish }: Needs) {
  const store = createStore(initialCreationState)
  let opening = new AbortController()
  const snapshot: SnapshotSource = () => (opening.signal.aborted ? null : { user, generation, reason: 'login' })

  function set(change: Partial<CreationState>) {
    if (opening.signal.aborted) return
    store.set(change)
    // Best effort: a change that must be stored awaits `keep` itself.
    keep(store.read()).catch(() => {})
  }

  return {
    store,
    read: store.read,
    set,
    snapshot,
    finish,
    say: (message: string) => set({ message }),
    /** Changes the form; resolves once the change would survive a kill. */
    async keep(change: Partial<CreationState>) {
      set(change)
      await keep(store.read())
    },

    /** For reads of which only one may run: each call aborts the signal before, and so does closing the form. */
    turns() {
      let turn = new AbortController()
      return (): AbortSignal => {
        turn.abort()
        turn = new AbortController()
        return AbortSignal.any([turn.signal, opening.signal])
      }
    },

    /** Starts an opening; its signal aborts when the form is closed. */
    open(): AbortSignal {
      opening = new AbortController()
      return opening.signal
    },
    close: () => opening.abort(),

    /** Runs an operation unless another is running; a failure becomes the form's message. */
    async act(doing: NonNullable<CreationState['doing']>, work: () => Promise<void>, otherwise: string) {
      if (isBusy(store.read())) return
      set({ doing, message: '' })
      try {
        await work()
      } catch (error) {
        set({ message: cleanBridgeError(error, otherwise) })
      }
      set({ doing: null })
    },

    /** Stores a pending order in the form's state, and so on disk. The caller clears it once the outcome is known. */
    orderStore<Body>(needs: {
      read(state: CreationState): VoiceOrder<Body> | null
      put(order: VoiceOrder<Body> | null): Partial<CreationState>
    }): PendingStore {
      return {
        async read() {
          const order = needs.read(store.read())
          return order && { key: order.key, body: JSON.stringify(order.body), at: 0 }
        },
        async write(_, { key, body }) {
          store.set(needs.put({ key, body: JSON.parse(body) }))
          try {
            await keep(store.read())
          } catch (cause) {
            store.set(needs.put(null))
            throw new Failure('本次请求未能存入本机，尚未提交，请重试', { cause })
          }
        },
        async remove() {},
      }
    },
  }
}
