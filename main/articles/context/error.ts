import { Failure } from '#common/failure.ts'

export type ContextCode =
  | 'INVALID_TASK'
  | 'AUTH_REQUIRED'
  | 'CANCELLED'
  | 'SCOPE_CHANGED'
  | 'SCOPE_MISMATCH'
  | 'REVISION_CONFLICT'
  | 'CONTEXT_UNAVAILABLE'
  | 'INVALID_CONTEXT'
  | 'CONTEXT_TOO_LARGE'

/** Why a task can't begin. Nothing has been stored or sent by then. */
export class ContextSnapshotError extends Failure {
  constructor(code: ContextCode, message: string, cause?: unknown) {
    super(message, { code, cause })
    this.name = 'ContextSnapshotError'
  }
}
