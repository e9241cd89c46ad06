import { hasControlCharacters, isFilledText } from '#common/checks.ts'
import { MAX_KEYWORD } from './discovery.ts'

export const SEARCH_HISTORY_LIMIT = 10

export type HistoryStorage = Pick<Storage, 'getItem' | 'setItem'>

const keyOf = (userId: string | null) => `morvia-agent:industry-search-history:v1:${userId ?? 'preview'}`

const isKeyword = (entry: unknown): entry is string =>
  isFilledText(entry, MAX_KEYWORD) && entry === entry.trim() && !hasControlCharacters(entry)

const firstOf = (keywords: string[]) => [...new Set(keywords)].slice(0, SEARCH_HISTORY_LIMIT)

const normalized = (stored: unknown): string[] =>
  Array.isArray(stored) ? firstOf(stored.map(entry => typeof entry === 'string' && entry.trim()).filter(isKeyword)) : []

function write(storage: HistoryStorage, userId: string | null, keywords: string[]): string[] {
  try {
    storage.setItem(keyOf(userId), JSON.stringify(keywords))
  } catch {
    // The search works without its history, too.
  }
  return keywords
}

/** The user's searches on this machine, the newest first. A missing history starts with `seed`. */
export function readSearchHistory(storage: HistoryStorage, userId: string | null, seed = ''): string[] {
  try {
    const stored = storage.getItem(keyOf(userId))
    if (stored !== null) return normalized(JSON.parse(stored))
  } catch {
    return []
  }
  const first = normalized([seed])
  return first.length > 0 ? write(storage, userId, first) : []
}

export const rememberSearch = (storage: HistoryStorage, userId: string | null, keyword: string) =>
  write(storage, userId, normalized([keyword, ...readSearchHistory(storage, userId)]))

/** The entries of the cloud, and then of this machine, that contain the typed text. */
export const historyFor = (typed: string, cloud: readonly unknown[], stored: readonly string[]) =>
  firstOf([...cloud, ...stored].filter(isKeyword).filter(entry => entry.toLowerCase().includes(typed.toLowerCase())))
