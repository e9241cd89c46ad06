import { useCallback, useRef, useState } from 'react'
import { isStoredAlike } from '#common/merge-changes.ts'
import { useLatest } from '#ui/kit/use-latest.ts'

type Stored = { id: string; version: number }

type Change<Draft> = Partial<Draft> | ((current: Draft) => Partial<Draft>)

export type RecordDraft<Base extends Stored, Draft> = {
  /** What the draft was made of: its version goes along with a save. Null for a new record. */
  base: Base | null
  value: Draft
  dirty: boolean
  /**
   * A function gets the draft as it is by then: for what comes later than the press that asked for it. `change` itself
   * is the same at every draw.
   */
  change(part: Change<Draft>): void
  /** After a save or a reload: the record that the draft is from now on made of. */
  accept(base: Base | null): void
  reset(): void
  /**
   * After a save of `sent`: what was changed while it was on its way is still to be saved. True when that is nothing.
   */
  settle(sent: Draft, saved: Base): boolean
}

const changed = <Draft extends object>(value: Draft, part: Change<Draft>): Draft => ({
  ...value,
  ...(typeof part === 'function' ? part(value) : part),
})

/**
 * A working copy of a record. A newer answer of the cloud replaces it only while it is clean, so a colleague's change
 * never wipes out what is being typed: the save then meets the newer version and says so. With `merge`, what the
 * user hasn't touched is taken over, and only two changes of the same member meet a refusal.
 */
export function useRecordDraft<Base extends Stored, Draft extends object>(options: {
  /** The newest answer; null for a new record, undefined while none is there. */
  stored: Base | null | undefined
  draftOf(base: Base | null): Draft
  /** What of the draft counts as a change; by default everything. */
  contentOf?(draft: Draft): unknown
  merge?(base: Draft, mine: Draft, theirs: Draft): Draft | null
}): RecordDraft<Base, Draft> {
  const { stored, draftOf, contentOf = (draft: Draft) => draft, merge = () => null } = options
  const [state, setState] = useState(() => ({ base: stored ?? null, value: draftOf(stored ?? null) }))
  const seen = useRef(stored)
  const dirty = !isStoredAlike(contentOf(state.value), contentOf(draftOf(state.base)))
  const accept = (base: Base | null) => setState({ base, value: draftOf(base) })
  if (stored !== undefined && stored !== seen.current) {
    const isCurrent = stored?.id !== state.base?.id || (stored?.version ?? 0) >= (state.base?.version ?? 0)
    // A save whose answer was lost comes back this way: nothing is left to be saved then.
    const isFree = !dirty || isStoredAlike(contentOf(draftOf(stored)), contentOf(state.value))
    // Otherwise it waits until the changes are given up.
    if (isFree || !isCurrent) seen.current = stored
    if (isFree && isCurrent) accept(stored)
    else if (stored && stored.id === state.base?.id && stored.version > state.base.version) {
      const value = merge(draftOf(state.base), state.value, draftOf(stored))
      if (value) {
        seen.current = stored
        setState({ base: stored, value })
      }
    }
  }
  const latest = useLatest(state)
  return {
    ...state,
    dirty,
    change: useCallback(part => setState(current => ({ ...current, value: changed(current.value, part) })), []),
    accept,
    reset: () => accept(state.base),
    settle(sent, saved) {
      const { value: now } = latest.current
      const value = now === sent ? draftOf(saved) : merge(sent, now, draftOf(saved))
      const isWhole = value !== null && isStoredAlike(contentOf(value), contentOf(draftOf(saved)))
      if (isWhole) accept(saved)
      // Otherwise a colleague has changed the same since it was sent: the draft goes on as one of the older version.
      else if (value) setState({ base: saved, value })
      return isWhole
    },
  }
}
