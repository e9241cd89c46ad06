import type { SessionScope } from '#common/account.ts'
import type { CompanionState } from '#common/companion/state.ts'
import { cleanBridgeError, codeOf } from '#common/failure.ts'
import { type ReadSession, signedIn } from '#ui/creation/cloud/account.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { createStore } from '#ui/kit/store.ts'
import type { CompanionOperation } from '../calendar-request.ts'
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
  /**
   * An answer that was overtaken by a newer one would bring back what has been changed since; the same revision again
   * would only have thousands of topics drawn anew.
   */
  function take(companion: CompanionState): CompanionState {
    if (companion.revision > store.read().companion.revision) set({ companion })
    return companion
  }

  const account = () => signedIn(session, { expected: scope ?? undefined })

  /**
   * Whoever has left the page is told, too, but nobody else who signs in meanwhile. `title` says what has failed where
   * the user didn't just press it.
   */
  function fail(error: unknown, title?: string): void {
    const cause = cleanBridgeError(error, '操作未完成')
    if (shown) set(title === undefined ? { error: cause } : { trouble: { title, cause, code: codeOf(error) } })
    else
      account().then(
        () => toast.error(cause),
        () => {},
      )
  }

  /** The store's operation for the account that the page belongs to, and for no other. */
  const operate: CompanionOperation = async (action, ...input) => {
    const own = (await account()).bind({ operation })
    return take(await own.operation(action, ...input))
  }

  return {
    store,
    set,
    ownerId: scope?.ownerId ?? '',
    /** An answer belongs to one stay of one account, as the questions do. */
    keyOf: (id: string) => `${scope?.ownerId}:${scope?.generation}:${id}`,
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
    /**
     * Work that is asked for while other work of its kind runs isn't begun. Tells whether it has succeeded.
     * The mentor thinks for minutes, which must not keep anybody from writing down a topic.
     */
    async work(task: () => Promise<unknown>, kind: 'busy' | 'thinking' = 'busy'): Promise<boolean> {
      if (store.read()[kind]) return false
      set(kind === 'busy' ? { busy: true, error: '' } : { thinking: true, trouble: null })
      try {
        await task()
        return true
      } catch (error) {
        fail(error, kind === 'thinking' ? '这次选题没有完成' : undefined)
        return false
      } finally {
        set({ [kind]: false })
      }
    },
  }
}
