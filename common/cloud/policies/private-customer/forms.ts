import {
  type Check,
  digits,
  exactly,
  filledText,
  type Guard,
  like,
  list,
  only,
  type Passed,
  recordOf,
  searchText,
  text,
  whole,
} from '../../request-checks.ts'
import { bare, type CloudMethod, type RequestRule } from '../../request-rows.ts'

/** Value checks that several of the console's requests share. */

/**
 * The requests of one subject. Paths are relative to `consoleRoot`. Answers are `trusted`, because the console's page
 * doesn't load these rows and so can't run their readers.
 */
export type ConsoleRows = Readonly<Record<`${CloudMethod} /${string}`, RequestRule>>

export const id = like(/^[0-9a-f]{32}$/)
export const revision = like(/^[0-9a-f]{64}$/)
export const optionalId: Guard<string> = (value): value is string => value === '' || id(value)

const lastSecond = 4_102_444_799
export const second = digits(0, lastSecond, 10)
export const secondNumber = whole(0, lastSecond)

/** An integer, not limited to the safe range. */
export const integer =
  (least: number): Guard<number> =>
  (value): value is number =>
    Number.isInteger(value) && Number(value) >= least

export const search = { q: searchText(100) }
export const paging = { offset: digits(0, 100_000, 6), limit: digits(1, 100, 3) }
export const pagingNumbers = { offset: whole(0, 100_000), limit: whole(1, 100) }

export const distinct =
  <Rule extends Check>(check: Rule): Guard<Passed<Rule>> =>
  (value): value is Passed<Rule> =>
    check(value) && Array.isArray(value) && new Set(value).size === value.length
/** All checks must pass. The type is that of the first. */
export const both =
  <First extends Check>(...checks: [First, ...Check[]]): Guard<Passed<First>> =>
  (value): value is Passed<First> =>
    checks.every(check => check(value))
export const either =
  <Rules extends readonly Check[]>(...checks: Rules): Guard<Passed<Rules[number]>> =>
  (value): value is Passed<Rules[number]> =>
    checks.some(check => check(value))

export const idList = (least: number, most: number) => distinct(list(id, least, most))
/** A record of versions by id. */
export const versions = (most: number, latest?: number) =>
  both(recordOf(whole(1, latest), most), value => {
    const names = Object.keys(value as object)
    return names.length > 0 && names.every(id)
  })

/** Without a pattern for the whole text, which would overflow the regex engine's stack on megabytes. */
export const base64 =
  (most: number): Guard<string> =>
  (value): value is string => {
    if (typeof value !== 'string' || value.length < 4 || value.length > most) return false
    const letters = value.endsWith('==') ? value.slice(0, -2) : value.endsWith('=') ? value.slice(0, -1) : value
    return !/[^A-Za-z0-9+/]/.test(letters)
  }
/** The longest base64 text for each file size. */
export const encoded = { '5 MiB': 6_990_508, '10 MiB': 13_981_016, '20 MiB': 27_962_028, '25 MiB': 34_952_536 }

export const fileName = (...endings: string[]): Guard<string> => {
  const ends = new RegExp(`\\.(?:${endings.join('|')})$`, 'i')
  return (value): value is string =>
    text(1, 160)(value) && !/[/\\\0]/.test(value as string) && ends.test(value as string)
}

export const version = whole(1)
export const named = (most: number) => filledText(most)

const condition = exactly({
  field: text(0, 100),
  op: like(/^(?:eq|neq|contain|not_contain|exist|not_exist|range|gt|lt)$/),
  value: either(
    value => typeof value === 'boolean',
    text(0, 2000),
    Number.isFinite,
    list(either(text(0, 100), Number.isFinite), 0, 100),
  ),
})
/** The filter of customer searches and exports. */
export const customerFilter = { q: text(0, 100), conditions: list(condition, 0, 20) }
export const validCustomerFilter = exactly(customerFilter)

/** A request without a body whose query may have these parameters, each at most once. */
export const parameters = (members: Record<string, Check>) =>
  ({ ...bare, query: only(members) }) as const satisfies RequestRule
/** The same with required parameters. */
export const withParameters = (needed: Record<string, Check>, more: Record<string, Check> = {}) =>
  ({ ...bare, query: exactly(needed, more) }) as const satisfies RequestRule
// The return types are explicit: otherwise `Body` would be inferred from the rule.
/** A request that must not be repeated: it needs an idempotency key. */
export const once = <Body extends Check | 'none'>(body: Body): { key: 'required'; body: Body } => ({
  key: 'required',
  body,
})
/** An update. Its body names the version that it is based on. */
export const change = <Body extends Check | 'none'>(body: Body): { key: 'none'; body: Body } => ({ key: 'none', body })
