import type { SessionScope } from '#common/account.ts'
import type { CompanionState } from '#common/companion/state.ts'
import { cleanBridgeError, codeOf, GIVEN_UP } from '#common/failure.ts'
import { type ReadSession, signedIn } from '#ui/creation/cloud/account.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { createStore } from '#ui/kit/store.ts'
import type { CompanionOperation } from '../calendar-request.ts'
import { type CompanionPageState, firstState } from './state.ts'

export type CoreNeeds = {
  /** The account for which the page was opened; null when signed out. */
  scope: SessionScope | null
  session: ReadSession
  operation: CompanionOperation
}

export type CompanionCore = ReturnType<typeof createCore>

/** The basis of the page's controllers: state, requests to the calendar's store, busy flags and errors. */
export function createCore({ scope, session, operation }: CoreNeeds) {
  const store = createStore<CompanionPageState>(firstState())
  let shown = false

  const set = store.set
  /**
   * Adopts the store's answer if its revision is newer. An older one, overtaken on its way, would undo changes; an
   * equal one would only trigger a render of thousands of topics.
   */
  function take(companion: CompanionState): CompanionState {
    if (companion.revision > store.read().companion.revision) set({ companion })
    return companion
  }

  const account = () => signedIn(session, { expected: scope ?? undefined })

  /**
   * Shows an error on the page, or as a toast after the page was left, unless another account has signed in. `title`
   * names the failed work if it wasn't a direct action of the user. What the user has given up himself isn't mentioned.
   */
  function fail(error: unknown, title?: string): void {
    if (codeOf(error) === GIVEN_UP) return
    const cause = cleanBridgeError(error, '操作未完成')
    if (shown) set(title === undefined ? { error: cause } : { trouble: { title, cause, code: codeOf(error) } })
    else
      account().then(
        () => toast.error(cause),
        () => {},
      )
  }

  /** Calls the calendar's store; rejects if the signed-in account has changed. */
  const operate: CompanionOperation = async (action, ...input) => {
    const own = (await account()).bind({ operation })
    return take(await own.operation(action, ...input))
  }

  return {
    store,
    set,
    ownerId: scope?.ownerId ?? '',
    /** Scopes a request's id to the account and its sign-in. */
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
     * Runs a task unless one of the same kind is running; resolves to whether it has succeeded. The mentor's "thinking"
     * and the opening of works are kinds of their own, as they may take minutes and must not block the calendar.
     */
    async work(task: () => Promise<unknown>, kind: 'busy' | 'opening' | 'thinking' = 'busy'): Promise<boolean> {
      if (store.read()[kind]) return false
      set({ [kind]: true, ...(kind === 'thinking' ? { trouble: null } : { error: '' }) })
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
