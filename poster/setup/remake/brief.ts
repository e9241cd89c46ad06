import type { Replacement } from '../../state/records.ts'
import { state } from '../../state/state.ts'
import { briefAfterChange } from './guidance.ts'

/** Lets the remake brief follow its replacement pictures. */
export function syncReplacementPrompt(previous: readonly Replacement[], next: readonly Replacement[]): void {
  const draft = state.drafts.remake
  draft.brief = briefAfterChange(draft.brief, previous, next)
}
