import { coverSettings } from './cover-document.ts'
import { invalidate } from './invalidation.ts'
import type { WorkflowState } from './state.ts'

const wordsOf = (state: Partial<WorkflowState>): Partial<WorkflowState> =>
  Object.fromEntries(['title' as const, ...coverSettings].map(name => [name, state[name]]))

/**
 * The workflow of a heartfelt project that has gone on to this text, or back to it. Title and cover settings belong to
 * their text, `copy`: those of the last one are put away, and come back with it.
 */
export function withHeartfeltCopy(state: WorkflowState, copy: string): WorkflowState {
  const { otherVideos = {}, artifacts, pendingJobs } = state
  // Before the first video a text is only being corrected.
  if (copy === state.copy || !artifacts.video) return { ...state, copy }
  const { [copy]: found, ...others } = otherVideos
  return {
    ...invalidate(state, 'heartfeltCopyReplaced'),
    ...(found && wordsOf(found)),
    copy,
    otherVideos: { ...others, [state.copy]: wordsOf(state) },
    pendingJobs,
  }
}

/** The workflow with a finished cover put away for its video, which isn't the present one. */
export const withOtherCover = (state: WorkflowState, cover: NonNullable<WorkflowState['artifacts']['cover']>) => ({
  ...state,
  otherVideos: { ...state.otherVideos, [String(cover.snapshot.reference_id)]: { artifacts: { cover } } },
})
