/*
 * Runs the watcher twice under fake timers, without and then with `fresh`, over the same four
 * media, and collects the ids it reports.
 */
import { expect, test, vi } from 'vitest'
import { watchMediaUrls } from './watch-media-urls.ts'

test('media get an address once, or are kept playable for as long as the screen is there', async () => {
  vi.useFakeTimers()
  const items = [{ id: 'new' }, { id: 'known', url: 'x' }, { id: 'old', expires_at: 1 }, { id: 'broken' }]
  const fetchMedia = async (id: string) => (id === 'broken' ? Promise.reject(new Error('x')) : { url: id })
  for (const fresh of [false, true]) {
    const told: string[] = []
    const page = new EventTarget()
    const stop = watchMediaUrls(
      () => items,
      fetchMedia,
      id => told.push(id),
      fresh,
      page,
    )
    const once = fresh ? ['new', 'known'] : ['new']
    await vi.advanceTimersByTimeAsync(239_000)
    expect(told).toEqual(once)
    page.dispatchEvent(new Event('focus'))
    await vi.advanceTimersByTimeAsync(1000)
    expect(told).toEqual(fresh ? [...once, ...once, ...once] : once)
    // With `fresh` this focus starts fetches that stop() overtakes before they answer. The count
    // stays at 6: two ids each from the start, the first focus and the timer at 240 s.
    page.dispatchEvent(new Event('focus'))
    stop()
    await vi.advanceTimersByTimeAsync(300_000)
    expect(told).toHaveLength(fresh ? 6 : 1)
  }
  vi.useRealTimers()
})
