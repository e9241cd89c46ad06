import { coverSettings } from './cover-document.ts'
import { invalidate } from './invalidation.ts'
import type { WorkflowArtifact, WorkflowState } from './state.ts'

const wordsOf = (state: Partial<WorkflowState>): Partial<WorkflowState> =>
  Object.fromEntries(['title' as const, ...coverSettings].map(name => [name, state[name]]))

/** The default title: the first sentence of the copy. */
export const heartfeltTitle = (copy: string) => copy.split(/[\n。！？]/, 1)[0] || '走心视频'

const charactersOf = (text: string) => [...text.replace(/\s/g, '')]

/** How much of the last copy is still there. Spaces and line breaks don't count. */
function compare(last: string, copy: string) {
  const [before, now] = [charactersOf(last), charactersOf(copy)]
  const left = [...now]
  for (const character of before) {
    const at = left.indexOf(character)
    if (at >= 0) left.splice(at, 1)
  }
  const kept = now.length - left.length
  return {
    /** At least half of its characters: it may be the same text, rewritten. */
    isRewritten: kept >= before.length / 2,
    /** Only a word or two differ. */
    isCorrected: kept >= Math.max(before.length, now.length) * 0.8,
  }
}

/** The title for the corrected copy: one that only repeats the beginning of the last one does so again. */
function titleFor(copy: string, { title, copy: last }: WorkflowState): string {
  const [headline = ''] = title.split('#')
  const words = headline.trim()
  const repeats = words !== '' && last.startsWith(words) && !copy.startsWith(words)
  return repeats ? title.replace(words, () => heartfeltTitle(copy)) : title
}

/** The title and the cover settings for another copy, which had `found` before. */
function withWordsFor(copy: string, state: WorkflowState, found?: Partial<WorkflowState>): WorkflowState {
  const { isRewritten, isCorrected } = compare(state.copy, copy)
  const isFirst = !state.artifacts.video
  const title = found?.title || titleFor(copy, state)
  // Before the first video, the words on the cover are the user's own. Later they may be the cloud's.
  if (isFirst && isRewritten && !found?.title) return { ...state, title }
  const next = { ...invalidate(state, 'heartfeltCopyReplaced'), ...(found && wordsOf(found)) }
  return isCorrected ? { ...next, title } : next
}

/**
 * The workflow of a heartfelt project that has gone on to this text, or back to it. Title and cover settings belong to
 * their text, `copy`: those of the last one are put away, and come back with it. A corrected text without a title of its
 * own takes the last one's.
 */
export function withHeartfeltCopy(state: WorkflowState, copy: string): WorkflowState {
  if (copy === state.copy) return state
  const { otherVideos = {}, pendingJobs } = state
  const { [copy]: found, ...others } = otherVideos
  return {
    ...withWordsFor(copy, state, found),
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
