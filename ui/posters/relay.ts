import type { AccountSnapshot, SessionScope } from '#common/account.ts'

type Relay<Request> = {
  /** The user of the poster page; null in an ordinary browser, where no user is signed in. */
  account: SessionScope | null
  send(request: Request, account: SessionScope | null): void
  /** Answers a request that must not wait for a later sign-in, such as a paid order; false for any other. */
  refuse(request: Request): boolean
  /** The cloud has ended the session. */
  interrupted(): void
  /** The page belongs to a user who has left. */
  end(): void
}

/**
 * Passes the poster page's requests on only while its own user is signed in. When the cloud has ended the session, they
 * wait for the same user; his own sign-out and another account end the page.
 */
export function createRelay<Request>({ account: first, send, refuse, interrupted, end }: Relay<Request>) {
  let account = first
  /** The requests since the session has ended; null while the user is signed in. */
  let waiting: Request[] | null = null
  return {
    take(request: Request) {
      if (!waiting) send(request, account)
      else if (!refuse(request)) waiting.push(request)
    },
    follow({ user, generation, reason }: AccountSnapshot) {
      const held = waiting ?? []
      if (user ? user.id !== account?.ownerId : reason !== 'expired') {
        waiting = []
        return end()
      }
      waiting = user ? null : held
      if (!user) return interrupted()
      account = { ownerId: user.id, generation }
      for (const request of held) send(request, account)
    },
  }
}
