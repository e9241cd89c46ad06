import { hasControlCharacters, isFilledText, isNumberWithin, isRecord, isWhole, matches } from '../checks.ts'

/** Judges one value of a body or a query and repairs nothing. Bounds are always `least, most`, ends included. */
export type Check = (value: unknown) => boolean
/** A check that also tells the compiler what passes it. */
export type Guard<Value> = (value: unknown) => value is Value

/** What the compiler knows of a value that has passed a check. */
export type Passed<Rule> = Rule extends (value: unknown) => value is infer Value ? Value : unknown

type Members = Readonly<Record<string, Check>>
type RecordOf<Needed extends Members, Optional extends Members> = {
  -readonly [Name in keyof Needed]: Passed<Needed[Name]>
} & {
  -readonly [Name in keyof Optional as string extends Name ? never : Name]?: Passed<Optional[Name]>
}

/** Passes everything: the cloud judges it, and only the compiler holds the sender to this type. */
export const unchecked =
  <Value>(): Guard<Value> =>
  (value): value is Value =>
    true

/** A record of these members and no other; those of `optional` may be missing. */
export function exactly<const Needed extends Members, const Optional extends Members = Record<never, Check>>(
  needed: Needed,
  optional?: Optional,
): Guard<RecordOf<Needed, Optional>> {
  const names = Object.keys(needed)
  const checks = new Map(Object.entries(needed))
  // JSON leaves out members that are undefined, so they are as good as missing.
  for (const [name, check] of Object.entries(optional ?? {}))
    checks.set(name, value => value === undefined || check(value))
  return (value): value is RecordOf<Needed, Optional> =>
    isRecord(value) &&
    names.every(name => Object.hasOwn(value, name)) &&
    Object.keys(value).every(name => checks.get(name)?.(value[name]))
}

/** A record that may have these members, each of them or none, and no other. */
export const only = <const Optional extends Members>(members: Optional) => exactly({}, members)

/** A record of at most `most` members with names of the sender's choice. */
export const recordOf =
  <Rule extends Check>(check: Rule, most: number): Guard<Record<string, Passed<Rule>>> =>
  (value): value is Record<string, Passed<Rule>> => {
    if (!isRecord(value)) return false
    const values = Object.values(value)
    return values.length <= most && values.every(member => check(member))
  }

export const list =
  <Rule extends Check>(check: Rule, least: number, most: number): Guard<readonly Passed<Rule>[]> =>
  (value): value is readonly Passed<Rule>[] =>
    Array.isArray(value) &&
    value.length >= least &&
    value.length <= most &&
    // Copied because `every` passes over the holes of a list, which are sent as null.
    [...value].every(entry => check(entry))

export const oneOf = <const Value>(...values: readonly Value[]): Guard<Value> => {
  const allowed = new Set<unknown>(values)
  return (value): value is Value => allowed.has(value)
}

export const anything: Check = () => true

export const flag = oneOf(true, false)

export const text =
  (least = 0, most = Number.POSITIVE_INFINITY): Guard<string> =>
  (value): value is string =>
    typeof value === 'string' && value.length >= least && value.length <= most

/** Text that is not blank. */
export const filledText =
  (most: number): Guard<string> =>
  (value): value is string =>
    isFilledText(value, most)

/** Text without control characters, as it is typed into a search field. */
export const searchText =
  (most: number): Guard<string> =>
  (value): value is string =>
    typeof value === 'string' && value.length <= most && !hasControlCharacters(value)

export const like: (pattern: RegExp) => Guard<string> = matches

/** A whole number written in decimal digits, at most `figures` of them. */
export const digits =
  (least: number, most: number, figures = Number.POSITIVE_INFINITY): Guard<string> =>
  (value): value is string =>
    typeof value === 'string' &&
    value.length <= figures &&
    /^[0-9]+$/.test(value) &&
    Number(value) >= least &&
    Number(value) <= most

export const number =
  (least: number, most = Number.MAX_VALUE): Guard<number> =>
  (value): value is number =>
    isNumberWithin(value, least, most)

export const whole =
  (least = 0, most = Number.MAX_SAFE_INTEGER): Guard<number> =>
  (value): value is number =>
    isWhole(value, least, most)
