import { isId, isRecord, isWhole } from './checks.ts'
import { Failure } from './failure.ts'

export type PublicUser = { id: string; phone_masked: string }

/**
 * The signed-in user as everything outside the account session sees it. `generation` increases at every sign-in,
 * sign-out and expiry.
 */
export type AccountSnapshot = {
  generation: number
  user: PublicUser | null
  reason: 'initial' | 'restored' | 'login' | 'logout' | 'expired'
}

/** Undefined until the account session exists. */
export type SnapshotSource = () => { generation: number; user: Pick<PublicUser, 'id'> | null } | null | undefined

export type SessionScope = { ownerId: string; generation: number }

export function isSessionScope(value: unknown): value is SessionScope {
  return isRecord(value) && isId(value.ownerId) && isWhole(value.generation)
}

export type AccountScope = SessionScope & {
  /** False after a sign-out or any new sign-in, even by the same user. */
  holds(): boolean
  /** Throws unless the scope still holds. Call it after every `await`. */
  check(): void
}

/**
 * Binds work to the account that is signed in when it starts. Throws at once if `expected` names another account or
 * generation.
 */
export function accountScope(
  snapshot: SnapshotSource,
  sentence: string,
  expected: Partial<SessionScope> = {},
): AccountScope {
  const changed = () => new Failure(sentence, { code: 'AUTH_SESSION_CHANGED', status: 401 })
  const now = snapshot()
  const ownerId = now?.user?.id
  if (!now || !ownerId) throw changed()
  const { generation } = now
  if (expected.ownerId !== undefined && expected.ownerId !== ownerId) throw changed()
  if (expected.generation !== undefined && expected.generation !== generation) throw changed()

  const holds = () => {
    const current = snapshot()
    return current?.user?.id === ownerId && current.generation === generation
  }
  return {
    ownerId,
    generation,
    holds,
    check() {
      if (!holds()) throw changed()
    },
  }
}
