import { isRecord } from '#common/checks.ts'
import { CloudCallError } from './request.ts'

/**
 * What a client asks of an answer where it arrives: the members that screens read, and no more. Members that a shape
 * doesn't name pass as they are, so the cloud can grow.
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

/**
 * For `.then`: the answer, if it has the shape. A broken one counts as no answer (status 0), so that a paid order
 * stays unclear and is looked up by its key.
 */
export const shaped =
  <Answer>(shape: Shape) =>
  (answer: unknown): Answer => {
    if (shape(answer)) return answer as Answer
    throw new CloudCallError({ status: 0, code: 'BROKEN_ANSWER', message: '云端返回的内容不完整，请稍后重试' })
  }

/** The rows of a list that have the shape: a broken row costs itself, never the list. */
export const soundRows = <Row>(rows: unknown, shape: Shape): Row[] =>
  shaped<Row[]>(Array.isArray)(rows).filter(row => shape(row))
