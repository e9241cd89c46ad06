/*
 * Drives the works list against a fake cloud, an array in memory, under a faked clock. The array
 * is read anew on each request, so a test replaces `cloud.works` to play changes made elsewhere,
 * and swaps single answers for slow or failing ones. What counts is then the state in the store or
 * the requests made. Since `saveDraft` rejects in every test, they also show that a draft that
 * can't be stored doesn't stop a load.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { WorksFile, WorksItem, WorksPage } from '#common/creation/works.ts'
import { CloudCallError } from '#ui/kit/cloud/request.ts'
import { idOf } from '../model/workflow/fixture.ts'
import { createWorksList } from './works-list.ts'

const START = 1_800_000_000_000
beforeEach(() => void vi.useFakeTimers({ now: START }))
afterEach(() => void vi.useRealTimers())

const work = (n: number): WorksItem => {
  const file: WorksFile = {
    id: idOf(`f${n}`),
    kind: 'video',
    available: true,
    created_at: 1,
    expires_at: null,
    duration: 9,
  }
  return { id: idOf(`d${n}`), title: `作品 ${n}`, created_at: 1, updated_at: 1, status: 'completed', files: [file] }
}
const works = (count: number) => Array.from({ length: count }, (_, n) => work(n))

/** The list of these works. The files of the first `saved` are on this machine. */
function listOf(cloud: { works: WorksItem[] }, saved = 0) {
  // Pages as the query asks, but ignores keyword and status, so each search matches all works. Its
  // clock runs 100 seconds ahead of the local one.
  const ask = vi.fn(async (path: string): Promise<WorksPage> => {
    const query = new URLSearchParams(path.split('?')[1])
    const from = Number(query.get('offset'))
    const items = cloud.works.slice(from, from + Number(query.get('limit')))
    return { items, total: cloud.works.length, server_time: Date.now() / 1000 + 100 }
  })
  // Fixed when the list is made; replacing `cloud.works` later doesn't change what is on disk.
  const onDisk = new Set(cloud.works.slice(0, saved).flatMap(({ files }) => files.map(({ id }) => id)))
  const list = createWorksList({
    ask,
    savedFiles: async ids => ids.filter(id => onDisk.has(id)).map(id => ({ id, path: `/${id}`, url: `file:///${id}` })),
    // Of each file, also of those that the user hasn't saved.
    ownCopies: async ids => ids.map(id => ({ id, path: `/own/${id}`, url: `file:///own/${id}` })),
    saveDraft: async () => {
      throw new Error('QuotaExceededError')
    },
    withDraftCover: item => item,
  })
  const offsets = () => ask.mock.calls.map(([path]) => new URLSearchParams(path.split('?')[1]).get('offset'))
  return { list, ask, offsets }
}

test('what is left to save is found among all works, 130 of them here', async () => {
  const { list, offsets } = listOf({ works: works(130) }, 125)
  await list.filter('completed')
  expect(list.store.read()).toMatchObject({ total: 130, works: { length: 20 }, now: START / 1000 + 100 })
  await list.showUnsaved(true)
  // One request for the plain page, then three of up to 50: after offset 100 all 130 works are
  // read, so no further one follows.
  expect(offsets()).toEqual(['0', '0', '50', '100'])
  expect(list.store.read().total).toBe(5)
  expect(list.store.read().works.map(({ title }) => title)).toEqual([125, 126, 127, 128, 129].map(n => `作品 ${n}`))
  // Copies exist for each file here, but are looked up only for the five works shown.
  expect(list.store.read().copies.size).toBe(5)
  await list.filter('all')
  expect(list.store.read()).toMatchObject({ total: 130, unsaved: false })
})

test('a slow answer to an earlier question changes nothing', async () => {
  const { list, ask } = listOf({ works: works(30) })
  let answer = (_: WorksPage) => {}
  ask.mockImplementationOnce(() => new Promise(resolve => (answer = resolve)))
  const first = list.search('慢')
  // Lets the first search get to its request, so that it takes the answer held back above.
  await vi.advanceTimersByTimeAsync(0)
  await list.search(' 茶 ')
  // Arrives after the newer search has finished; accepting it would empty the list and set the
  // total to 0.
  answer({ items: [], total: 0, server_time: 1 })
  await first
  expect(list.store.read()).toMatchObject({ keyword: '茶', total: 30, loading: false })
})

test('a work that was retried can’t be retried again while the list can’t be reloaded', async () => {
  const failed = { ...work(1), status: 'failed', retryable: true } as const
  const { list, ask } = listOf({ works: [work(0), failed] })
  await list.refresh()
  ask.mockRejectedValueOnce(new CloudCallError({ status: 503, message: '服务繁忙' }))
  await list.retried(failed.id)
  // `retried` changes the work before it loads, and a failed load leaves the works as they are.
  expect(list.store.read().works).toEqual([work(0), { ...failed, retryable: false }])
  await list.refresh()
  expect(list.store.read().works).toEqual([work(0), failed])
})

test('when the last page runs empty, the one before it is shown', async () => {
  const cloud = { works: works(21) }
  const { list } = listOf(cloud)
  await list.turnTo(2)
  expect(list.store.read().works).toHaveLength(1)
  cloud.works = works(20)
  // The 20 works left fill exactly one page, so the offset drops from 20 to 0 before anything is
  // requested.
  await list.remove(work(20).id)
  expect(list.store.read()).toMatchObject({ offset: 0, total: 20, works: { length: 20 } })

  // The same after the works were deleted elsewhere.
  cloud.works = works(41)
  await list.turnTo(3)
  cloud.works = works(3)
  // Offset 40 now yields nothing with a total of 3, which makes the load repeat itself at offset
  // 0.
  await list.refreshQuietly()
  expect(list.store.read()).toMatchObject({ offset: 0, total: 3, works: { length: 3 } })
})

test('a list that is shown keeps itself up to date, and outlives a failed reading', async () => {
  const cloud = { works: works(1) }
  const { list, ask } = listOf(cloud)
  const stop = list.start()
  await vi.advanceTimersByTimeAsync(0)
  cloud.works = works(2)
  ask.mockRejectedValueOnce(new Error("Error invoking remote method 'dovrel:x': Error: 云端连接中断"))
  // The background refresh is due at 30 seconds. Its failure shows the error but keeps the one
  // work on screen.
  await vi.advanceTimersByTimeAsync(30_000)
  expect(list.store.read()).toMatchObject({ works: { length: 1 }, error: '云端连接中断' })
  await vi.advanceTimersByTimeAsync(30_000)
  // 60 seconds have passed, and the cloud is 100 ahead.
  expect(list.store.read()).toMatchObject({ works: { length: 2 }, error: '', now: START / 1000 + 160 })

  // A slow request isn't cancelled by the next refresh.
  let answer = (_: WorksPage) => {}
  ask.mockImplementationOnce(() => new Promise(resolve => (answer = resolve)))
  // Three refreshes fall due. The first takes the held answer; the other two are skipped while it
  // runs, or they would make it stale and the total would stay 2.
  await vi.advanceTimersByTimeAsync(90_000)
  answer({ items: works(3), total: 3, server_time: 1 })
  await vi.advanceTimersByTimeAsync(0)
  expect(list.store.read().total).toBe(3)
  stop()
  const calls = ask.mock.calls.length
  await vi.advanceTimersByTimeAsync(90_000)
  expect(ask).toHaveBeenCalledTimes(calls)
})

test('a cloud that has no works service yet says so', async () => {
  const { list, ask } = listOf({ works: [] })
  // The 404 is read as a missing service, so the list's own text replaces "Not Found".
  ask.mockRejectedValueOnce(new CloudCallError({ status: 404, message: 'Not Found' }))
  await list.refresh()
  expect(list.store.read()).toMatchObject({ error: '作品列表服务尚未更新，请稍后重试。', loading: false })
})
