import type { AccountSnapshot, PublicUser } from '#common/account.ts'
import type { DovrelDesktop } from '#common/bridge/index.ts'
import { isRecord, isWhole } from '#common/checks.ts'
import { pause } from '#common/waiting.ts'
import { createStore } from '#ui/kit/store.ts'

export type SignInTab = 'wechat' | 'sms'

export type SessionState = {
  user: PublicUser | null
  generation: number
  /** How finding the session of the last run went. */
  restore: 'running' | 'failed' | 'done'
  /** Where a sign-in form that appears now begins. */
  firstTab: SignInTab
  /** This package signs testers in by their phone number alone. */
  testLogin: boolean
}

export type Session = ReturnType<typeof createSession>

/**
 * The snapshot to hold after `incoming` has arrived, or null when it tells nothing: answers and events overtake each
 * other, and the main process's generation only grows.
 */
export function mergeSessionSnapshot(held: AccountSnapshot, incoming: unknown): AccountSnapshot | null {
  if (!isRecord(incoming) || !isWhole(incoming.generation, held.generation)) return null
  const { user } = incoming
  const named = isRecord(user) && typeof user.id === 'string' && user.id && typeof user.phone_masked === 'string'
  return user === null || named ? (incoming as AccountSnapshot) : null
}

/** Who is signed in, as the page learns it. `clearCache` drops what was fetched for the account before. */
export function createSession({
  bridge,
  clearCache,
}: {
  bridge(): Pick<DovrelDesktop, 'getSession' | 'onSessionChanged' | 'logout' | 'testLoginAvailable'>
  clearCache(): void
}) {
  let held: AccountSnapshot = { generation: 0, user: null, reason: 'initial' }
  /** Grows when the page mounts and unmounts: work of an earlier mount ends without a trace. */
  let mount = 0
  const store = createStore<SessionState>({
    user: null,
    generation: 0,
    restore: 'running',
    firstTab: 'wechat',
    testLogin: false,
  })

  /** For one call that starts now: takes over the snapshot that it brings. */
  function adoption() {
    const mounted = mount
    return (incoming: unknown) => {
      const next = mounted === mount ? mergeSessionSnapshot(held, incoming) : null
      if (!next) return
      const { user, generation } = next
      const changed = generation !== held.generation || user?.id !== held.user?.id
      held = next
      if (changed) clearCache()
      store.set({ ...(changed && { user, generation }), restore: 'done', firstTab: 'wechat' })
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

    /** Follows the main process until the answered function is called. */
    start() {
      const mounted = ++mount
      const unsubscribe = bridge().onSessionChanged(adoption())
      bridge()
        .testLoginAvailable()
        .then(
          testLogin => mounted === mount && store.set({ testLogin }),
          () => {}, // The code by text message works everywhere.
        )
      void restoreSession()
      return () => {
        mount++
        unsubscribe()
      }
    },

    /** Leaves a failed restore for a fresh sign-in by phone. */
    signInByPhone: () => store.set({ restore: 'done', firstTab: 'sms' }),

    async logout() {
      const adopt = adoption()
      adopt(await bridge().logout())
    },
  }
}
