/*
 * Runs the voice preview controller against a fake cloud that holds its jobs in a map by request
 * key, with fake timers in place of the waits between polls. The tests compare the sent keys with
 * the phases shown to the user. Storage and jobs outlive a controller, so a second `start` shows
 * how an open preview is picked up again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { GenerationJob, GenerationRequest, JobLookup } from '#common/creation/jobs.ts'
import { memoryStorage } from '#ui/kit/storage/fixture.ts'
import { idOf } from '../model/workflow/fixture.ts'
import { createVoicePreviewController } from './voice-preview.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * The purpose `preview` is required, as the controller rejects a job whose snapshot lacks it.
 * Another `speed` makes another body, and so another preview.
 */
const body = (speed = 1): GenerationRequest => ({
  kind: 'voice',
  reference_id: idOf('1'),
  text: '早安',
  speed,
  emotion: '自然.mp3',
  voice_design: { purpose: 'preview' },
})
const failure = (status: number) => Object.assign(new Error(`status ${status}`), { status })

function setUp() {
  const storage = memoryStorage()
  const jobs = new Map<string, GenerationJob>()
  const keys: string[] = []
  const cloud = {
    // A known key gets its existing job back, so sending twice under one key doesn't make a second
    // job.
    create: async (sent: GenerationRequest, key: string): Promise<GenerationJob> => {
      const job = jobs.get(key) ?? { id: idOf(`${jobs.size}e`), kind: 'voice', status: 'running', snapshot: sent }
      jobs.set(key, job as GenerationJob)
      return job as GenerationJob
    },
    // `unknown` stands for a key without a job, which the controller reads as a request that never
    // arrived.
    jobByKey: async (key: string): Promise<JobLookup> => jobs.get(key) ?? { status: 'unknown' },
  }
  const phases: string[] = []
  const completed: string[] = []
  let uuids = 0
  const start = () =>
    createVoicePreviewController({
      owner: 'ann',
      storage,
      snapshot: () => ({ generation: 1, user: { id: 'ann', phone_masked: '' }, reason: 'login' }),
      create(sent, key) {
        keys.push(key)
        return cloud.create(sent, key)
      },
      jobByKey: key => cloud.jobByKey(key),
      async job(id) {
        const job = [...jobs.values()].find(job => job.id === id)
        if (!job) throw failure(404)
        return job
      },
      media: async id => ({ asset: { id, kind: 'audio', name: '', created_at: 0 }, url: 'x' }),
      change: (phase, message) => phases.push(message ? `${phase} ${message}` : phase),
      complete: (_, __, text) => completed.push(text),
      newKey: () => `key-${++uuids}`,
    })
  /** Changes the state of the last job, and waits until the page has polled it. */
  async function move(more: Partial<GenerationJob>) {
    // A map keeps the order of insertion, also when a key is set again, so the last entry is the
    // newest job. With no jobs, only the time moves on.
    const [key, job] = [...jobs].at(-1) ?? []
    if (key && job) jobs.set(key, { ...job, ...more })
    // The same 2500 ms that the controller passes to `pollJob`.
    await vi.advanceTimersByTimeAsync(2500)
  }
  return { storage, jobs, keys, cloud, phases, completed, start, move }
}

test('a trial is ordered once, followed, and followed on after a restart', async () => {
  const { keys, phases, completed, start, move } = setUp()
  const previews = start()
  // Both calls wait for the storage; the first then sets `checking`, and the second finds it set
  // and returns.
  await Promise.all([previews.submit(body()), previews.submit(body())])
  await vi.advanceTimersByTimeAsync(0)
  expect(phases).toEqual(['submitting 正在提交试听', 'tracking 正在生成试听'])
  await expect(previews.submit(body(2))).rejects.toThrow('请先确认上一次试听结果，原试听已保留')
  // The job's id is already stored, so the next controller follows that job without sending again.
  previews.dispose()
  const next = start()
  await next.resume()
  await move({ status: 'succeeded', artifact_id: idOf('a') })
  expect([completed, phases.at(-1), keys.length]).toEqual([[JSON.stringify(body())], 'done', 1])
  // The finished preview was marked as done, so a different body is now accepted and gets a new
  // key.
  await next.submit(body(2))
  expect(keys).toEqual(['key-1', 'key-2'])
})

test('a lost answer is looked up; what never arrived is sent under its own key', async () => {
  const { keys, cloud, phases, start, move } = setUp()
  const { create, jobByKey } = cloud
  cloud.create = () => Promise.reject(failure(503))
  cloud.jobByKey = () => Promise.reject(failure(502))
  const previews = start()
  await previews.submit(body())
  // The message is that of the failed lookup (502), not of the failed order (503).
  expect(phases.at(-1)).toBe('uncertain status 502')
  cloud.jobByKey = jobByKey
  // No job was made under the key, so the lookup finds none. `query` never sends; it only offers
  // the retry.
  await previews.query()
  expect(phases.at(-1)).toBe('unsubmitted 本次试听尚未提交，可以重试本次试听')
  cloud.create = create
  await previews.retryOriginal()
  await move({ progress: { stage: '', percent: null, label: '正在合成' } })
  expect([keys, phases.at(-1)]).toEqual([['key-1', 'key-1'], 'tracking 正在合成'])
})

test('a trial that is refused, fails or is gone makes room for the next one', async () => {
  const { jobs, keys, cloud, phases, start, move } = setUp()
  const { create } = cloud
  const previews = start()
  // A refusal ends the request at once, without a job to follow.
  cloud.create = () => Promise.reject(failure(422))
  await previews.submit(body())
  expect(phases.at(-1)).toBe('failed status 422')
  cloud.create = create
  await previews.submit(body(2))
  await move({ status: 'failed' })
  expect(phases.at(-1)).toBe('failed 试听生成失败，请重试')
  await previews.submit(body(1.5))
  // The next poll gets a 404 and no job, so the error's own message is shown in place of the
  // general one for a failed job.
  jobs.clear()
  await move({})
  expect(phases.at(-1)).toBe('failed status 404')
  await previews.submit(body())
  expect(keys).toEqual(['key-1', 'key-2', 'key-3', 'key-4'])
})
