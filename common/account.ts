import { isId, isRecord, isWhole } from './checks.ts'
import { Failure } from './failure.ts'

export type PublicUser = { id: string; phone_masked: string }

/** Who is signed in, as everybody but the account session sees it. `generation` grows by one at every change of identity. */
export type AccountSnapshot = {
  generation: number
  user: PublicUser | null
  reason: 'initial' | 'restored' | 'login' | 'logout' | 'expired'
}

/** Nobody can be signed in before the account session exists. */
export type SnapshotSource = () => { generation: number; user: Pick<PublicUser, 'id'> | null } | null | undefined

export type SessionScope = { ownerId: string; generation: number }

export function isSessionScope(value: unknown): value is SessionScope {
  return isRecord(value) && isId(value.ownerId) && isWhole(value.generation)
}

export type AccountScope = SessionScope & {
  /** False as soon as anybody else, or the same user anew, is signed in. */
  holds(): boolean
  /** Fails with the scope's sentence unless it holds. Call it after every wait. */
  check(): void
}

/**
 * The account that a piece of work belongs to, taken when the work starts.
 * `expected` names whom the caller means; somebody else being signed in fails at once.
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
