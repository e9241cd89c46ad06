/*
 * Changes two things on a stored account: its profile texts and its list of past articles typed in
 * by hand. Both operations check the given values before they open store.update, then look up the
 * account and change it in place inside the update. Refusals are thrown as a Failure with a
 * sentence for the user. For the article list, checks that need the stored account run inside the
 * update, ahead of the assignment.
 */
import { randomUUID } from 'node:crypto'
import { accountFields, type ManualArticle } from '#common/articles/records.ts'
import { safeUrl } from '#common/articles/validate.ts'
import { hasOnly, isFilledText, isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import type { Operations } from '../calls.ts'
import { type GrowthStoreData, isGrowthKey, type StoredAccount } from '../store/records.ts'

const MOST_PROFILE = 3000
/**
 * The sentence thrown in `manual` names this number, so the two must change together.
 */
const MOST_ENTRIES = 100
const MOST_ENTRY_TITLE = 200
const MOST_SUMMARY = 20_000
const MOST_AUTHOR = 100
const MOST_URL = 4096

/**
 * Zero and false count as given; only undefined, null and blank text don't.
 */
const isGiven = (value: unknown) =>
  value !== undefined && value !== null && !(typeof value === 'string' && value.trim() === '')

/**
 * Leaving the field out is fine, but null is refused.
 */
const isOptionalText = (value: unknown, most: number) =>
  value === undefined || (typeof value === 'string' && value.length <= most)

const textOf = (value: unknown) => (isGiven(value) ? String(value) : '')

/** A count as the user typed it; null where there is none. */
function countOf(value: unknown): number | null {
  if (!isGiven(value)) return null
  // Other types become NaN, so that true isn't read as 1. The text '12' gives 12, and blank text
  // has already returned null.
  const count = typeof value === 'number' || typeof value === 'string' ? Number(value) : Number.NaN
  if (!isWhole(count)) throw new Failure('文章数据须为非负整数')
  return count
}

/**
 * Turns one typed entry into a stored row or throws. An entry that isn't a record is treated as
 * empty and fails at the title instead of breaking the destructuring. A row without an id gets a
 * random one, a long address is cut to MOST_URL, and the summary falls back to `content`.
 */
function manualArticle(entry: unknown, now: number): ManualArticle {
  const { id, title, url, summary, content, author, publishedAt, reads, ...counts } = isRecord(entry)
    ? entry
    : ({} as PlainRecord)
  if (
    !isFilledText(title, MOST_ENTRY_TITLE) ||
    !isOptionalText(summary, MOST_SUMMARY) ||
    !isOptionalText(author, MOST_AUTHOR)
  )
    throw new Failure('请填写有效的文章标题、摘要与作者')
  if (isGiven(url) && !safeUrl(url)) throw new Failure('文章链接须为HTTPS地址')
  const readings = countOf(reads)
  // Zero readings are valid; only a missing count is refused. The three counts below may be
  // missing and are then stored as null.
  if (readings === null) throw new Failure('请填写阅读量')
  const [likes, watching, comments] = [counts.likes, counts.watching, counts.comments].map(countOf)
  if (typeof publishedAt !== 'string' || Number.isNaN(Date.parse(publishedAt))) throw new Failure('请填写有效发布时间')
  return {
    id: isGiven(id) ? String(id) : randomUUID(),
    title,
    url: textOf(url).slice(0, MOST_URL),
    summary: textOf(summary ?? content).slice(0, MOST_SUMMARY),
    author: textOf(author),
    publishedAt,
    reads: readings,
    likes: likes ?? null,
    watching: watching ?? null,
    comments: comments ?? null,
    source: 'manual',
    recordedAt: now,
  }
}

/**
 * Returns the row inside `data`, not a copy, so callers can change the account through it. The
 * sentence is what the user sees when there is no such account.
 */
function accountOf(data: GrowthStoreData, accountId: unknown, sentence: string): StoredAccount {
  const account = data.accounts.find(row => row.accountId === accountId)
  if (!account) throw new Failure(sentence)
  return account
}

/**
 * Guards the Object.assign in `account`: just the listed fields may be overwritten, and only with
 * text of limited length.
 */
const isProfile = (patch: unknown): patch is Record<string, string> =>
  hasOnly(patch, accountFields) &&
  Object.values(patch).every(text => typeof text === 'string' && text.length <= MOST_PROFILE)

export const accountOperations = {
  async account({ store, given: { accountId, patch } }) {
    if (!isProfile(patch)) throw new Failure('公众号设置无效')
    return store.update(data => {
      Object.assign(accountOf(data, accountId, '请选择公众号'), patch, { updatedAt: Date.now() })
      return { saved: true }
    })
  },

  /** Replaces the list of past articles. Rows with an id must be of this account already. */
  async manual({ store, given: { accountId, entries } }) {
    if (!Array.isArray(entries) || entries.length < 1 || entries.length > MOST_ENTRIES)
      throw new Failure('请填写1至100篇文章')
    const now = Date.now()
    // Must run before the next line: it rejects entries that aren't records, and `entry.id` would
    // throw a TypeError on null.
    const rows = entries.map(entry => manualArticle(entry, now))
    // Holds the ids that the caller sent, without the random ones of new rows, which the account
    // can't know yet.
    const given = new Set(entries.filter(entry => isGiven(entry.id)).map(entry => String(entry.id)))
    return store.update(data => {
      const account = accountOf(data, accountId, '请先选择公众号')
      // Repeated ids make the set smaller than the list: a, a, b gives 2 against 3 rows.
      if (!rows.every(({ id }) => isGrowthKey(id)) || new Set(rows.map(({ id }) => id)).size < rows.length)
        throw new Failure('文章条目重复或无效')
      // An account without a list yet has an empty set here, so its first rows must come without
      // ids.
      const own = new Set(account.manualArticles?.map(({ id }) => id))
      if ([...given].some(id => !own.has(id))) throw new Failure('文章不属于当前公众号')
      // The whole list is replaced, so a stored row that the caller leaves out is gone.
      Object.assign(account, { manualArticles: rows, updatedAt: now })
      return { saved: rows.length }
    })
  },
} satisfies Partial<Operations>
