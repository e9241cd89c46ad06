/*
 * Plays the page's part: `sent` collects the ids of the requests, and the test answers them by
 * hand. Fake timers let the minute's wait pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Window } from '#platform/shell/index.ts'
import { createUpdatePreparation } from './update-preparation.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function setUp() {
  const sent: unknown[] = []
  const window = { closed: false, page: { send: (_: string, id: unknown) => void sent.push(id) } } as unknown as Window
  return { sent, preparation: createUpdatePreparation({ window: () => window }) }
}

test('an update waits for the page, and only for the answer to its own question', async () => {
  const { sent, preparation } = setUp()
  await expect(preparation.prepare()).rejects.toThrow('请等待客户端加载完成后重试')
  preparation.pageIsReady()

  // The expectation is attached before the answer, so the rejection is never unhandled. The
  // request is sent before `prepare` first waits, so its id is already there.
  const refused = expect(preparation.prepare()).rejects.toThrow('当前工作未能保存，请先保存后重试')
  preparation.answered({ id: sent[0], error: true })
  await refused

  const silent = expect(preparation.prepare()).rejects.toThrow('当前工作未能保存，请稍后重试')
  // An old id, which is ignored; the request therefore runs into its time limit.
  preparation.answered({ id: sent[0] })
  await vi.advanceTimersByTimeAsync(60_000)
  await silent

  const saved = preparation.prepare()
  preparation.answered({ id: sent[2] })
  await saved
})
