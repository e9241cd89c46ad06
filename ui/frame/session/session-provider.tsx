/*
 * Keeps one session for the provider's lifetime and follows the main process while mounted in the
 * desktop shell. The session's store decides what is rendered, and the context passes user and
 * generation on to the children.
 */
import { useQueryClient } from '@tanstack/react-query'
import { Fragment, type ReactNode, useEffect, useMemo, useState } from 'react'
import { getDesktopBridge, isDesktopShell } from '#ui/kit/desktop/bridge.ts'
import { dismissAllToasts } from '#ui/kit/notices/toasts.ts'
import { SessionContext } from '#ui/kit/session/session-context.ts'
import { useStore } from '#ui/kit/store.ts'
import { createSession } from './session-controller.ts'
import { SignInScreen } from './sign-in/sign-in-screen.tsx'

/**
 * Renders its children for a signed-in user and remounts them for every account and session; shows the sign-in screen
 * otherwise.
 */
export function SessionProvider({ children }: { children: ReactNode }) {
  const queries = useQueryClient()
  // Toasts go too, since they may speak of the previous account.
  function clearCache() {
    queries.clear()
    dismissAllToasts()
  }
  const [session] = useState(() => createSession({ bridge: getDesktopBridge, clearCache }))
  useEffect(() => (isDesktopShell() ? session.start() : undefined), [session])
  const { user, generation } = useStore(session.store)
  const value = useMemo(
    () => ({
      user,
      generation,
      logout: session.logout,
      // Compares the store at the time of the call with the generation of this render: work begun
      // under 3 gets true once the store holds 4.
      hasEnded: () => session.store.read().generation !== generation,
    }),
    [user, generation, session],
  )

  // Outside the desktop shell the children are rendered even without a user, under the key
  // 'preview'.
  if (!user && isDesktopShell()) return <SignInScreen session={session} />
  return (
    <SessionContext value={value}>
      <Fragment key={user ? `${user.id}:${generation}` : 'preview'}>{children}</Fragment>
    </SessionContext>
  )
}
