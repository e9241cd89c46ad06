/*
 * Builds small conversation logs and checks which receipt `mentorReceipt` derives from them for
 * the prompt `key`. The helpers each make the entries of one step, and a table combines them with
 * the sender's stored state. The order of entries matters, since a turn is found by position and
 * turn number.
 */
import { expect, test } from 'vitest'
import type { LogEntry, LogEvent, TurnReason, UserMessage } from './events.ts'
import { mentorReceipt, type StoredPrompt } from './receipts.ts'

const message = (rpcId: string): UserMessage => ({ id: rpcId, content: [], source: { kind: 'user', rpcId } })
const waits = (id: string): LogEntry => ({ type: 'agent/inbox/spliced', data: { inserted: [message(id)] } })
const asks = (id: string): LogEntry => ({ type: 'user/message', data: message(id) })
const starts = (turn: number): LogEntry => ({ type: 'turn/start', data: { turn } })
/**
 * An empty `said` leaves out `error` altogether, so that the fallback messages can be tested.
 */
const ends = (turn: number, kind: TurnReason['kind'], said = ''): LogEntry => ({
  type: 'turn/end',
  data: { turn, reason: { kind, ...(said && { error: { message: said } }) } },
})
const says = (text: string, interrupted = false): LogEntry => ({
  type: 'assistant/message',
  data: { interrupted, message: { id: text, content: [{ type: 'text', text }] } },
})
/**
 * The text beside the tool call must not count as an answer. The separate `tool/call` entry is
 * what links the call id to the tool's name, by which results are chosen as knowledge.
 */
const calls = (callId: string, name = 'search_ip_knowledge'): LogEntry[] => [
  {
    type: 'assistant/message',
    data: {
      interrupted: false,
      message: {
        id: callId,
        content: [
          { type: 'text', text: '查一下' },
          { type: 'tool-call', id: callId, name, arguments: '{}' },
        ],
      },
    },
  },
  { type: 'tool/call', data: { name, label: name, callId, arguments: '{}' } },
]
const finds = (toolCallId: string, found: unknown, isError = false): LogEntry => ({
  type: 'tool/result',
  data: { message: { toolCallId, isError, content: [{ type: 'text', text: JSON.stringify(found) }] } },
})
const item = { title: '定位', content: '先选人群' }

// In "it is answered", the turn runs from `asks('key')` to `ends(2)`. That drops 旧 and 后, the
// interrupted 半 is skipped, and 一 and 二 are joined by a blank line. In "knowledge was found",
// `item` comes twice but is kept once; the numeric title, the failed result and the web search add
// nothing. A stored state of "failed" yields to the log once the prompt has a turn.
test.each<[string, LogEntry[], StoredPrompt['state'] | undefined, object]>([
  ['nothing is known', [], undefined, { status: 'pending' }],
  ['it was handed over, and nothing came', [], 'prepared', { status: 'unknown', message: 'stored' }],
  ['it was refused', [], 'failed', { status: 'failed', message: 'stored' }],
  ['it waits', [starts(1), waits('key')], 'prepared', { status: 'unknown', message: 'stored' }],
  [
    'it waited behind a failure',
    [starts(1), waits('key'), ends(1, 'error', '坏了')],
    'accepted',
    { status: 'failed', message: '坏了' },
  ],
  [
    'another turn failed before',
    [starts(1), ends(1, 'error'), waits('key')],
    'accepted',
    { status: 'pending', message: 'stored' },
  ],
  ['it is being answered', [starts(1), asks('key'), says('一')], 'failed', { status: 'pending' }],
  [
    'it is answered',
    [
      starts(1),
      asks('old'),
      says('旧'),
      ends(1, 'error'),
      starts(2),
      asks('key'),
      says('半', true),
      says('一'),
      says('二'),
      ends(2, 'completed'),
      starts(3),
      says('后'),
    ],
    'prepared',
    { status: 'succeeded', answer: '一\n\n二' },
  ],
  [
    'knowledge was found',
    [
      starts(1),
      asks('key'),
      ...calls('a'),
      finds('a', { items: [item, { title: 1 }] }),
      ...calls('b'),
      finds('b', { items: [item] }),
      ...calls('c'),
      finds('c', { items: [{ ...item, title: '错' }] }, true),
      ...calls('d', 'web_search'),
      finds('d', { items: [{ ...item, title: '网' }] }),
      says('好'),
      ends(1, 'completed'),
    ],
    'accepted',
    { status: 'succeeded', answer: '好', knowledge: [item] },
  ],
  [
    'only tools were called',
    [starts(1), asks('key'), ...calls('a'), finds('a', 'x'), ends(1, 'completed')],
    'accepted',
    { status: 'failed', message: '回复未完成，请检查连接后重新提问。' },
  ],
  [
    'it was stopped',
    [starts(1), asks('key'), says('一'), ends(1, 'interrupted')],
    'accepted',
    { status: 'unknown', message: '任务曾被中断，原请求结果待核对。' },
  ],
  [
    'it was cut off',
    [starts(1), asks('key'), says('一'), ends(1, 'max-tokens')],
    'accepted',
    { status: 'failed', message: '回答超过当前输出上限，请缩小问题范围。' },
  ],
  [
    'it failed',
    [starts(1), asks('key'), says('一'), ends(1, 'error', '额度不足')],
    'accepted',
    { status: 'failed', message: '额度不足' },
  ],
])('%s', (_, entries, state, expected) => {
  const events = entries.map((entry, at) => ({ ...entry, seq: at + 1, time: 0 }) as LogEvent)
  // `toEqual` ignores undefined properties, so the `message: undefined` returned when nothing is
  // stored still matches `{ status: 'pending' }`.
  expect(mentorReceipt(events, 'key', state && { state, message: 'stored' })).toEqual(expected)
})
