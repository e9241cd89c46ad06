import {
  hasControlCharacters,
  isFilledText,
  isNumberWithin,
  isRecord,
  isWhole,
  matches,
  type PlainRecord,
} from '../../checks.ts'

/** Judges one value of a body or a query and repairs nothing. Bounds are always `least, most`, ends included. */
export type Check = (value: unknown) => boolean

type Members = Readonly<Record<string, Check>>

/** A record of these members and no other; those of `optional` may be missing. */
export function exactly(needed: Members, optional: Members = {}) {
  const names = Object.keys(needed)
  const checks = new Map(Object.entries(needed))
  // JSON leaves out members that are undefined, so they are as good as missing.
  for (const [name, check] of Object.entries(optional)) checks.set(name, value => value === undefined || check(value))
  return (value: unknown): value is PlainRecord =>
    isRecord(value) &&
    names.every(name => Object.hasOwn(value, name)) &&
    Object.keys(value).every(name => checks.get(name)?.(value[name]))
}

/** A record that may have these members, each of them or none, and no other. */
export const only = (members: Members): Check => exactly({}, members)

/** A record of at most `most` members with names of the sender's choice. */
export const recordOf =
  (check: Check, most: number): Check =>
  value => {
    if (!isRecord(value)) return false
    const values = Object.values(value)
    return values.length <= most && values.every(member => check(member))
  }

export const list =
  (check: Check, least: number, most: number): Check =>
  value =>
    Array.isArray(value) &&
    value.length >= least &&
    value.length <= most &&
    // Copied because `every` passes over the holes of a list, which are sent as null.
    [...value].every(entry => check(entry))

export const oneOf = (...values: readonly unknown[]): Check => {
  const allowed = new Set(values)
  return value => allowed.has(value)
}

export const anything: Check = () => true

export const flag = oneOf(true, false)

export const text =
  (least = 0, most = Number.POSITIVE_INFINITY): Check =>
  value =>
    typeof value === 'string' && value.length >= least && value.length <= most

/** Text that is not blank. */
export const filledText =
  (most: number): Check =>
  value =>
    isFilledText(value, most)

/** Text without control characters, as it is typed into a search field. */
export const searchText =
  (most: number): Check =>
  value =>
    typeof value === 'string' && value.length <= most && !hasControlCharacters(value)

export const like: (pattern: RegExp) => Check = matches

/** A whole number written in decimal digits, at most `figures` of them. */
export const digits =
  (least: number, most: number, figures = Number.POSITIVE_INFINITY): Check =>
  value =>
    typeof value === 'string' &&
    value.length <= figures &&
    /^[0-9]+$/.test(value) &&
    Number(value) >= least &&
    Number(value) <= most

export const number =
  (least: number, most = Number.MAX_VALUE): Check =>
  value =>
    isNumberWithin(value, least, most)

export const whole =
  (least = 0, most = Number.MAX_SAFE_INTEGER): Check =>
  value =>
    isWhole(value, least, most)
