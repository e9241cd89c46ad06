/*
 * Checks the order of likes and the library search against a stub cloud that refuses sorted
 * queries, so that each search has to gather and sort the copies itself. The stub records the
 * queries it answers and the tests count them to tell a cached page from a new gathering. Time
 * comes from a clock object that a test can move.
 */
import { expect, test } from 'vitest'
import type { LibraryItem } from '#common/cloud/answers/discovery.ts'
import { formatLikes, sortByLikes } from './labels.ts'
import { createLibrarySearch, type LibraryQuery } from './topics.ts'

/**
 * Ids and likes both equal the index, so the list starts in ascending order and a correct result
 * has to turn it round.
 */
const copies = (count: number) =>
  Array.from({ length: count }, (_, at) => ({ id: String(at), title: '', metrics: { likes: at } }) as LibraryItem)

/** A library that can't sort its copies. `at` returns them for each request. */
function setUp(at: (request: number) => LibraryItem[]) {
  // Refused queries are thrown out before the push, so the counts below cover the gathering
  // requests alone.
  const asked: LibraryQuery[] = []
  // An object, so that a test can change the time after the search has captured it.
  const clock = { now: 0 }
  const library = createLibrarySearch(
    {
      libraryIndustries: async () => [{ id: 'diy', name: ' DIY ', count: 1 }],
      async libraryItems(query) {
        // The refusal is wrapped in a longer message, because the search looks for the phrase
        // inside the text and does not compare the whole.
        if (query.sort) throw new Error("Error invoking remote method 'cloud': Error: 不允许的云端请求")
        const { offset = 0, limit = 0 } = query
        // push returns the new length, so the request number starts at 1.
        const all = at(asked.push(query))
        return { items: all.slice(offset, offset + limit), total: all.length, limit, offset }
      },
    },
    () => clock.now,
  )
  return { ...library, asked, clock }
}

test('the order of likes: labels count, the uncounted come last, only the unliked go by date', () => {
  const order = [
    { likes: '1.2w' },
    { likes: '3千' },
    { likes: '', likesCount: 5, publishedAt: 1 },
    { likes: '', likesCount: 5, publishedAt: 2 },
    { likes: '', likesCount: 0, publishedAt: 2 },
    { likes: '', likesCount: 0, publishedAt: 1 },
    { likes: '未采集', likesCount: null },
  ]
  // The two copies with 5 likes go in with the older first and must stay so, while the two with 0
  // go in with the older first and must swap.
  expect(sortByLikes([6, 5, 2, 1, 4, 3, 0].flatMap(at => order[at] ?? []))).toEqual(order)
  expect([10_000, 9990, 999, null].map(formatLikes)).toEqual(['1.00w', '9.99k', '999', '未采集'])
})

test('what was gathered serves the further pages of the same search, for a minute', async () => {
  const { searchLibraryTopics, asked, clock } = setUp(() => copies(130))
  const first = await searchLibraryTopics({ industry_id: 'a' })
  const second = await searchLibraryTopics(first.query, first.nextOffset)
  // Sorted likes run from 129 down. The first page of 24 ends at 106, so the second starts at 105
  // and the next offset is 48.
  expect([first.items[0]?.likesCount, second.items[0]?.likesCount, second.nextOffset]).toEqual([129, 105, 48])
  // 130 copies at 100 a request take two requests, and the second page adds none.
  expect(asked).toHaveLength(2)
  await searchLibraryTopics(first.query)
  // A search from offset 0 gathers afresh even while the cache is valid.
  expect(asked).toHaveLength(4)
  // The list was kept until 60,000 and the limit is exclusive, so this very moment is too late.
  // Another industry misses the cache as well, which makes two gatherings of two requests.
  clock.now = 60_000
  await searchLibraryTopics(first.query, 24)
  await searchLibraryTopics({ industry_id: 'b' }, 24)
  expect(asked).toHaveLength(8)
})

// Growth shows as a total of 131 and then 132. In the moved library the total stays 130, but the
// second request returns ids 29 to 0 again, so only the check for duplicate ids notices.
test.each([
  ['is too large', () => copies(10_001), '文案库内容较多', 1],
  ['grows meanwhile', (request: number) => copies(130 + request), '文案库刚刚更新', 2],
  ['moves meanwhile', (request: number) => (request > 1 ? copies(130).reverse() : copies(130)), '文案库刚刚更新', 2],
])('a library that %s is not shown', async (_, at, sentence, requests) => {
  const { searchLibraryTopics, asked } = setUp(at)
  await expect(searchLibraryTopics({})).rejects.toThrow(sentence)
  expect(asked).toHaveLength(requests)
})

test('a keyword is an industry, or else a word in titles', async () => {
  const { searchLibraryForKeyword, asked } = setUp(request => copies(request === 1 ? 1 : 0))
  // The keyword matches " DIY " because names are trimmed and lowercased before they are compared.
  expect(await searchLibraryForKeyword('diy', [])).toMatchObject({ total: 1 })
  expect(await searchLibraryForKeyword('花', [])).toBeNull()
  expect(asked).toMatchObject([{ industry_id: 'diy' }, { keyword: '花', keyword_scope: 'title' }])
})
