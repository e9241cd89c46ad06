/*
 * Checks how a timeline is found, waited for and given up, and which files are accepted as
 * material. Each analysis runs against a small workflow in memory, a real task lock and scripted
 * cloud answers, with timers that are moved by hand. The tests then compare the states shown, the
 * number of jobs created and whether the lock is free.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { GenerationJob } from '#common/creation/jobs.ts'
import { artifactId, fullState } from '#ui/creation/model/workflow/fixture.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { createTaskLock } from '#ui/creation/model/workflow/task-lock.ts'
import { type Analysis, analyseTimeline, materialTrouble, type TimelineNeeds } from './pip.ts'

// The fake timers replace `Date` too, so minutes of polling pass at once and can still be
// measured.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const sourceId = artifactId('avatar')
const segments = [{ start: 0, end: 2, text: '你好' }]
/**
 * Expiry is in seconds while the clock in `setUp` stands at 100,000 milliseconds: 101 leaves one
 * second, 100 has run out.
 */
const done = { status: 'succeeded', expires_at: 101, result: { segments } }
/**
 * The job id counts only together with the source it was made for.
 */
const remembered = { pipTimelineJobId: 'old', pipTimelineSourceId: sourceId }
const saved = (expiresAt: number) => ({
  pipConfig: { sourceId, timelineId: 'saved', expiresAt, segments, bindings: [] },
})

/**
 * `answers` are handed out one for each look at the job, in order. `shown` collects every state in
 * turn, so a test can check the last one or the whole sequence.
 */
function setUp(more: Partial<WorkflowState>, ...answers: object[]) {
  let state = fullState({ pipConfig: undefined, ...more })
  const lock = createTaskLock(() => {})
  const shown: Analysis[] = []
  const closing = new AbortController()
  const needs = {
    workflow: {
      read: () => state,
      update(change) {
        state = { ...state, ...change }
      },
      acquireTextTask: lock.acquire,
    },
    create: vi.fn(async () => ({ id: 'new' }) as GenerationJob),
    job: vi.fn(async () => answers.shift() as GenerationJob),
    show: analysis => void shown.push(analysis),
    now: () => 100_000,
  } satisfies TimelineNeeds
  // The analysis is started but not awaited until the timers have run; awaiting it first would
  // wait forever for a poll that never comes due.
  async function run(anew = false) {
    const running = analyseTimeline(needs, anew, closing.signal)
    await vi.runAllTimersAsync()
    return running
  }
  return { needs, lock, shown, closing, run }
}

test.each<[string, Partial<WorkflowState>, boolean, string]>([
  ['what was saved', { ...remembered, ...saved(101) }, false, 'saved'],
  ['the remembered job once that has run out', { ...remembered, ...saved(100) }, false, 'old'],
  ['a new job for another source', { ...remembered, pipTimelineSourceId: 'other' }, false, 'new'],
  ['a new job when the user asks', { ...remembered, ...saved(101) }, true, 'new'],
])('the timeline comes from %s', async (_, state, anew, timelineId) => {
  // Where a job is read, the first look finds it queued and the second finished, so these rows
  // pass through the polling. The saved configuration needs neither answer.
  const { run, needs, shown, lock } = setUp(state, { status: 'queued' }, done)
  await run(anew)
  expect(shown.at(-1)).toMatchObject({ running: false, status: '', config: { timelineId, segments } })
  expect(needs.create).toHaveBeenCalledTimes(timelineId === 'new' ? 1 : 0)
  expect(needs.workflow.read().pipTimelineJobId).toBe(timelineId === 'new' ? 'new' : 'old')
  expect(lock.isBusy()).toBe(false)
})

test.each([
  ['has run out', { ...done, expires_at: 100 }],
  ['has no result', { ...done, result: undefined }],
  ['has no end', { ...done, expires_at: undefined }],
  ['failed', { status: 'failed' }],
  ['heard nobody speak', { status: 'failed', error: 'NO_TIMED_SPEECH' }, '视频里没有识别到口播，不能按口播插入画中画'],
])(
  'a job that %s ends the analysis, and no other is made unasked',
  async (_, job, sentence = '时间轴分析失败，请重试') => {
    // With a remembered job in place, a call to `create` could only be an unasked second attempt.
    const { run, needs, shown, lock } = setUp(remembered, job)
    await run()
    expect(shown.at(-1)).toEqual({ running: false, status: sentence })
    expect(needs.create).not.toHaveBeenCalled()
    expect(lock.isBusy()).toBe(false)
  },
)

test.each([
  ['a new one after ten minutes', {}, 10],
  ['a remembered one after one', remembered, 1],
])('the wait for an analysis that never ends is over: %s; the next look goes on with it', async (_, state, minutes) => {
  const { run, needs, shown, lock } = setUp(state)
  // The status is neither success nor failure, so only the time limit can end the wait.
  needs.job.mockImplementation(async () => ({ status: 'paused' }) as unknown as GenerationJob)
  const began = Date.now()
  await run()
  expect(Date.now() - began).toBe(minutes * 60_000)
  expect(shown.at(-1)).toMatchObject({ running: false, late: true })
  expect(lock.isBusy()).toBe(false)
  // The first run stored its job id, so the second finds the finished job under it. That is why a
  // new analysis still counts one creation after both runs.
  needs.job.mockResolvedValue(done as unknown as GenerationJob)
  await run()
  expect(shown.at(-1)).toMatchObject({ running: false, config: { segments } })
  expect(needs.create).toHaveBeenCalledTimes(state === remembered ? 0 : 1)
})

test('an analysis does not begin while a text is written', async () => {
  const { run, shown, lock } = setUp({})
  // The lock is taken by someone else. It must still be busy at the end, as the analysis may not
  // release what it did not acquire.
  lock.acquire()
  await run()
  expect(shown).toEqual([{ running: false, status: '正在处理，请稍后重试' }])
  expect(lock.isBusy()).toBe(true)
})

test('leaving frees the texts at once, and a late answer shows nothing', async () => {
  const { run, shown, lock, closing } = setUp(remembered, done)
  // The call runs up to its first wait before returning, so the lock is already held on the next
  // line.
  const running = run()
  expect(lock.isBusy()).toBe(true)
  closing.abort()
  expect(lock.isBusy()).toBe(false)
  await running
  expect(shown).toEqual([{ running: true, status: '' }])
})

// The limits are inclusive: 3 × 1,048,576 = 3,145,728 bytes pass and one more does not. Size is
// checked before kind, so the oversized WebP hears about its size. Images are judged by their
// type, videos by their extension in either case, whatever type is reported.
test.each([
  ['pip_image', 'a.png', 'image/png', 3_145_728, undefined],
  ['pip_image', 'a.webp', 'image/webp', 3_145_729, '画中画图片不得超过 3MB'],
  ['pip_image', 'a.webp', 'image/webp', 1, '请选择 JPG、PNG 或 GIF 图片'],
  ['pip_video', 'A.MOV', '', 104_857_600, undefined],
  ['pip_video', 'a.mp4', '', 104_857_601, '画中画视频不得超过 100MB'],
  ['pip_video', 'a.mkv', 'video/mp4', 1, '请选择 MP4、AVI 或 MOV 视频'],
] as const)('%s %s (%s) of %i bytes', (kind, name, type, size, trouble) => {
  expect(materialTrouble(kind, { name, type, size })).toBe(trouble)
})
