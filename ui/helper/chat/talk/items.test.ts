/*
 * Checks how a log, a streaming attempt and unsent prompts become one list of conversation items.
 * Each test writes a short log, folds it with `foldLog` and hands the result to `itemsOf`, then
 * compares keys, kinds or states. Keys matter most, since an item has to keep its key while its
 * source changes from the stream to the log.
 */
import { expect, test } from 'vitest'
import type { AnswerBlock, LogEvent, LogType, StreamFrame, UserMessage } from '#common/agent/events.ts'
import { type Attempt, withFrame } from './attempt.ts'
import type { Sending } from './item.ts'
import { itemsOf, keepSame } from './items.ts'
import { foldLog } from './logged.ts'

/**
 * Sequence numbers follow the order of the entries, starting at 1. The cast lets a test give only
 * the data that its case needs.
 */
const log = (...entries: [LogType, unknown][]) =>
  entries.map(([type, data], at) => ({ type, data, seq: at + 1, time: 0 }) as LogEvent)
/**
 * The message id differs from the request id on purpose: an expected key of `first` rather than
 * `m-first` proves that prompts are keyed by request.
 */
const prompt = (id: string): UserMessage => ({
  id: `m-${id}`,
  content: [{ type: 'text', text: id }],
  source: { kind: 'user', rpcId: id },
})
const call: AnswerBlock = { type: 'tool-call', id: 'c1', name: 'bash', arguments: '{}' }
/**
 * The turn stays open, so lists built on this end with the progress line `turn-1` unless a
 * question waits or the turn ends.
 */
const begun: [LogType, unknown][] = [
  ['agent/inbox/spliced', { inserted: [prompt('first')] }],
  ['turn/start', { turn: 1 }],
  ['user/message', prompt('first')],
]
const shown = (
  events: LogEvent[],
  {
    attempt = null,
    sending = [],
    shownAs = new Map(),
  }: { attempt?: Attempt | null; sending?: Sending[]; shownAs?: Map<string, string> } = {},
) => itemsOf(foldLog(events, shownAs), attempt, sending)
const keys = (items: readonly { key: string }[]) => items.map(({ key }) => key)

/**
 * The start frame has revision 0, and the chunks count on from 1.
 */
const frames = (id: string, ...chunks: object[]): StreamFrame[] => [
  { attemptId: id, revision: 0, type: 'start' },
  ...chunks.map((chunk, at) => ({ attemptId: id, revision: at + 1, type: 'chunk', index: at, chunk }) as StreamFrame),
]

test('an answer keeps its place from its first piece into the log, also after a broken connection', () => {
  const pieces = frames(
    'try',
    { type: 'text-delta', text: '我先' },
    { type: 'text-delta', text: '看看' },
    { type: 'tool-call-delta', index: 0, id: 'c1', name: 'bash', argumentsDelta: '{' },
    { type: 'tool-call-delta', index: 0, id: 'c1', argumentsDelta: '}' },
  )
  // The connection broke, and the stream replays the attempt from its start.
  const attempt = [...pieces, ...pieces, ...pieces.slice(3)].reduce<Attempt | null>(withFrame, null)
  // The text and `{}` appear once although the frames came more than twice: a repeated start has
  // to begin anew, and repeated revisions must add nothing. The last, empty pattern stands for the
  // progress line.
  const live = shown(log(...begun), { attempt })
  expect(live).toMatchObject([{ kind: 'user' }, { text: '我先看看' }, { argsRaw: '{}', phase: 'preparing' }, {}])

  const message = { id: 'a1', content: [{ type: 'text', text: '我先看看' }, call] }
  const events = log(...begun, ['assistant/message', { interrupted: false, message }])
  // Without this mapping the answer's key would change from `try/0` to `a1/0`.
  const logged = shown(events, { shownAs: new Map([['a1', 'try']]) })
  expect(keys(logged)).toEqual(keys(live))
  // Compares identity, not content: the unchanged prompt must be the very same object.
  expect(keepSame(live, logged)[0]).toBe(live[0])
})

test('prompts stand in their order, whether they are on their way, wait or were answered', () => {
  const waiting = log(...begun, ['agent/inbox/spliced', { inserted: [prompt('second')] }])
  // `second` is both queued at the host and still being sent here; it must appear once, as
  // waiting.
  const sending = ['second', 'third'].map(requestId => ({ requestId, content: prompt(requestId).content }))
  const items = shown(waiting, { sending })
  expect(items.map(item => [item.key, item.kind === 'user' && item.state])).toEqual([
    ['first', 'sent'],
    ['turn-1', false],
    ['second', 'waiting'],
    ['third', 'sending'],
  ])
})

const asked = { kind: 'approval', id: 'i1', callId: 'c1', purpose: '压缩照片', detail: 'node a.js' }
const risky: [LogType, unknown][] = [
  ...begun,
  ['assistant/message', { interrupted: false, message: { id: 'a1', content: [call] } }],
  ['tool/call', { name: 'bash', label: '运行命令', callId: 'c1', arguments: '{}' }],
  ['interaction/asked', asked],
]
const answered = (answer: object): [LogType, unknown] => ['interaction/answered', { id: 'i1', answer }]

// An undecided approval hides both its command and the progress line. Allowing it swaps the
// approval for the command; a refusal or a dropped question leaves the approval in place of the
// command.
test.each([
  ['is asked', [], ['first', 'i1']],
  ['was allowed', [answered({ kind: 'approval', allow: true })], ['first', 'c1', 'turn-1']],
  ['was refused', [answered({ kind: 'approval', allow: false })], ['first', 'i1', 'turn-1']],
  ['was never decided', [answered({ kind: 'dropped' })], ['first', 'i1', 'turn-1']],
] as [string, [LogType, unknown][], string[]][])('a command that %s is one line', (_, more, expected) => {
  expect(keys(shown(log(...risky, ...more)))).toEqual(expected)
})

test('looking again and again is one line; two files that are read are two', () => {
  const calls = (name: string, ...args: object[]): [LogType, unknown][] =>
    args.map((input, at) => [
      'tool/call',
      { name, label: name, callId: `${name}${at}`, arguments: JSON.stringify(input) },
    ])
  // `plan_id` isn't among the arguments that give a subject, so these three calls merge under the
  // key of the first, while the paths keep the reads apart.
  const looks = calls('status', { plan_id: 'a' }, { plan_id: 'a' }, { plan_id: 'a' })
  const reads = calls('read', { path: 'a.csv' }, { path: 'b.csv' })
  expect(keys(shown(log(...begun, ...looks, ...reads)))).toEqual(['first', 'status0', 'read0', 'read1', 'turn-1'])
})

test('a call of an answer that broke off is not shown as work', () => {
  const message = { id: 'a1', content: [{ type: 'text', text: '好，' }, call] }
  const reason = { kind: 'error', error: { message: '额度不足' } }
  // The end item repeats the text gathered during the turn, and no progress line follows, as the
  // turn is over.
  const events = log(...begun, ['assistant/message', { interrupted: true, message }], ['turn/end', { turn: 1, reason }])
  expect(shown(events).slice(1)).toMatchObject([{ text: '好，' }, { reason, text: '好，' }])
})
