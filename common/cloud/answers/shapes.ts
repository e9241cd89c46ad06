import { isRecord } from '../../checks.ts'
import { Failure } from '../../failure.ts'

/** Validates and normalises a cloud answer; throws if it is unusable. */
export type Reader<Answer> = (answer: unknown) => Answer

/**
 * A partial check of an answer: only members that the program reads without further checks. Other members pass
 * unchanged, so the cloud can add new ones.
 */
export type Shape = (value: unknown) => boolean

export const text: Shape = value => typeof value === 'string'
export const number: Shape = value => Number.isFinite(value)
export const flag: Shape = value => typeof value === 'boolean'
export const optional =
  (shape: Shape): Shape =>
  value =>
    value === undefined || value === null || shape(value)
export const listOf =
  (shape: Shape): Shape =>
  value =>
    Array.isArray(value) && value.every(row => shape(row))
export const recordOf =
  (members: Record<string, Shape>): Shape =>
  value =>
    isRecord(value) && Object.entries(members).every(([name, shape]) => shape(value[name]))

/** Accepts an answer without any check at run time; only its type is declared. */
export const trusted =
  <Answer>(): Reader<Answer> =>
  answer =>
    answer as Answer

/**
 * Omits null members at any depth. The cloud may write null for what isn't there, and a default value replaces only
 * undefined. Not for content that is saved back whole: its nulls belong to the cloud.
 */
export function withoutNulls<Value>(value: Value): Value {
  if (Array.isArray(value)) return value.map(withoutNulls) as Value
  if (!isRecord(value)) return value
  const filled = Object.entries(value).filter(([, member]) => member !== null)
  return Object.fromEntries(filled.map(([name, member]) => [name, withoutNulls(member)])) as Value
}

/** Like `trusted`, with null members omitted. Only for answers whose type has no null. */
export const sparse =
  <Answer>(): Reader<Answer> =>
  answer =>
    withoutNulls(answer) as Answer

/**
 * Returns the answer if it has this shape. A broken answer is thrown with status 0, like a lost one, so that the
 * outcome of a paid order stays unclear and is looked up by its key.
 */
export const shaped =
  <Answer>(shape: Shape): Reader<Answer> =>
  answer => {
    if (shape(answer)) return answer as Answer
    throw new Failure('云端返回的内容不完整，请稍后重试', { status: 0, code: 'BROKEN_ANSWER' })
  }

/** The valid rows of a list. A broken row is dropped without failing the whole list. */
export const checkedRows = <Row>(rows: unknown, shape: Shape): Row[] =>
  shaped<Row[]>(Array.isArray)(rows).filter(row => shape(row))
