import { isRecord, type PlainRecord } from '../../checks.ts'
import { Failure } from '../../failure.ts'

/** An answer without the code fence that a model likes to put around it. */
export const withoutFence = (answer: unknown) =>
  String(answer)
    .trim()
    .replace(/^```(?:json)?\s*/, '')
    .replace(/\s*```$/, '')

/** The record that a model answered with. One of another kind has no members. */
export function readModelJson(text: string): PlainRecord {
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : {}
  } catch (cause) {
    throw new Failure('生成内容格式不完整，请保留当前稿件后重试', { cause })
  }
}
