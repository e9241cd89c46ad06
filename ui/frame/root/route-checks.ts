/*
 * Turns the raw search record of a URL into the typed parameters of one route. Each check picks
 * the fields it knows and sets a refused one to undefined instead of throwing, so a bad link still
 * opens its screen. `routes.tsx` passes these functions as `validateSearch`, and their return
 * types are what the screens read.
 */
import { isWhole, type PlainRecord } from '#common/checks.ts'
import { isContextCategoryId } from '#common/context-categories.ts'
import type { ContextTarget } from '../context/editor.ts'

/** Validates the parameters in a route's URL. Invalid values are dropped silently. */

const oneOf = <const Value extends string>(values: readonly Value[], value: unknown): Value | undefined =>
  values.find(each => each === value)
const text = (value: unknown) => (typeof value === 'string' ? value : undefined)
/**
 * Longer text is dropped whole, not cut: 160 characters stay, 161 give undefined.
 */
const shortText = (value: unknown) => (typeof value === 'string' && value.length <= 160 ? value : undefined)

export const industrySearch = ({ mode }: PlainRecord): { mode?: 'reference' | 'hooks' | 'idea' } => ({
  mode: oneOf(['reference', 'hooks', 'idea'], mode),
})

export const myContextSearch = ({ category, section, tab }: PlainRecord): ContextTarget => ({
  category: isContextCategoryId(category) ? category : undefined,
  section: oneOf(['memory'], section),
  tab: oneOf(['images'], tab),
})

type CompanionSearch = { topic?: string; batch?: string; diagnosis?: string; insight?: number }

/**
 * The fields are judged one by one: with `insight` 6 and a valid `topic`, the topic stays.
 */
export const companionSearch = ({ topic, batch, diagnosis, insight }: PlainRecord): CompanionSearch => ({
  topic: shortText(topic),
  batch: shortText(batch),
  diagnosis: shortText(diagnosis),
  insight: isWhole(insight, 0, 5) ? insight : undefined,
})

type GrowthSearch = {
  article?: string
  account?: string
  from?: 'console' | 'accounts' | 'account' | 'articles'
}

export const growthSearch = ({ article, account, from }: PlainRecord): GrowthSearch => ({
  article: text(article),
  account: text(account),
  from: oneOf(['console', 'accounts', 'account', 'articles'], from),
})
