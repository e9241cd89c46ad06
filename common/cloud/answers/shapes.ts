import { isRecord } from '../../checks.ts'
import { Failure } from '../../failure.ts'

/** Takes a cloud answer as it came and gives it in the form that the program works with, or fails. */
export type Reader<Answer> = (answer: unknown) => Answer

/**
 * What is asked of an answer where it arrives: the members that are read without a look, and no more. Members that a
 * shape doesn't name pass as they are, so the cloud can grow.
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

/** An answer that is not examined: only the compiler knows its type. */
export const trusted =
  <Answer>(): Reader<Answer> =>
  answer =>
    answer as Answer

/**
 * The answer, if it has the shape. A broken one counts as no answer (status 0), so that a paid order stays unclear and
 * is looked up by its key.
 */
export const shaped =
  <Answer>(shape: Shape): Reader<Answer> =>
  answer => {
    if (shape(answer)) return answer as Answer
    throw new Failure('云端返回的内容不完整，请稍后重试', { status: 0, code: 'BROKEN_ANSWER' })
  }

/** The rows of a list that have the shape: a broken row costs itself, never the list. */
export const checkedRows = <Row>(rows: unknown, shape: Shape): Row[] =>
  shaped<Row[]>(Array.isArray)(rows).filter(row => shape(row))
