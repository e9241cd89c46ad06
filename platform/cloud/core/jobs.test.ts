import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createJobs } from './jobs.ts'
import { createStore } from './store.ts'

test("a job whose result can't be made fails alone", () => {
  const folder = mkdtempSync(join(tmpdir(), 'jobs-'))
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => {
    logged.mockRestore()
    rmSync(folder, { recursive: true })
  })
  let now = 0
  const counts = {
    jobs: 0,
    assets: 0,
    charges: 0,
    refreshes: 0,
    acknowledgements: 0,
    jobsByKind: {},
    chargesByKind: {},
  }
  const jobs = createJobs({ store: createStore(folder), clock: () => now, counts })
  jobs.kind('voice', {
    finish({ request }) {
      if (request.broken) throw new Error('The recording is gone')
      return {}
    },
  })
  for (const broken of [true, false])
    jobs.create({ owner: 'ann', kind: 'voice', key: null, request: { broken }, paid: true })
  now = 60_000
  jobs.settle()
  expect(jobs.list('ann').map(job => jobs.view(job).status)).toEqual(['failed', 'succeeded'])
})
