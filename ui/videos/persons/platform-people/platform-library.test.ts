/*
 * Checks the paging, the delayed country filter and the dropping of late answers in the platform
 * library, with a mocked query and fake timers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PlatformPortrait, PlatformPortraitFilters, PlatformPortraitPage } from '#common/creation/persons.ts'
import { createPlatformLibrary } from './platform-library.ts'

const person = (id: string, name = id) => ({ id, name }) as PlatformPortrait
/**
 * Says that more is to come whatever the items are, so the tests can ask for a next page.
 */
const page = (...items: PlatformPortrait[]): PlatformPortraitPage => ({ items, total: 9, has_more: true })
const ask = vi.fn(async (_: PlatformPortraitFilters) => page())
/**
 * Moves no time forward but lets pending promise callbacks run, so an answer reaches the store
 * before it is read.
 */
const settled = () => vi.advanceTimersByTimeAsync(0)

beforeEach(() => {
  vi.useFakeTimers()
  ask.mockReset()
})
afterEach(() => void vi.useRealTimers())

test('a person who comes again with the next page keeps the place, and a failed page can be asked for again', async () => {
  const library = createPlatformLibrary(ask)
  ask.mockResolvedValueOnce(page(person('a'), person('b')))
  library.open()
  await settled()
  ask.mockRejectedValueOnce(new Error('网络连接中断'))
  library.more()
  await settled()
  expect(library.store.read()).toMatchObject({ error: '网络连接中断', people: [{ id: 'a' }, { id: 'b' }] })
  ask.mockResolvedValueOnce(page(person('c'), person('a', '新名')))
  await library.reload()
  // `more` had already raised the page to 2 before the failure, so `reload` repeats that page and
  // neither skips it nor starts over.
  expect(ask.mock.lastCall?.[0].page).toBe(2)
  expect(library.store.read().people).toEqual([person('a', '新名'), person('b'), person('c')])
})

test('a country is asked for when the typing has stopped, and only when it is another one', async () => {
  const library = createPlatformLibrary(ask)
  ask.mockResolvedValue(page())
  // Each call cancels the timer of the one before, and the last text equals the country already in
  // use, so no timer is left and nothing is asked.
  for (const typed of ['日', '日本', '中国']) library.typeCountry(typed)
  await vi.advanceTimersByTimeAsync(1000)
  expect(ask).not.toHaveBeenCalled()
  // The leading space is trimmed before comparing and asking. The delay is 350 ms, hence silence
  // at 349 and a single query one millisecond later.
  library.typeCountry(' 日本')
  await vi.advanceTimersByTimeAsync(349)
  expect(ask).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(ask.mock.calls).toMatchObject([[{ page: 1, country: '日本' }]])
})

test('an answer to an earlier question is dropped', async () => {
  const library = createPlatformLibrary(ask)
  let late = (_: PlatformPortraitPage) => {}
  ask.mockImplementationOnce(
    () =>
      new Promise(resolve => {
        // Keeps the resolver, so that the first query can be answered after the second one has
        // finished.
        late = resolve
      }),
  )
  library.open()
  ask.mockResolvedValueOnce(page(person('a')))
  library.setGender('女')
  await settled()
  late(page(person('b')))
  await settled()
  expect(library.store.read()).toMatchObject({ people: [{ id: 'a' }], loading: false })
})
