import { type AccountSnapshot, accountScope, type SessionScope } from '#common/account.ts'
import { Failure } from '#common/failure.ts'

export type ReadSession = () => Promise<AccountSnapshot>

const CHANGED = '登录账号已变化'

export type SignedIn = {
  scope: SessionScope
  /** Fails with the sentence when somebody else is signed in by now. Call it after every wait. */
  check(sentence?: string): Promise<void>
}

/** The account that a piece of work belongs to, taken when the work starts; null when nobody is signed in. */
export async function accountIfAny(session: ReadSession, expected?: SessionScope): Promise<SignedIn | null> {
  const now = await session()
  if (!now.user) return null
  const { ownerId, generation } = accountScope(() => now, CHANGED, expected)
  const scope = { ownerId, generation }
  return {
    scope,
    async check(sentence = CHANGED) {
      const later = await session()
      accountScope(() => later, sentence, scope)
    },
  }
}

/** The same for work that needs an account; `expected` is whom the caller means. */
export async function signedIn(session: ReadSession, expected?: SessionScope): Promise<SignedIn> {
  const account = await accountIfAny(session, expected)
  if (!account) throw new Failure('请先登录', { status: 401 })
  return account
}
