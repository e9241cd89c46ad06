import { hasOnly, isFilledText, isId, type PlainRecord } from '#common/checks.ts'
import { ToolFailure } from './failure.ts'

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
