import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { RemoteMethods } from '#common/agent/wire.ts'
import { createRemote } from '../wire/remote.ts'
import { createTalk } from './talk.ts'
import { createUnsent } from './unsent.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const soon = () => vi.advanceTimersByTimeAsync(5000)

/** An open conversation, and a host whose connection the test changes. */
async function openTalk() {
  const host = {
    line: 'open' as 'open' | 'broken' | 'silent',
    prompts: [] as string[],
  }
  const remote = createRemote(async (address, options) => {
    if (host.line === 'broken') throw new TypeError('Failed to fetch')
    if (host.line === 'silent')
      await new Promise((_, reject) => options?.signal?.addEventListener('abort', () => reject(new Error('Aborted'))))
    const { request } = JSON.parse(String(options?.body)).payload.args
    const method = String(address).slice(4) as keyof RemoteMethods
    if (method === 'session/prompt') host.prompts.push(request.requestId)
    return Response.json({ result: { ok: true, value: { records: [], hasMore: false } } })
  })
  const unsent = createUnsent({ stored: false })
  const talk = createTalk('session-1', { remote, unsent, drafts: { sentElsewhere() {} }, isBlank: () => true })
  await talk.load()
  return { host, talk }
}

test.each(['broken', 'silent'] as const)('a %s line: a task isn’t sent by itself after a minute', async line => {
  const { host, talk } = await openTalk()
  host.line = line
  void talk.send([{ type: 'text', text: '做一条视频' }])
  await soon()
  // A phone sleeps, and its timers with it.
  if (line === 'broken') vi.setSystemTime(Date.now() + 60_000)
  else await vi.advanceTimersByTimeAsync(60_000)
  host.line = 'open'
  await soon()
  expect([host.prompts, talk.store.read().items]).toMatchObject([[], [{ state: 'failed', failure: '还没有送到电脑' }]])
  const [{ key = '' } = {}] = talk.store.read().items
  await talk.retry(key)
  expect(host.prompts).toEqual([key])
})
