/*
 * Runs a conversation against a simulated host whose connection fails in different ways, to check
 * that a prompt is neither lost nor sent twice. A test sets `host.line`, lets simulated time pass,
 * and compares what reached the host's log with what the page shows. Events from other devices
 * come in through `take`, not through that log.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { draftRequestId, isOtherVersionKnown, otherVersionSent } from '#common/agent/draft.ts'
import type { ContentPart, InteractionAnswer, LogEvent } from '#common/agent/events.ts'
import { createRemote } from '../wire/remote.ts'
import { createTalk } from './talk.ts'
import { createUnsent } from './unsent.ts'

// Retries and the one-minute limit on sending depend on timers and on the clock; both are
// simulated.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Long enough for retries to run, but well within the minute during which a prompt is sent by
 * itself.
 */
const soon = () => vi.advanceTimersByTimeAsync(5000)
const minute = () => vi.advanceTimersByTimeAsync(60_000)
const task: ContentPart[] = [{ type: 'text', text: '做一条视频' }]

/**
 * An open conversation, and a host whose connection the test changes. `deaf` loses the host's answers only; `diverted`
 * lets a gateway answer.
 */
async function openTalk() {
  // `log` holds what has arrived; `accepted` holds request ids of other versions that the host
  // already took.
  const host = {
    line: 'open' as 'open' | 'broken' | 'silent' | 'deaf' | 'diverted',
    log: [] as LogEvent[],
    accepted: [] as string[],
  }
  const remote = createRemote(async (address, options) => {
    // The broken, diverted and silent lines fail before the log is touched, so the prompt hasn't
    // arrived. A silent request ends only when its signal aborts.
    if (host.line === 'broken') throw new TypeError('Failed to fetch')
    if (host.line === 'diverted') return Response.json({ code: 503 })
    if (host.line === 'silent')
      await new Promise((_, reject) => options?.signal?.addEventListener('abort', () => reject(new Error('Aborted'))))
    const { requestId: rpcId, content } = JSON.parse(String(options?.body)).payload.args.request
    if (address === 'api/session/prompt' && isOtherVersionKnown(rpcId, host.accepted))
      return Response.json({ result: { ok: false, error: { code: otherVersionSent, message: '另一版已经发出' } } })
    // Only the first prompt is logged, so a repeated request adds no second entry.
    if (address === 'api/session/prompt' && !host.log.length) {
      const data = { id: 'm1', content, source: { kind: 'user', rpcId } } as const
      host.log = [{ type: 'user/message', data, seq: 1, time: 0 }]
    }
    // Placed after the log is written: the prompt has arrived, and only the answer is lost.
    if (host.line === 'deaf') throw new TypeError('Failed to fetch')
    return Response.json({
      result: { ok: true, value: { records: host.log.map(event => ({ event })), hasMore: false } },
    })
  })
  const takenBack: unknown[] = []
  const drafts = {
    async logLoaded() {},
    sentElsewhere() {},
    takeBack: (_: string, content: unknown) => void takenBack.push(content),
  }
  const take = (event: LogEvent) => talk.take([{ kind: 'event', sessionId: 'session-1', event }])
  const talk = createTalk('session-1', { remote, unsent: createUnsent(), drafts, isBlank: () => true })
  // `take` ignores events until loading is finished.
  await talk.load()
  const shown = () => talk.store.read().items.flatMap(item => (item.kind === 'user' ? item : []))
  return { host, talk, take, takenBack, shown }
}

test.each(['broken', 'silent', 'diverted'] as const)(
  'a %s line: a task isn’t sent by itself after a minute',
  async line => {
    const { host, talk, shown } = await openTalk()
    host.line = line
    // Not awaited, as sending settles only once the prompt is delivered or given up.
    void talk.send(task)
    await soon()
    // A phone sleeps, and its timers with it.
    if (line === 'broken') vi.setSystemTime(Date.now() + 60_000)
    else await minute()
    // A retry may be due now, but the clock is past the minute, so nothing may reach the log until
    // the user asks for it.
    host.line = 'open'
    await soon()
    expect([host.log, shown()]).toMatchObject([[], [{ state: 'failed', failure: '还没有送到电脑' }]])
    await talk.retry(shown()[0]?.key ?? '')
    expect(host.log).toHaveLength(1)
  },
)

// In the first case the copy here is dropped and only the arrived prompt remains. In the second
// the words come from a different draft, so the copy stays as failed and the user decides.
test.each([
  ['has sent it', 'desk', []],
  ['has sent the same words, typed anew', draftRequestId('anew', task), ['还没有送到电脑']],
])(
  'a task that waits for a connection isn’t sent once the log shows that another device %s',
  async (_, rpcId, left) => {
    const { host, talk, take, shown } = await openTalk()
    host.line = 'broken'
    void talk.send(task)
    await soon()
    take({ type: 'user/message', data: { id: 'm1', content: task, source: { kind: 'user', rpcId } }, seq: 1, time: 0 })
    host.line = 'open'
    await soon()
    // The empty host log shows that the pending retry stopped: its entry is no longer among those
    // being sent.
    expect([shown().map(({ failure }) => failure), host.log]).toEqual([[undefined, ...left], []])
  },
)

// The first line applies while sending, the second while taking back. The arrived prompt is still
// `sending`, because its log entry hasn't come in through `take`.
test.each([
  ['has arrived is shown as sent', 'deaf', 'open', { shown: ['sending'], takenBack: [] }],
  ['hasn’t arrived is written on', 'broken', 'open', { shown: [], takenBack: [task] }],
  ['may have arrived stays as it is', 'deaf', 'broken', { shown: ['failed'], takenBack: [] }],
] as const)('a task that is taken back and %s', async (_, line, then, expected) => {
  const { host, talk, takenBack, shown } = await openTalk()
  host.line = line
  void talk.send(task)
  await minute()
  host.line = then
  const [{ key = '' } = {}] = shown()
  // A second press must not put the text into the field twice.
  const presses = await Promise.allSettled([talk.withdraw(key), talk.withdraw(key)])
  // Taking back has to read the log first; if that fails, it rejects and changes nothing.
  expect(presses.map(({ status }) => status)).toEqual(Array(2).fill(then === 'open' ? 'fulfilled' : 'rejected'))
  expect({ shown: shown().map(({ state }) => state), takenBack }).toEqual(expected)
})

test.each(['before the page knows it', 'in its sight'])(
  'a task of which another device has sent a later version %s runs at the user’s wish',
  async when => {
    const { host, talk, take, shown } = await openTalk()
    const content: ContentPart[] = [{ type: 'text', text: '做两条视频' }]
    const rpcId = draftRequestId('shared', content)
    host.accepted = [rpcId]
    // Given to the page only, so the host's log stays empty until the task itself is sent.
    if (when === 'in its sight')
      take({ type: 'user/message', data: { id: 'm0', content, source: { kind: 'user', rpcId } }, seq: 1, time: 0 })
    await talk.send(task, 'shared')
    const failed = shown().find(({ state }) => state === 'failed')
    // A page that knows of the other version sends under a new id at once. Otherwise the host
    // refuses, and the prompt fails under a new id with which the retry succeeds.
    expect(failed?.failure).toBe(when === 'in its sight' ? undefined : '另一版已经发出')
    if (failed) await talk.retry(failed.key)
    expect(host.log).toMatchObject([{ data: { content: task } }])
  },
)

test('an answer that is in the log has been given, though its confirmation got lost', async () => {
  const { host, talk, take } = await openTalk()
  const question = { question: '发吗？', choices: [], multiple: false }
  const answer: InteractionAnswer = { kind: 'question', choices: [], text: '发' }
  take({ type: 'interaction/asked', data: { kind: 'question', id: 'i1', callId: 'c1', ...question }, seq: 1, time: 0 })
  host.line = 'broken'
  // The log has no answer yet, so the failure reaches the caller.
  await expect(talk.answer('i1', answer)).rejects.toThrow('连不上')
  const given = talk.answer('i1', answer)
  // Has to come in before the second request fails, since the failure is ignored only if the log
  // already holds an equal answer.
  take({ type: 'interaction/answered', data: { id: 'i1', answer }, seq: 2, time: 0 })
  await given
})
