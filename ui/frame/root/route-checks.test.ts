/*
 * Feeds each search check a raw record and compares what it keeps. The rows sit on the limits: 160
 * characters pass and 161 don't, insight 5 passes and 6 doesn't.
 */
import { expect, it } from 'vitest'
import { companionSearch, growthSearch, industrySearch, myContextSearch } from './route-checks.ts'

/**
 * 32 lower-case hex digits pass as a category id; the same digits in upper case are dropped.
 */
const hex = '0123456789abcdef0123456789abcdef'

it.each([
  [industrySearch, { mode: 'hooks', other: 1 }, { mode: 'hooks' }],
  [industrySearch, { mode: 'video' }, {}],
  [
    myContextSearch,
    { category: 'other-memory', section: 'memory', tab: 'images' },
    { category: 'other-memory', section: 'memory', tab: 'images' },
  ],
  [myContextSearch, { category: hex, section: 'ip', tab: 'context' }, { category: hex }],
  [myContextSearch, { category: hex.toUpperCase() }, {}],
  [
    companionSearch,
    { topic: 'a'.repeat(160), batch: 'b', insight: 5 },
    { topic: 'a'.repeat(160), batch: 'b', insight: 5 },
  ],
  [companionSearch, { topic: 'a'.repeat(161), diagnosis: 7, insight: 6 }, {}],
  [companionSearch, { insight: 1.5 }, {}],
  [growthSearch, { article: 'a', account: 'b', from: 'account' }, { article: 'a', account: 'b', from: 'account' }],
  [growthSearch, { article: 1, from: 'home' }, {}],
])('%o keeps of %j only what it allows', (check: (search: Record<string, unknown>) => object, search, kept) => {
  // `toEqual` ignores keys that hold undefined, so `{}` matches a result whose fields were all
  // dropped.
  expect(check(search)).toEqual(kept)
})
