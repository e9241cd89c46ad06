import { type AccountSnapshot, accountScope, type SessionScope } from '#common/account.ts'
import { Failure } from '#common/failure.ts'

export type ReadSession = () => Promise<AccountSnapshot>

const CHANGED = '登录账号已变化'

type Call = (...input: never[]) => Promise<unknown>
type Calls<Client> = { [Name in keyof Client]: Call }

/**
 * Guards the calls of a client: `check` runs before and after each call, also after a failed one, and throws when the
 * account (or another state that it checks) has changed.
 */
export function boundTo<Client extends Calls<Client>>(check: () => unknown, client: Client): Client {
  const bind =
    (call: Call): Call =>
    async (...input) => {
      await check()
      try {
        return await call(...input)
      } finally {
        await check()
      }
    }
  const calls: [string, Call][] = Object.entries(client)
  return Object.fromEntries(calls.map(([name, call]) => [name, bind(call)])) as Client
}

/** A check that fails with the sentence unless the same session is still signed in. */
export const accountCheck =
  (session: ReadSession, scope: SessionScope, sentence = CHANGED) =>
  async (): Promise<void> => {
    const now = await session()
    accountScope(() => now, sentence, scope)
  }

export type SignedIn = {
  scope: SessionScope
  /** Fails once another account is signed in. */
  check(): Promise<void>
  /** The same check as a boolean, for work that ends silently. */
  isStill(): Promise<boolean>
  /** The client's calls, each guarded by `check`. `sentence` overrides what the user reads. */
  bind<Client extends Calls<Client>>(client: Client, sentence?: string): Client
}

type Terms = {
  /** The account that the caller expects to be signed in. */
  expected?: Partial<SessionScope>
  /** What the user reads when the account changes. */
  sentence?: string
}

/** Captures the signed-in account at the start of an asynchronous task; null when no user is signed in. */
export async function accountIfAny(
  session: ReadSession,
  { expected, sentence = CHANGED }: Terms = {},
): Promise<SignedIn | null> {
  const now = await session()
  if (!now.user) return null
  const { ownerId, generation } = accountScope(() => now, sentence, expected)
  const scope = { ownerId, generation }
  const check = accountCheck(session, scope, sentence)
  return {
    scope,
    check,
    isStill: () =>
      check().then(
        () => true,
        () => false,
      ),
    bind: (client, own = sentence) => boundTo(accountCheck(session, scope, own), client),
  }
}

/** The same for tasks that need an account: fails with 401 without one. */
export async function signedIn(session: ReadSession, terms?: Terms): Promise<SignedIn> {
  const account = await accountIfAny(session, terms)
  if (!account) throw new Failure('请先登录', { status: 401 })
  return account
}
