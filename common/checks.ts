/** Strict checks of values that cross a trust boundary: only own members count, and nothing is repaired. */

export type PlainRecord = Record<string, unknown>

/** An object that is neither null nor a list. */
export function isRecord(value: unknown): value is PlainRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** A record whose members are all among `allowed`. */
export function hasOnly(value: unknown, allowed: readonly string[]): value is PlainRecord {
  return isRecord(value) && Object.keys(value).every(key => allowed.includes(key))
}

/** A record that has each of `keys` and no other member. */
export function hasExactly(value: unknown, keys: readonly string[]): value is PlainRecord {
  return hasOnly(value, keys) && keys.every(key => Object.hasOwn(value, key))
}

/** Makes a check for strings that match the pattern. */
export const matches =
  (pattern: RegExp) =>
  (value: unknown): value is string =>
    typeof value === 'string' && pattern.test(value)

/** Makes a check for membership in a fixed list. */
export const isAmong =
  <Value>(values: readonly Value[]) =>
  (value: unknown): value is Value =>
    (values as readonly unknown[]).includes(value)

/** Cloud records: 32 lower-case hexadecimal digits. */
export const isId = matches(/^[0-9a-f]{32}$/)
/** Content hashes: 64 lower-case hexadecimal digits. */
export const isHash = matches(/^[0-9a-f]{64}$/)
/** Idempotency keys: 8 to 80 letters, digits and hyphens. */
export const isKey = matches(/^[A-Za-z0-9-]{8,80}$/)

export function isWhole(value: unknown, least = 0, most = Number.MAX_SAFE_INTEGER): value is number {
  return Number.isSafeInteger(value) && (value as number) >= least && (value as number) <= most
}

export function isNumberWithin(value: unknown, least: number, most: number): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value >= least && value <= most
}

/** Length as the cloud's limits count it: UTF-16 code units. */
export const utf16Length = (text: string) => text.length
/** Length as a reader counts it: Unicode code points. */
export function codePointLength(text: string): number {
  let count = 0
  for (const _ of text) count++
  return count
}

/** Text of at most `most` UTF-16 code units that is not blank. */
export function isFilledText(value: unknown, most: number): value is string {
  return typeof value === 'string' && value.trim() !== '' && utf16Length(value) <= most
}

export const hasControlCharacters = (text: string) => /[\0-\x1f]/.test(text)

/** Text without control characters, which the cloud refuses: what is copied from a spreadsheet contains tabs. */
export const withoutControls = (typed: string) => typed.replace(/\p{Cc}/gu, ' ').trim()

/**
 * The text that a user searches for, as every search uses it. Copied names often begin or end with invisible format
 * characters, such as zero-width spaces and direction marks. Inside a name they stay: joined emoji are made with them.
 */
export const searchedText = (typed: string) => withoutControls(typed).replace(/^[\s\p{Cf}]+|[\s\p{Cf}]+$/gu, '')
