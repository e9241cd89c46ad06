import { codeOf } from '#common/failure.ts'

/** Whether a read failed because the conversation's log is damaged or missing, which no retry can mend. */
export const isLogLost = (error: unknown): boolean =>
  ['session/damaged', 'session/not-found'].includes(codeOf(error) ?? '')
