import { createContext, useContext } from 'react'
import type { PublicUser } from '#common/account.ts'

/** The signed-in account, for every screen that depends on it. `user` is null only in an ordinary browser. */
type SessionContextValue = {
  user: PublicUser | null
  generation: number
  logout(): Promise<void>
  /** Another session, or none, has taken the place of this one. A component that is being unmounted learns why. */
  hasEnded(): boolean
}

export const SessionContext = createContext<SessionContextValue>({
  user: null,
  generation: 0,
  logout: async () => {},
  hasEnded: () => false,
})

export const useSession = () => useContext(SessionContext)

/** Identifies account and session: anything that is kept under an older key belongs to another account or session. */
export const accountKey = ({ user, generation }: Pick<SessionContextValue, 'user' | 'generation'>) =>
  `${user?.id ?? ''}:${generation}`
