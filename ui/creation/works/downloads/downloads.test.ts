/*
 * Tests the download queue with a `save` whose promises the test ends by hand, so that the states
 * in between can be checked. The first test follows order, duplicates, failures and retries, the
 * second a change of account during a save. The queue starts its work asynchronously, so the tests
 * let promises settle before they look at what is running.
 */
import { expect, test, vi } from 'vitest'
import { createDownloadQueue, downloadsLabel } from './downloads.ts'

const work = { id: 'w1', title: '早安小满' }
const file = (id: string) => ({ id, kind: 'video' as const })

/** Lets all pending promises settle. */
const turn = () => new Promise(resolve => setTimeout(resolve))

/** A download queue whose saves are ended by the test. */
function started() {
  // One entry per call of `save`, in the order of the calls, so it also shows which files were
  // never started.
  const saves: { id: string; end(outcome: { path?: string } | Error): void }[] = []
  const told = { onSaved: vi.fn(), onFailed: vi.fn() }
  const queue = createDownloadQueue({
    save: ({ artifactId }) =>
      new Promise((resolve, reject) => {
        const end = (outcome: { path?: string } | Error) =>
          outcome instanceof Error ? reject(outcome) : resolve(outcome)
        saves.push({ id: artifactId, end })
      }),
    ...told,
  })
  // Without an account, `enqueue` would throw.
  queue.setAccount('u1', 1)
  const end = async (outcome: { path?: string } | Error) => {
    // The queue saves one file at a time, so the last entry is the running one.
    saves.at(-1)?.end(outcome)
    await turn()
  }
  const states = () => queue.getSnapshot().tasks.map(({ artifactId, status }) => `${artifactId} ${status}`)
  const label = () => downloadsLabel(queue.getSnapshot().tasks)
  return { queue, saves, told, end, states, label }
}

test('files are saved one after another; one that fails holds nobody up and can be tried again', async () => {
  const { queue, told, end, states, label } = started()
  // The repeated a collapses into one task, which leaves a and b.
  expect(queue.enqueue(work, [file('a'), file('a'), file('b')])).toBe(2)
  // b is still waiting and is skipped; only c is new.
  expect(queue.enqueue(work, [file('b'), file('c')])).toBe(1)
  await turn()
  expect(states()).toEqual(['a downloading', 'b queued', 'c queued'])
  await end({ path: '/a.mp4' })
  // One of the three tasks is completed, and b is already running.
  expect(label()).toBe('下载中 1/3')
  // The wrapper around the message has to be gone in the error that is expected below.
  await end(new Error("Error invoking remote method 'dovrel:x': Error: 成果文件格式无效"))
  // A save that resolves without a path counts as failed, just like one that rejects.
  await end({})
  await queue.whenIdle()
  expect(states()).toEqual(['a completed', 'b failed', 'c failed'])
  expect(label()).toBe('2 个下载未完成')
  expect(told.onFailed.mock.calls.map(([task]) => task.error)).toEqual([
    ...['成果文件格式无效', '未收到文件保存结果，请重试'],
  ])

  // Has no effect, since a is completed and only failed tasks are retried.
  queue.retry('a')
  // The failed entry is removed and a new one appended, so b now comes after c.
  queue.retry('b')
  expect(states()).toEqual(['a completed', 'c failed', 'b queued'])
  await turn()
  await end({ path: '/b.mp4' })
  queue.clearCompleted()
  expect(states()).toEqual(['c failed'])
})

test("another account, or none, ends the list and hears nothing of the former one's files", async () => {
  const { queue, saves, told, states } = started()
  queue.enqueue(work, [file('a'), file('b')])
  await turn()
  // Taken before the change of account, because the next `enqueue` replaces the promise that
  // `whenIdle` returns.
  const before = queue.whenIdle()
  // The same user with a new generation is treated as another account.
  queue.setAccount('u1', 2)
  expect(states()).toEqual([])
  queue.enqueue(work, [file('c')])
  await turn()
  // Ends the former account's save only now: its result must be dropped, and b must not start
  // after it.
  saves[0]?.end({ path: '/a.mp4' })
  await before
  expect(told.onSaved).not.toHaveBeenCalled()
  expect(saves.map(({ id }) => id)).toEqual(['a', 'c'])
  expect(states()).toEqual(['c downloading'])
  queue.setAccount(null, 3)
  expect(() => queue.enqueue(work, [file('d')])).toThrow('请先登录后下载')
})
