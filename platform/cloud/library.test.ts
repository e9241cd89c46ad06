/*
 * Tests the content library, the searches and the transcriptions through the cloud's HTTP routes.
 * The cloud comes from the fixture, and each asker is bound to one user's token, so one test can
 * act as two users. Jobs are started by POST, then `here.pass` is called, and then the result is
 * read.
 */
import { expect, test } from 'vitest'
import { libraryCopies } from './catalog/library/copies.ts'
import { cloudForEachTest } from './fixture.ts'

const here = cloudForEachTest()
const asker = (token: string) => async (method: string, path: string, body?: unknown, key?: string) =>
  (await here.ask(method, `/v1/${path}`, { token, body, key })).value

test('the library has no two titles alike, filters, and keeps favourites by user', async () => {
  const [ask, other] = [asker(here.signIn()), asker(here.signIn('13800138001'))]
  const industries: { count: number }[] = await ask('GET', 'library/industries')
  // These add up to 130 + 5 × 30 = 280, the number of different titles expected below.
  expect(industries.map(({ count }) => count)).toEqual([130, 30, 30, 30, 30, 30])
  expect(new Set(libraryCopies.map(({ summary }) => summary.title)).size).toBe(280)

  const total = async (query: string) => (await ask('GET', `library/items?${encodeURI(query)}`)).total
  expect(await total('keyword=牛骨')).toBeGreaterThan(0)
  expect(await total('keyword=牛骨&keyword_scope=title')).toBe(0)
  expect(await total('industry_id=pets&opc=true')).toBeLessThan(30)
  // Skipping 100 of the 130 catering items leaves a last page of 30, although the limit is 100.
  const { items } = await ask('GET', 'library/items?industry_id=catering&limit=100&offset=100')
  expect(items).toHaveLength(30)

  await ask('POST', `library/items/${items[0].id}/favorite`, { favorite: true })
  expect((await ask('GET', 'library/favorites')).items).toEqual([{ ...items[0], favorite: true }])
  expect((await other('GET', 'library/favorites')).total).toBe(0)
})

test('a search is made once per key, goes on once, and its videos say what their titles say', async () => {
  const ask = asker(here.signIn())
  const search = async (key: string, more = {}) => {
    await ask('POST', 'discovery/searches', { keyword: '花店', ...more }, key)
    here.pass(5000)
    return ask('GET', `discovery/searches/by-key/${key}`)
  }
  const first = await search('search-one')
  // The same key must give the first search again, not a new one; the job count at the end proves
  // it, with two discovery jobs after three POSTs.
  expect(await search('search-one')).toEqual(first)
  const second = await search('search-two', { after_id: first.id })
  const videos = [...first.result.items, ...second.result.items]
  expect([first.result.has_more, second.result.has_more]).toEqual([true, false])
  expect(new Set(videos.map(({ title }) => title).filter(title => title.includes('花店'))).size).toBe(24)
  expect(await ask('GET', 'discovery/searches/history?limit=10')).toEqual({ items: ['花店'] })

  const link = { url: `https://douyin.com/video/${videos[20].source_id}/` }
  const { id, status } = await ask('POST', 'copy/transcriptions', link)
  expect(status).toBe('running')
  here.pass(5000)
  // Asking for the same link again returns the job of the first request, now with its transcript.
  expect(await ask('POST', 'copy/transcriptions', link)).toMatchObject({
    id,
    transcript: expect.stringContaining(videos[20].title),
  })
  expect(here.cloud.counts.jobsByKind).toEqual({ discovery: 2, transcription: 1 })
})
