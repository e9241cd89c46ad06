/** What the store remembers of its releases, and how a release moves from one place to the next. */
import { isHash, isRecord, isWhole } from '#common/checks.ts'
import { isRevision, requireThat } from '../contract.ts'

export type ReleaseRef = { id: string; revision: string }

export type ResourceState = {
  schema: 1
  epoch: number
  /** The replay floor: no release up to this sequence is ever taken (again). */
  highest: number
  /** What windows start with; null is the built-in interface. */
  active: ReleaseRef | null
  /** What they fall back to, the most recent first. */
  previous: ReleaseRef[]
  /** `attempted` while its trial runs: found so later, the trial took the program down with it. */
  pending: (ReleaseRef & { attempted: boolean }) | null
  quarantined: string[]
}

const MOST_PREVIOUS = 2
const MOST_QUARANTINED = 1000

export const emptyState = (epoch: number, highest: number): ResourceState => ({
  schema: 1,
  epoch,
  highest,
  active: null,
  previous: [],
  pending: null,
  quarantined: [],
})

const isRef = (value: unknown): value is ReleaseRef => isRecord(value) && isHash(value.id) && isRevision(value.revision)
const isPending = (value: unknown): value is ReleaseRef & { attempted: boolean } =>
  isRecord(value) && typeof value.attempted === 'boolean' && isRef(value)
const refOf = ({ id, revision }: ReleaseRef): ReleaseRef => ({ id, revision })

/** The stored state; fails unless it belongs to this epoch and to no program newer than this one. */
export function parseState(text: string, epoch: number, floor: number): ResourceState {
  const value: unknown = JSON.parse(text)
  requireThat(isRecord(value), 'INVALID_STATE')
  const { highest, active, previous, pending, quarantined } = value
  requireThat(value.schema === 1 && value.epoch === epoch && isWhole(highest, floor), 'INVALID_STATE')
  requireThat(active === null || isRef(active), 'INVALID_STATE')
  requireThat(Array.isArray(previous) && previous.length <= MOST_PREVIOUS && previous.every(isRef), 'INVALID_STATE')
  requireThat(pending === null || isPending(pending), 'INVALID_STATE')
  requireThat(
    Array.isArray(quarantined) && quarantined.length <= MOST_QUARANTINED && quarantined.every(isRevision),
    'INVALID_STATE',
  )
  return {
    ...emptyState(epoch, highest),
    active: active && refOf(active),
    previous: previous.map(refOf),
    pending: pending && { ...refOf(pending), attempted: pending.attempted },
    quarantined,
  }
}

export function quarantine(state: ResourceState, revision: string): void {
  if (!state.quarantined.includes(revision)) state.quarantined.push(revision)
}

/** The previous releases that nothing speaks against. */
export const trusted = ({ previous, quarantined }: ResourceState) =>
  previous.filter(({ revision }) => !quarantined.includes(revision))

/** Puts the active release in front of the previous ones. A release fills one place only, or it would push out another. */
export function retire(state: ResourceState, successor?: string): void {
  const refs = [...(state.active ? [state.active] : []), ...state.previous]
  state.previous = refs
    .filter(({ id }, at) => id !== successor && refs.findIndex(ref => ref.id === id) === at)
    .slice(0, MOST_PREVIOUS)
}
