/*
 * Drives the job engine through a hand-set clock instead of real waiting. `ordered` creates the
 * jobs at time 0, jumps the clock and settles once, so each `finish` given by a test has begun
 * when it returns. The tests then await `whenMade` or `close` before reading the outcome through
 * `view`.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createJobs, invalidMedia, type JobKind } from './jobs.ts'
import { createStore } from './store.ts'

/** Creates a job for each request and lets them finish. `start` restarts the cloud with the same records. */
function ordered(requests: Record<string, unknown>[], finish: JobKind['finish']) {
  const folder = mkdtempSync(join(tmpdir(), 'jobs-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  let now = 0
  function start() {
    const counts = { jobs: 0, assets: 0, charges: 0, refreshes: 0, acknowledgements: 0 }
    const byKind = { jobsByKind: {}, chargesByKind: {} }
    const jobs = createJobs({ store: createStore(folder), clock: () => now, counts: { ...counts, ...byKind } })
    jobs.kind('voice', { finish })
    return jobs
  }
  const jobs = start()
  for (const request of requests) jobs.create({ owner: 'ann', kind: 'voice', key: null, request, paid: true })
  // Past the 3500 ms that the usual stages add up to (500 + 700 + 1600 + 700), so every job is due
  // in the one `settle` below.
  now = 60_000
  jobs.settle()
  return { jobs, start }
}

test("a job whose result can't be made fails alone", async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => logged.mockRestore())
  const { jobs } = ordered([{ broken: true }, { unreadable: true }, {}], ({ request }) => {
    // Thrown at once, not as a rejection: this takes the `catch` in the engine's `finish`. Having
    // no code, it is logged and the view's `error` stays undefined.
    if (request.broken) throw new Error('The recording is gone')
    return request.unreadable ? Promise.reject(invalidMedia()) : {}
  })
  const ended = await Promise.all(jobs.list('ann').map(jobs.whenMade))
  expect(ended.map(jobs.view)).toMatchObject([
    { status: 'failed', error: undefined },
    { status: 'failed', error: 'INVALID_MEDIA' },
    { status: 'succeeded' },
  ])
})

test('a job waits in its last stage for its result; cancelled it stays so, cut off by a stop it is finished later', async () => {
  let isSlow = true
  const finish = vi.fn<JobKind['finish']>(async (_, signal) => {
    // Resolves on abort rather than rejecting, so a result is still returned after the stop; the
    // engine must drop it.
    if (isSlow) await new Promise(resolve => signal.addEventListener('abort', resolve))
    return { artifact_id: 'film' }
  })
  const { jobs, start } = ordered([{}, {}], finish)
  // Both jobs are still being made, so settling again must not call `finish` a second time for
  // either.
  jobs.settle()
  expect(finish).toHaveBeenCalledTimes(2)
  expect(jobs.list('ann').map(jobs.view)[0]).toMatchObject({ status: 'running', progress: { stage: 'saving' } })
  jobs.list('ann').slice(0, 1).forEach(jobs.cancel)
  await jobs.close()
  expect(jobs.list('ann').map(jobs.view)).toMatchObject([{ status: 'cancelled' }, { status: 'running' }])

  isSlow = false
  // The new engine has no work under way, and the second job was stored without an end, so
  // `settle` makes its result anew.
  const next = start()
  next.settle()
  const ended = await Promise.all(next.list('ann').map(next.whenMade))
  expect(ended.map(next.view)).toMatchObject([{ status: 'cancelled' }, { status: 'succeeded', artifact_id: 'film' }])
})
