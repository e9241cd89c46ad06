import { createContext, useContext } from 'react'
import type { PublicUser } from '#common/account.ts'

/** Who is signed in, for every account-bound screen. `user` is null in an ordinary browser only. */
export type SessionContextValue = { user: PublicUser | null; generation: number; logout(): Promise<void> }

export const SessionContext = createContext<SessionContextValue>({
  user: null,
  generation: 0,
  logout: async () => {},
})

export const useSession = () => useContext(SessionContext)

/** Changes with every change of account: what is kept under an older key belongs to somebody else. */
export const accountKey = ({ user, generation }: Pick<SessionContextValue, 'user' | 'generation'>) =>
  `${user?.id ?? ''}:${generation}`
