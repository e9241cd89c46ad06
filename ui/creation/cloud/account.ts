import { type AccountSnapshot, accountScope, type SessionScope } from '#common/account.ts'
import { Failure } from '#common/failure.ts'

export type ReadSession = () => Promise<AccountSnapshot>

const CHANGED = '登录账号已变化'

export type SignedIn = {
  scope: SessionScope
  /** Fails with the sentence when somebody else is signed in by now. Call it after every wait. */
  check(sentence?: string): Promise<void>
}

/** The account that a piece of work belongs to, taken when the work starts; `expected` is whom the caller means. */
export async function signedIn(session: ReadSession, expected?: SessionScope): Promise<SignedIn> {
  const now = await session()
  if (!now.user) throw new Failure('请先登录', { status: 401 })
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
