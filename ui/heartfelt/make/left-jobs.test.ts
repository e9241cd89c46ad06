/*
 * Drives `createLeftJobs` with a scripted cloud and a fake clock, and checks how often a job is
 * looked at and what its user is told. `leave` starts following job `a1` at once; the tests then
 * advance time and may end the session or hand the job over.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { GenerationJob } from '#common/creation/jobs.ts'
import { Failure } from '#common/failure.ts'
import { pause } from '#common/waiting.ts'
import { createLeftJobs } from './left-jobs.ts'

type Answer = GenerationJob['status'] | Failure

/** A left job, for which the cloud gives these answers, each after 100 ms. */
function leave(...answers: Answer[]) {
  const told: string[] = []
  const job = vi.fn(async (id: string): Promise<GenerationJob> => {
    // Once the script runs out the job stays `queued`, so a poll that should have stopped shows up
    // as extra calls.
    const status = answers.shift() ?? 'queued'
    await pause(100)
    if (status instanceof Failure) throw status
    return { id, kind: 'effects', status, snapshot: {} }
  })
  const jobs = createLeftJobs({ job, sayFailed: reason => told.push(reason) })
  const session = { isOver: false }
  void jobs.follow('a1', () => session.isOver)
  return { jobs, job, session, told }
}

beforeEach(() => void vi.useFakeTimers())
/**
 * A failure that passes: the polling must go on after it, whereas the 404 below ends it.
 */
const unreachable = new Failure('云端连接中断', { status: 503 })

test.each<[string, Answer[], string[]]>([
  ['has failed, after the cloud couldn’t be reached', ['running', unreachable, 'failed'], ['生成失败，请重试']],
  ['has succeeded', ['running', 'succeeded'], []],
  ['was cancelled with its work', ['running', 'cancelled'], []],
  ['was deleted', ['running', new Failure('任务不存在', { status: 404 })], []],
])(
  'a job whose project was closed is looked at until it ends, and only its failure is told: it %s',
  async (_, answers, expected) => {
    const looks = answers.length
    const { jobs, job, told } = leave(...answers)
    await vi.advanceTimersByTimeAsync(60_000)
    expect([told, jobs.hasTold('a1'), job.mock.calls.length]).toEqual([expected, expected.length > 0, looks])
  },
)

// The first look ends at 100 ms and the next starts 5000 ms later. So 3000 lies between them, and
// 5150 within the second, from 5100 to 5200, whose answer `failed` must then go unheard.
test.each([
  ['its project is opened again between two looks', 3000, 1],
  ['its project is opened again during a look', 5150, 2],
  ['the session ends between two looks', 3000, 1],
  ['the session ends during a look', 5150, 2],
])('nothing is told or asked any more once %s', async (event, ms, looks) => {
  const { jobs, job, session, told } = leave('running', 'failed')
  await vi.advanceTimersByTimeAsync(ms)
  if (event.startsWith('the session')) session.isOver = true
  else jobs.handOver('a1')
  await vi.advanceTimersByTimeAsync(60_000)
  expect([told, job.mock.calls.length]).toEqual([[], looks])
})
