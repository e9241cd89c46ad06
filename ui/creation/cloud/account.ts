import { type AccountSnapshot, accountScope, type SessionScope } from '#common/account.ts'
import { Failure } from '#common/failure.ts'

export type ReadSession = () => Promise<AccountSnapshot>

const CHANGED = '登录账号已变化'

type Call = (...input: never[]) => Promise<unknown>
type Calls<Client> = { [Name in keyof Client]: Call }

/**
 * The same calls for one piece of work. `check` runs before and after each of them, also after one that has failed, and
 * what it throws ends the work: between two of these calls, nothing can change unnoticed.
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

/** Fails with the sentence unless this very session is signed in. */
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
  /** The same for work that ends without a word. */
  isStill(): Promise<boolean>
  /** The same calls for this account only; a change ends the work with `sentence`, or with the account's own. */
  bind<Client extends Calls<Client>>(client: Client, sentence?: string): Client
}

type Terms = {
  /** Whom the caller means. */
  expected?: Partial<SessionScope>
  /** What the user reads when the account changes. */
  sentence?: string
}

/** The account that a piece of work belongs to, taken when the work starts; null when nobody is signed in. */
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

/** The same for work that needs an account. */
export async function signedIn(session: ReadSession, terms?: Terms): Promise<SignedIn> {
  const account = await accountIfAny(session, terms)
  if (!account) throw new Failure('请先登录', { status: 401 })
  return account
}
