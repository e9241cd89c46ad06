import { isFilledText, isId, isKey, isRecord, isWhole } from '#common/checks.ts'
import { copyOfVideo, saysUnknown } from './narration.ts'
import type { WorkflowState } from './state.ts'

/** The input of a title. A generated title is applied only if all of it is unchanged. */
export type TitleDraft = Pick<WorkflowState, 'copy' | 'title' | 'textProvider' | 'titleRevision'>

/** A video without a copy of its own, such as a replica, has its title written from what is said about it for the cover. */
export const titleDraftOf = (state: WorkflowState): TitleDraft => {
  const { coverRecipe, coverBrief, title, textProvider, titleRevision } = state
  const copy = copyOfVideo(state)
  const described = coverRecipe && (copy.trim() === '' || saysUnknown(state)) ? coverBrief : undefined
  return { copy: described || copy, title, textProvider, titleRevision }
}

const sameTexts = (a: TitleDraft, b: TitleDraft) =>
  a.copy === b.copy && a.title === b.title && a.textProvider === b.textProvider

export const sameTitleDraft = (a: TitleDraft, b: TitleDraft) => sameTexts(a, b) && a.titleRevision === b.titleRevision

/** Raises the revision with every change of a title's input: changing it back and forth still counts as a change. */
export const withTitleRevision = (previous: WorkflowState, next: WorkflowState): WorkflowState => ({
  ...next,
  titleRevision: previous.titleRevision + (sameTexts(titleDraftOf(previous), titleDraftOf(next)) ? 0 : 1),
})

const isProvider = (value: unknown) => value === 'deepseek' || value === 'qwen'

export const isTitleDraft = (value: unknown): value is TitleDraft =>
  isRecord(value) &&
  typeof value.copy === 'string' &&
  typeof value.title === 'string' &&
  isProvider(value.textProvider) &&
  isWhole(value.titleRevision)

export type TitleResult = { id: string; kind: 'title'; provider: WorkflowState['textProvider']; text: string }

export const isTitleResult = (value: unknown): value is TitleResult =>
  isRecord(value) &&
  isId(value.id) &&
  value.kind === 'title' &&
  isProvider(value.provider) &&
  isFilledText(value.text, Number.POSITIVE_INFINITY)

/** A stored title request whose outcome is open. `owner` is the `ownerScope` of user and project. */
export type TitleRequest = { version: 1; owner: string; key: string; draft: TitleDraft; result?: TitleResult }

export const isTitleRequest = (value: unknown, owner: string): value is TitleRequest =>
  isRecord(value) &&
  value.version === 1 &&
  value.owner === owner &&
  isKey(value.key) &&
  isTitleDraft(value.draft) &&
  (value.result === undefined || isTitleResult(value.result))
