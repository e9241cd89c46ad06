import { codeOf } from '#common/failure.ts'

/** Whether a conversation's log is damaged or gone, for good: nobody can tell any more what was said there. */
export const isLogLost = (error: unknown): boolean =>
  ['session/damaged', 'session/not-found'].includes(codeOf(error) ?? '')
