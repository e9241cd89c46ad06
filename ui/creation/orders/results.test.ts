/*
 * Tests `pollJob` against scripted answers under fake timers. The helper `follow` feeds the
 * answers in one by one and writes each handler call as a string into `heard`, so a test advances
 * the clock and compares that list.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { GenerationJob } from '#common/creation/jobs.ts'
import { pollJob } from './results.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * An object is laid over a running effects job; an Error is thrown as a failed read.
 */
type Answer = Partial<GenerationJob> | Error

/** Polls a job with these answers, and records all calls of the handlers. */
function follow(answers: Answer[], media: (Error | undefined)[] = []) {
  const heard: string[] = []
  const stop = pollJob('j', {
    async job(id) {
      // A poll beyond the script fails too, and `pollJob` passes that on to a handler, so it shows
      // up in `heard`.
      const answer = answers.shift() ?? new Error('asked too often')
      if (answer instanceof Error) throw answer
      return { id, kind: 'effects', status: 'running', snapshot: {}, ...answer }
    },
    async media(id) {
      const trouble = media.shift()
      if (trouble) throw trouble
      return { asset: { id, kind: '', name: '', created_at: 0 }, url: '' }
    },
    progress: ({ status }) => heard.push(status),
    status: (text, trouble) => heard.push(trouble ? `! ${text}` : text),
    complete: (_, { asset }) => heard.push(`complete ${asset.id}`),
    failed: (message, job) => heard.push(`failed ${message} ${job?.id}`),
  })
  return { heard, stop, answers }
}
const failure = (status: number) => Object.assign(new Error(`status ${status}`), { status })

test('a job is asked about every three seconds until its result can be loaded', async () => {
  const done = { status: 'succeeded', artifact_id: 'a' } as const
  const answers = [{ status: 'queued' }, failure(503), { status: 'succeeded' }, done, done] as const
  const { heard } = follow([...answers], [failure(500)])
  // One millisecond short of the second poll, so only the first answer has been heard: once by
  // `progress`, once by `status`.
  await vi.advanceTimersByTimeAsync(2999)
  expect(heard).toEqual(['queued', '等待生成…'])
  await vi.advanceTimersByTimeAsync(60_000)
  // Neither the 503, nor a success without an artifact, nor the failed loading of the media ends
  // the polling. The fifth answer does, and the rest of the minute adds nothing.
  expect(heard.slice(2)).toEqual([
    ...['! status 503', 'succeeded', '正在生成…', 'succeeded', '! status 500', 'succeeded', 'complete a'],
  ])
})

// The 410 ends with "undefined" because `failed` gets no job then. In the last case the library
// asset is loaded instead of the artifact "a".
test.each<[Answer[], string]>([
  [[{ status: 'failed', error: 'PROVIDER_SUBMISSION_UNKNOWN' }], 'failed 生成回执待核验，请勿重复提交 j'],
  [[failure(410)], 'failed status 410 undefined'],
  [[{ kind: 'outfit', status: 'succeeded', artifact_id: 'a', library_asset_id: 'photo' }], 'complete photo'],
])('%j ends with %s', async (answers, end) => {
  const { heard } = follow(answers)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(heard.at(-1)).toBe(end)
})

test('nothing is heard of a job that is no longer followed, not even of a read under way', async () => {
  const { heard, stop, answers } = follow([{ status: 'running' }, { status: 'running' }])
  // The first read has already taken its answer but not yet returned, hence one answer is left and
  // nothing was heard.
  stop()
  await vi.advanceTimersByTimeAsync(60_000)
  expect([heard, answers.length]).toEqual([[], 1])
})
