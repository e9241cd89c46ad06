import {
  type ArticleHistoryRow,
  type GrowthAccount,
  type GrowthArticle,
  type GrowthWriting,
  MOST_WRITING,
  writingSwitches,
  writingTexts,
} from '#common/articles/records.ts'
import { hasOnly, isRecord, isWhole } from '#common/checks.ts'
import type { StoredTask } from '../task-records.ts'

/** The keys of the tasks whose results are in a text, newest last. They leave and come back with that text. */
type WithResults = { results: string[] }

export type StoredArticle = GrowthArticle &
  WithResults & {
    ownerId: string
    /** At most twenty, oldest first. */
    history: (ArticleHistoryRow & WithResults)[]
  }

/** The article as the page sees it. */
export function publicArticle({ ownerId, results, history, ...article }: StoredArticle): GrowthArticle {
  return article
}

export type StoredAccount = GrowthAccount & { ownerId?: string }

export type GrowthStoreData = {
  schemaVersion: 1
  ownerId: string
  accounts: StoredAccount[]
  /** Newest created first. Deleted ones stay. */
  articles: StoredArticle[]
  tasks: Record<string, StoredTask>
}

export const emptyStore = (ownerId: string): GrowthStoreData => ({
  schemaVersion: 1,
  ownerId,
  accounts: [],
  articles: [],
  tasks: {},
})

/** Rows aren't validated: a single invalid row must not make the whole store unreadable. */
export const isStoreOf = (value: unknown, ownerId: string): value is GrowthStoreData =>
  isRecord(value) &&
  value.schemaVersion === 1 &&
  value.ownerId === ownerId &&
  Array.isArray(value.accounts) &&
  Array.isArray(value.articles) &&
  value.tasks !== undefined &&
  value.tasks !== null

/** Article ids, revision ids and idempotency keys: lower-case UUIDs, or any text of the same letters and length. */
export const isGrowthKey = (value: unknown): value is string =>
  typeof value === 'string' && /^[a-f0-9-]{36}$/.test(value)

const MOST_WORDS = 100_000
const writingKeys: readonly string[] = [...writingTexts, ...writingSwitches, 'customLength']

export function isWriting(value: unknown): value is GrowthWriting {
  if (!hasOnly(value, writingKeys)) return false
  const isText = (text: unknown) => typeof text === 'string' && text.length <= MOST_WRITING
  return Object.entries(value).every(([key, setting]) => {
    if (key === 'customLength') return isWhole(setting, 1, MOST_WORDS)
    return (writingSwitches as readonly string[]).includes(key) ? typeof setting === 'boolean' : isText(setting)
  })
}
