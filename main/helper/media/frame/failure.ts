import type { ToolErrorEnvelope } from '#common/agent/channel.ts'
import { Failure } from '#common/failure.ts'

export type PublicError = ToolErrorEnvelope['error']

/**
 * A failure that a service of the helper's tools raised itself: its code and sentence may reach the model.
 * Whatever else is thrown, a plain `Failure` included, becomes the service's general answer.
 */
export class ToolFailure extends Failure {
  declare readonly code: string

  constructor(message: string, code = 'INVALID_INPUT', status?: number) {
    super(message, { code, status })
  }

  /** As it is shown to the model. */
  get shown(): PublicError {
    return { code: this.code, message: this.message }
  }
}

/** The answer of `work`, or its failure in the form that the tools take. Never fails. */
export async function answered(work: () => Promise<unknown>, otherwise: PublicError): Promise<unknown> {
  try {
    return await work()
  } catch (error) {
    if (error instanceof ToolFailure) return { error: error.shown }
    // The model learns nothing of it, so this is the only trace that a fault of the program leaves.
    if (!(error instanceof Failure)) console.warn(`${otherwise.code}:`, error)
    return { error: otherwise }
  }
}
