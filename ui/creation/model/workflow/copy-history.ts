import type { WorkflowState } from './state.ts'

/** The first `most` UTF-16 units, without half an emoji at their end. */
export const openingOf = (text: string, most = 30) => text.slice(0, most).replace(/[\ud800-\udbff]$/, '')

/** The project's own history with this text first. From there it is moved to the history of all projects. */
export function historyWith(
  { copyHistory }: Pick<WorkflowState, 'copyHistory'>,
  { id, text }: { id: string; text: string },
): WorkflowState['copyHistory'] {
  const entry = { id, title: openingOf(text), content: text, createdAt: new Date().toISOString() }
  return [entry, ...copyHistory.filter(older => older.id !== id)]
}

/** The workflow with the copy that was replaced in its history. */
export function withFormerCopy(state: WorkflowState, former: string): WorkflowState {
  const isThere = former === state.copy || state.copyHistory.some(({ content }) => content === former)
  if (isThere || former.trim() === '') return state
  return { ...state, copyHistory: historyWith(state, { id: crypto.randomUUID(), text: former }) }
}
