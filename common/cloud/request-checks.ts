import { hasControlCharacters, isFilledText, isNumberWithin, isRecord, isWhole, matches } from '../checks.ts'

/** Checks one value of a body or a query without changing it. Bounds are always `least, most`, both inclusive. */
export type Check = (value: unknown) => boolean
/** A check that narrows the value's type. */
export type Guard<Value> = (value: unknown) => value is Value

/** The type that a check narrows to. */
export type Passed<Rule> = Rule extends (value: unknown) => value is infer Value ? Value : unknown

type Members = Readonly<Record<string, Check>>
type RecordOf<Needed extends Members, Optional extends Members> = {
  -readonly [Name in keyof Needed]: Passed<Needed[Name]>
} & {
  -readonly [Name in keyof Optional as string extends Name ? never : Name]?: Passed<Optional[Name]>
}

/** Passes everything at run time, because the cloud validates it. Only the sender's type is checked. */
export const unchecked =
  <Value>(): Guard<Value> =>
  (value): value is Value =>
    true

/** A record with exactly these members. Those in `optional` may be missing. */
export function exactly<const Needed extends Members, const Optional extends Members = Record<never, Check>>(
  needed: Needed,
  optional?: Optional,
): Guard<RecordOf<Needed, Optional>> {
  const names = Object.keys(needed)
  const checks = new Map(Object.entries(needed))
  // JSON omits undefined members, so they count as missing.
  for (const [name, check] of Object.entries(optional ?? {}))
    checks.set(name, value => value === undefined || check(value))
  return (value): value is RecordOf<Needed, Optional> =>
    isRecord(value) &&
    names.every(name => Object.hasOwn(value, name)) &&
    Object.keys(value).every(name => checks.get(name)?.(value[name]))
}

/** A record that may have any of these members, but no others. */
export const only = <const Optional extends Members>(members: Optional) => exactly({}, members)

/** A record with at most `most` members of any name. */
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
    // Copied because `every` skips the holes of a sparse array, which JSON sends as null.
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

/** Text that isn't blank. */
export const filledText =
  (most: number): Guard<string> =>
  (value): value is string =>
    isFilledText(value, most)

/** Text of a search field: without control characters. */
export const searchText =
  (most: number): Guard<string> =>
  (value): value is string =>
    typeof value === 'string' && value.length <= most && !hasControlCharacters(value)

export const like: (pattern: RegExp) => Guard<string> = matches

/** An integer as a string of at most `figures` decimal digits. */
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
