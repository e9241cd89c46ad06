import { createContext, use, useMemo, useSyncExternalStore } from 'react'
import { usePicked } from '#ui/kit/store.ts'
import type { PageContext, PageServices, UseSessions } from '../contract.ts'
import type { ConversationsState } from '../talk/conversations.ts'
import type { Page, PanesState } from './page.ts'

const HeldPage = createContext<Page | null>(null)
export const PageProvider = HeldPage

export function usePage(): Page {
  const page = use(HeldPage)
  if (!page) throw new Error('The page needs its provider')
  return page
}

/** For components of modules. Registrations belong in the module's `apply`, whose context removes them at its end. */
export const useService = <Name extends keyof PageServices & string>(name: Name): PageServices[Name] =>
  usePage().ctx.use(name)

/** The id of the surrounding conversation. */
const SessionContext = createContext('')
export const SessionProvider = SessionContext
export const useSessionId = () => use(SessionContext)

export const useConversations = <Value>(pick: (state: ConversationsState) => Value): Value =>
  usePicked(usePage().conversations.store, pick)

export const usePanes = <Value>(pick: (state: PanesState) => Value): Value => usePicked(usePage().panes, pick)

export const useSessions: UseSessions = pick => {
  const { sessions } = usePage()
  return useSyncExternalStore(sessions.subscribe, () => pick(sessions.getSnapshot()))
}

/** The props of slots inside a conversation. */
export const useInConversation = (sessionId: string) => useMemo(() => ({ sessionId, useSessions }), [sessionId])

/**
 * Returns the context with some services replaced, to install a module with modified services. Its registrations still
 * end with `ctx`.
 */
export function withServices(ctx: PageContext, replaced: Partial<PageServices>): PageContext {
  const inner: PageContext = Object.create(ctx)
  return Object.assign(inner, {
    get: (name: keyof PageServices) => (name in replaced ? replaced[name] : ctx.get(name)),
    child: (...options: Parameters<PageContext['child']>) => withServices(ctx.child(...options), replaced),
  })
}
