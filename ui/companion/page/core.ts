import type { SessionScope } from '#common/account.ts'
import type { CompanionState } from '#common/companion/state.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { type ReadSession, signedIn } from '#ui/creation/cloud/account.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { createStore } from '#ui/kit/store.ts'
import type { CompanionOperation } from '../store.ts'
import { type CompanionPageState, firstState } from './state.ts'

export type CoreNeeds = {
  /** Whom the page was opened for; null when nobody is signed in. */
  scope: SessionScope | null
  session: ReadSession
  operation: CompanionOperation
}

export type CompanionCore = ReturnType<typeof createCore>

/** What every part of the page stands on: its state, the calendar's store, and one piece of work at a time. */
export function createCore({ scope, session, operation }: CoreNeeds) {
  const store = createStore<CompanionPageState>(firstState())
  let shown = false

  const set = store.set
  /** An answer that was overtaken by a newer one would bring back what has been changed since. */
  function take(companion: CompanionState): CompanionState {
    if (companion.revision >= store.read().companion.revision) set({ companion })
    return companion
  }

  /** Whoever has left the page is told, too. */
  function fail(error: unknown): void {
    const sentence = cleanBridgeError(error, '操作未完成')
    if (shown) set({ error: sentence })
    else toast.error(sentence)
  }

  const account = () => signedIn(session, scope ?? undefined)

  /** The store's operation for the account that the page belongs to, and for no other. */
  const operate: CompanionOperation = async (action, ...input) => {
    const current = await account()
    const companion = await operation(action, ...input)
    await current.check()
    return take(companion)
  }

  return {
    store,
    set,
    take,
    fail,
    account,
    operate,
    isShown: () => shown,
    show() {
      shown = true
      return () => {
        shown = false
      }
    },
    /** Work that is asked for while other work runs isn't begun. Tells whether it has succeeded. */
    async work(task: () => Promise<unknown>): Promise<boolean> {
      if (store.read().busy) return false
      set({ busy: true, error: '' })
      try {
        await task()
        return true
      } catch (error) {
        fail(error)
        return false
      } finally {
        set({ busy: false })
      }
    },
  }
}
