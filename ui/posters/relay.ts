import type { AccountSnapshot, SessionScope } from '#common/account.ts'

type Relay<Request> = {
  /** The user of the poster page; null in an ordinary browser, where no user is signed in. */
  account: SessionScope | null
  send(request: Request, account: SessionScope | null): void
  /** The page belongs to a user who has left. */
  end(): void
}

/**
 * Passes the poster page's requests on only while its own user is signed in. When the cloud has ended the session, they
 * wait for the same user; his own sign-out and another account end the page.
 */
export function createRelay<Request>({ account: first, send, end }: Relay<Request>) {
  let account = first
  /** The requests since the session has ended; null while the user is signed in. */
  let waiting: Request[] | null = null
  return {
    take: (request: Request) => void (waiting ? waiting.push(request) : send(request, account)),
    follow({ user, generation, reason }: AccountSnapshot) {
      const held = waiting ?? []
      if (user ? user.id !== account?.ownerId : reason !== 'expired') {
        waiting = []
        return end()
      }
      waiting = user ? null : held
      if (!user) return
      account = { ownerId: user.id, generation }
      for (const request of held) send(request, account)
    },
  }
}
