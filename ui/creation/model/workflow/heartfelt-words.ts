import { isCoverAutomatic } from '../templates/cover-requests.ts'
import { coverResultFields, coverSettings } from './cover-document.ts'
import { invalidate } from './invalidation.ts'
import { packagingOf } from './other-videos.ts'
import type { WorkflowState } from './state.ts'

/*
 * Title and cover of a heartfelt project say what its video says. `copy` is the text that they were written from: that of
 * the last video, until one with another text is there.
 */

const wordsOf = ({ title, coverBrief = '', coverContent }: WorkflowState) =>
  [title, coverBrief, ...Object.values(coverContent)].filter(Boolean)

/**
 * The workflow after the order of a video with this text. What is written from now on is about that video. An order that
 * is repeated, as after a failure, changes nothing.
 */
export function withHeartfeltOrder(state: WorkflowState, copy: string): WorkflowState {
  const words = wordsOf(state)
  const isUnwritten = !state.artifacts.video && (state.copy === '' || words.length === 0)
  if (isUnwritten || copy === state.copy) return { ...state, copy, heartfeltOrder: undefined }
  return state.heartfeltOrder?.copy === copy ? state : { ...state, heartfeltOrder: { copy, words } }
}

/** The workflow after the user has confirmed a text. It changes nothing for a video that there is. */
export const withConfirmedCopy = (state: WorkflowState, copy: string): WorkflowState =>
  state.artifacts.video ? state : withHeartfeltOrder(state, copy)

/** What the user has written since a video with this text was ordered, and not for the last one's cover. */
function writtenSince(state: WorkflowState, copy: string): Partial<WorkflowState> {
  const { heartfeltOrder: order, artifacts, title, coverBrief = '', coverContent, coverDocument } = state
  if (order?.copy !== copy) return {}
  const { snapshot = {} } = artifacts.cover ?? {}
  const byCloud = snapshot.cover_automatic === true ? coverResultFields(snapshot).coverContent : undefined
  const old = new Set<unknown>([state.copy, snapshot.text, ...order.words, ...Object.values(byCloud ?? {})])
  const isNew = (text: string) => text !== '' && !old.has(text)
  const texts = Object.values(coverContent)
  const hasOwnTexts = !isCoverAutomatic(state.coverAutomatic, coverContent) && texts.length > 0 && texts.every(isNew)
  return {
    ...(isNew(title) && { title }),
    ...(isNew(coverBrief) && { coverBrief, coverAutomatic: true }),
    ...(hasOwnTexts && { coverContent, coverDocument, coverAutomatic: false }),
  }
}

/**
 * The workflow for a video with this text. Title and cover of the last text are put away, and come back with a video that
 * has it again.
 */
export function withHeartfeltCopy(state: WorkflowState, copy: string): WorkflowState {
  if (copy === state.copy || state.copy === '') return { ...state, copy, heartfeltOrder: undefined }
  const { otherVideos = {}, artifacts } = state
  const [place = '', found] = Object.entries(otherVideos).find(([, left]) => left.copy === copy) ?? []
  const { [place]: _, ...others } = otherVideos
  const next = invalidate(state, 'heartfeltCopyReplaced')
  return {
    ...next,
    ...(found && Object.fromEntries(['title' as const, ...coverSettings].map(name => [name, found[name]]))),
    ...writtenSince(state, copy),
    copy,
    heartfeltOrder: undefined,
    otherVideos: artifacts.video ? { ...others, [artifacts.video.id]: packagingOf(state) } : others,
    artifacts: { ...next.artifacts, ...found?.artifacts },
    pendingJobs: { ...next.pendingJobs, ...found?.pendingJobs },
  }
}
