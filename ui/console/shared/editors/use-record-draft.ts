import { useCallback, useRef, useState } from 'react'
import { isSameJson } from '#common/merge-changes.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { useUnsavedTexts } from './unsaved-texts.ts'

type Stored = { id: string; version: number }

type Change<Draft> = Partial<Draft> | ((current: Draft) => Partial<Draft>)

export type RecordDraft<Base extends Stored, Draft> = {
  /** The record that the draft was made from, whose version is sent with a save. Null for a new record. */
  base: Base | null
  value: Draft
  dirty: boolean
  /** Pass a function if the change comes after a wait: it gets the newest draft. `change` is memoised. */
  change(part: Change<Draft>): void
  /** Starts a new draft from this record, after a save or a reload. */
  accept(base: Base | null): void
  reset(): void
  /** Call it after `sent` was saved: changes made during the save are kept as unsaved ones. True if there are none. */
  settle(sent: Draft, saved: Base): boolean
}

const changed = <Draft extends object>(value: Draft, part: Change<Draft>): Draft => ({
  ...value,
  ...(typeof part === 'function' ? part(value) : part),
})

/**
 * A draft of a record. A newer version from the cloud replaces it only if it has no unsaved changes, so that a
 * colleague's change never overwrites what is being typed; the save is then refused as outdated. With `merge` a newer
 * version is merged into the draft, and only changes of the same property conflict.
 */
export function useRecordDraft<Base extends Stored, Draft extends object>(options: {
  /** The newest version from the cloud; null for a new record, undefined while loading. */
  stored: Base | null | undefined
  draftOf(base: Base | null): Draft
  /** The part of the draft that counts as a change; by default all of it. */
  contentOf?(draft: Draft): unknown
  merge?(base: Draft, mine: Draft, theirs: Draft): Draft | null
  /** False once the form is closed, if the component stays mounted: its draft is saved or discarded then. */
  open?: boolean
}): RecordDraft<Base, Draft> {
  const { stored, draftOf, contentOf = (draft: Draft) => draft, merge = () => null, open = true } = options
  const [state, setState] = useState(() => ({ base: stored ?? null, value: draftOf(stored ?? null) }))
  const seen = useRef(stored)
  const content = contentOf(state.value)
  const before = contentOf(draftOf(state.base))
  const dirty = !isSameJson(content, before)
  useUnsavedTexts(open && dirty, content, before)
  const accept = (base: Base | null) => setState({ base, value: draftOf(base) })
  if (stored !== undefined && stored !== seen.current) {
    const isCurrent = stored?.id !== state.base?.id || (stored?.version ?? 0) >= (state.base?.version ?? 0)
    // The stored version equals the draft when a save has succeeded but its answer was lost.
    const isFree = !dirty || isSameJson(contentOf(draftOf(stored)), contentOf(state.value))
    // Otherwise the newer version is adopted after the changes were discarded.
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
      const isWhole = value !== null && isSameJson(contentOf(value), contentOf(draftOf(saved)))
      if (isWhole) accept(saved)
      // Otherwise a colleague has changed the same property since the save: the draft stays based on the older version.
      else if (value) setState({ base: saved, value })
      return isWhole
    },
  }
}
