import { coverSettings } from './cover-document.ts'
import { invalidate } from './invalidation.ts'
import type { WorkflowArtifact, WorkflowState } from './state.ts'

const wordsOf = (state: Partial<WorkflowState>): Partial<WorkflowState> =>
  Object.fromEntries(['title' as const, ...coverSettings].map(name => [name, state[name]]))

/** Whether the text is the last one, corrected: at least half of the characters are still there. */
function isCorrected(last: string, copy: string): boolean {
  const characters = [...new Set(last)]
  return characters.filter(character => copy.includes(character)).length >= characters.length / 2
}

/**
 * The workflow of a heartfelt project that has gone on to this text, or back to it. Title and cover settings belong to
 * their text, `copy`: those of the last one are put away, and come back with it.
 */
export function withHeartfeltCopy(state: WorkflowState, copy: string): WorkflowState {
  if (copy === state.copy) return state
  const { otherVideos = {}, artifacts, pendingJobs } = state
  const { [copy]: found, ...others } = otherVideos
  // Until the first video is there, they also come along to a corrected text that has no title of its own.
  const comeAlong = !artifacts.video && !found?.title && isCorrected(state.copy, copy)
  return {
    ...(comeAlong ? state : { ...invalidate(state, 'heartfeltCopyReplaced'), ...(found && wordsOf(found)) }),
    copy,
    otherVideos: { ...others, [state.copy]: wordsOf(state) },
    // A cover that is being made is waited for, and then filed under its video.
    pendingJobs,
  }
}

/** The workflow with a cover put away for the video that it was made from. */
export const withOtherCover = (state: WorkflowState, cover: WorkflowArtifact): WorkflowState => ({
  ...state,
  otherVideos: { ...state.otherVideos, [String(cover.snapshot.reference_id)]: { artifacts: { cover } } },
})

/** The workflow with its cover put away before another video comes. A newer one of the same video stays. */
export function withLastCover(state: WorkflowState): WorkflowState {
  const { cover, video } = state.artifacts
  if (!cover) return state
  const { reference_id: videoId } = cover.snapshot
  const found = state.otherVideos?.[String(videoId)]?.artifacts?.cover
  return found && videoId !== video?.id ? state : withOtherCover(state, cover)
}
