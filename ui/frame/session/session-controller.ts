import type { AccountSnapshot, PublicUser } from '#common/account.ts'
import type { DovrelDesktop } from '#common/bridge/index.ts'
import { isRecord, isWhole } from '#common/checks.ts'
import { pause } from '#common/waiting.ts'
import { createStore } from '#ui/kit/store.ts'

export type SignInTab = 'wechat' | 'sms'

export type SessionState = {
  user: PublicUser | null
  generation: number
  /** The cloud has ended the last session: the user has signed in on another computer, or was away for too long. */
  expired: boolean
  /** The state of restoring the session of the last run. */
  restore: 'running' | 'failed' | 'done'
  /** The tab with which a newly mounted sign-in form starts. */
  firstTab: SignInTab
  /** This build lets testers sign in with their phone number alone. */
  testLogin: boolean
}

export type Session = ReturnType<typeof createSession>

/**
 * Returns the snapshot to keep after `incoming` has arrived, or null if it is invalid or outdated. Answers and events
 * may arrive out of order, but the main process's generation only grows.
 */
export function mergeSessionSnapshot(held: AccountSnapshot, incoming: unknown): AccountSnapshot | null {
  if (!isRecord(incoming) || !isWhole(incoming.generation, held.generation)) return null
  const { user } = incoming
  const named = isRecord(user) && typeof user.id === 'string' && user.id && typeof user.phone_masked === 'string'
  return user === null || named ? (incoming as AccountSnapshot) : null
}

/** The page's copy of the session. `clearCache` drops what was fetched for the previous account. */
export function createSession({
  bridge,
  clearCache,
}: {
  bridge(): Pick<DovrelDesktop, 'getSession' | 'onSessionChanged' | 'logout' | 'testLoginAvailable'>
  clearCache(): void
}) {
  let held: AccountSnapshot = { generation: 0, user: null, reason: 'initial' }
  /** Mount counter: work that was started under another count is dropped. */
  let mount = 0
  const store = createStore<SessionState>({
    user: null,
    generation: 0,
    expired: false,
    restore: 'running',
    firstTab: 'wechat',
    testLogin: false,
  })

  /** Call it when a request starts; the returned function adopts the request's snapshot. */
  function adoption() {
    const mounted = mount
    return (incoming: unknown) => {
      const next = mounted === mount ? mergeSessionSnapshot(held, incoming) : null
      if (!next) return
      const { user, generation, reason } = next
      const changed = generation !== held.generation || user?.id !== held.user?.id
      held = next
      if (changed) clearCache()
      store.set({
        ...(changed && { user, generation }),
        expired: reason === 'expired',
        restore: 'done',
        firstTab: 'wechat',
      })
    }
  }

  async function restoreSession() {
    const adopt = adoption()
    const started = { mount, generation: held.generation }
    const overtaken = () => started.mount !== mount || started.generation !== held.generation
    store.set({ restore: 'running' })
    for (let attempt = 1; ; attempt++) {
      try {
        adopt(await bridge().getSession())
        break
      } catch {
        if (overtaken()) break
        if (attempt === 2) return store.set({ restore: 'failed' })
        await pause(1000)
        if (overtaken()) break
      }
    }
    if (started.mount === mount) store.set({ restore: 'done' })
  }

  return {
    store,
    adoption,
    restoreSession,

    /** Follows the session of the main process. Returns a function that stops it. */
    start() {
      const mounted = ++mount
      const unsubscribe = bridge().onSessionChanged(adoption())
      bridge()
        .testLoginAvailable()
        .then(
          testLogin => mounted === mount && store.set({ testLogin }),
          () => {}, // Signing in by text message always works.
        )
      void restoreSession()
      return () => {
        mount++
        unsubscribe()
      }
    },

    /** Gives up restoring the session and shows the sign-in by phone. */
    signInByPhone: () => store.set({ restore: 'done', firstTab: 'sms' }),

    async logout() {
      const adopt = adoption()
      adopt(await bridge().logout())
    },
  }
}
