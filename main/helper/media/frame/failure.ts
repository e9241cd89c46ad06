import type { ToolErrorEnvelope } from '#common/agent/channel.ts'
import { hasOnly, isFilledText, isId, type PlainRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'

export type PublicError = ToolErrorEnvelope['error']

/**
 * A failure whose code and sentence may be shown to the model. Any other error, a plain `Failure` included, becomes the
 * service's general answer.
 */
export class ToolFailure extends Failure {
  declare readonly code: string

  constructor(message: string, code = 'INVALID_INPUT', status?: number) {
    super(message, { code, status })
  }

  /** The form in which the model gets it. */
  get shown(): PublicError {
    return { code: this.code, message: this.message }
  }
}

/** The result of `work`, or its failure as an answer for the tools. Never throws. */
export async function answered(work: () => Promise<unknown>, otherwise: PublicError): Promise<unknown> {
  try {
    return await work()
  } catch (error) {
    if (error instanceof ToolFailure) return { error: error.shown }
    // Logged, because the model's answer doesn't contain it.
    if (!(error instanceof Failure)) console.warn(`${otherwise.code}:`, error)
    return { error: otherwise }
  }
}

/** Validates a model's input, with the sentences of one service. */
export function inputRules({ record, id }: { record: string; id: string }) {
  return {
    /** Requires a record with no other members than these. */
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
