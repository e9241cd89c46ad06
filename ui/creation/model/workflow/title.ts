import { isFilledText, isId, isKey, isRecord, isWhole } from '#common/checks.ts'
import type { WorkflowState } from './state.ts'

/** What a title is written from. A title is taken over only while all of it is unchanged. */
export type TitleDraft = Pick<WorkflowState, 'copy' | 'title' | 'textProvider' | 'titleRevision'>

export const titleDraftOf = ({ copy, title, textProvider, titleRevision }: WorkflowState): TitleDraft => ({
  copy,
  title,
  textProvider,
  titleRevision,
})

const sameTexts = (a: TitleDraft, b: TitleDraft) =>
  a.copy === b.copy && a.title === b.title && a.textProvider === b.textProvider

export const sameTitleDraft = (a: TitleDraft, b: TitleDraft) => sameTexts(a, b) && a.titleRevision === b.titleRevision

/** Counts a change of what titles are written from, so that changing it back and forth isn't mistaken for no change. */
export const withTitleRevision = (previous: WorkflowState, next: WorkflowState): WorkflowState => ({
  ...next,
  titleRevision: previous.titleRevision + (sameTexts(previous, next) ? 0 : 1),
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

/** A title that was ordered, as it waits for its end. `owner` is the user, with the project if there is one. */
export type TitleRequest = { version: 1; owner: string; key: string; draft: TitleDraft; result?: TitleResult }

export const isTitleRequest = (value: unknown, owner: string): value is TitleRequest =>
  isRecord(value) &&
  value.version === 1 &&
  value.owner === owner &&
  isKey(value.key) &&
  isTitleDraft(value.draft) &&
  (value.result === undefined || isTitleResult(value.result))
