import type { ToolErrorEnvelope } from '#common/agent/channel.ts'
import { hasOnly, isFilledText, isId, type PlainRecord } from '#common/checks.ts'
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

/** The checks of what a model sends, with the sentences of one service. */
export function inputRules({ record, id }: { record: string; id: string }) {
  return {
    /** A record without other members than these. */
    record(value: unknown, members: readonly string[]): PlainRecord {
      if (!hasOnly(value, members)) throw new ToolFailure(record)
      return value
    },
    id(value: unknown): string {
      if (!isId(value)) throw new ToolFailure(id)
      return value
    },
  }
}
export type InputRules = ReturnType<typeof inputRules>

/** The trimmed text. */
export function textOf(value: unknown, most: number, sentence: string): string {
  if (!isFilledText(value, most) || value.includes('\0')) throw new ToolFailure(sentence)
  return value.trim()
}
