import { recordKinds } from '../../../console/records.ts'
import type { RequestRule } from '../../allow-list/rows.ts'
import {
  type Check,
  digits,
  exactly,
  filledText,
  like,
  list,
  only,
  recordOf,
  searchText,
  text,
  whole,
} from '../../allow-list/rules.ts'

/** The value forms that the console's requests share. */

/** Rows of one subject, with paths below the console's own. `<kind>` stands for any kind of record. */
export type ConsoleRows = Readonly<Record<`${'GET' | 'POST' | 'PUT' | 'DELETE'} /${string}`, RequestRule>>

export const kinds = recordKinds.join('|')
/** The whole query of a deletion. */
export const ofVersion = '?version=<[1-9][0-9]{0,8}>'

export const id = like(/^[0-9a-f]{32}$/)
export const revision = like(/^[0-9a-f]{64}$/)
export const optionalId: Check = value => value === '' || id(value)

const lastSecond = 4_102_444_799
export const second = digits(0, lastSecond, 10)
export const secondNumber = whole(0, lastSecond)

/** A number without a fraction, of any size. */
export const integer =
  (least: number): Check =>
  value =>
    Number.isInteger(value) && Number(value) >= least

export const search = { q: searchText(100) }
export const paging = { offset: digits(0, 100_000, 6), limit: digits(1, 100, 3) }
export const pagingNumbers = { offset: whole(0, 100_000), limit: whole(1, 100) }

export const distinct =
  (check: Check): Check =>
  value =>
    check(value) && Array.isArray(value) && new Set(value).size === value.length
export const both =
  (...checks: Check[]): Check =>
  value =>
    checks.every(check => check(value))
export const either =
  (...checks: Check[]): Check =>
  value =>
    checks.some(check => check(value))

export const idList = (least: number, most: number) => distinct(list(id, least, most))
/** Versions by id. */
export const versions = (most: number, latest?: number): Check =>
  both(recordOf(whole(1, latest), most), value => {
    const names = Object.keys(value as object)
    return names.length > 0 && names.every(id)
  })

/** Checked by its letters, not by a pattern for the whole: that would not bear a text of this length. */
export const base64 =
  (most: number): Check =>
  value => {
    if (typeof value !== 'string' || value.length < 4 || value.length > most) return false
    const letters = value.endsWith('==') ? value.slice(0, -2) : value.endsWith('=') ? value.slice(0, -1) : value
    return !/[^A-Za-z0-9+/]/.test(letters)
  }
/** By how much they may hold once decoded. */
export const encoded = { '5 MiB': 6_990_508, '10 MiB': 13_981_016, '20 MiB': 27_962_028, '25 MiB': 34_952_536 }

export const fileName = (...endings: string[]): Check => {
  const ends = new RegExp(`\\.(?:${endings.join('|')})$`, 'i')
  return value => text(1, 160)(value) && !/[/\\\0]/.test(value as string) && ends.test(value as string)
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
/** What customers are searched and exported by. */
export const customerFilter = { q: text(0, 100), conditions: list(condition, 0, 20) }
export const validCustomerFilter = exactly(customerFilter)

/** A query in which these names may occur, each at most once. */
export const parameters = (members: Record<string, Check>): RequestRule => ({
  key: 'none',
  body: 'none',
  query: only(members),
})
/** The same, with some that must occur. */
export const withParameters = (needed: Record<string, Check>, more: Record<string, Check> = {}): RequestRule => ({
  key: 'none',
  body: 'none',
  query: exactly(needed, more),
})
/** Made only once, under its key. */
export const once = (body: Check | 'none'): RequestRule => ({ key: 'required', body })
/** A change that names the version it was based on. */
export const change = (body: Check | 'none'): RequestRule => ({ key: 'none', body })
