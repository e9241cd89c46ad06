/*
 * Runs the relay against made-up cloud answers and looks at what the child would receive: the
 * first status, the joined body and how often the end is announced. The observer that recognises a
 * complete stream is also tested alone, with awkwardly cut bytes.
 */
import { expect, test } from 'vitest'
import type { MainMessage } from '#common/agent/channel.ts'
import { Failure } from '#common/failure.ts'
import type { AssistantAnswer } from '../cloud/assistant-stream.ts'
import { createModelStreamObserver, incompleteStreamError, relayModelCall } from './model-relay.ts'

const event = (value: object) => `data: ${JSON.stringify(value)}\n\n`
const stop = event({ type: 'message_stop' })
const text = event({ type: 'content_block_delta', delta: { type: 'text_delta', text: '你好' } })

/** The child's view: the status, the joined body, and the number of end messages. */
async function relay(answer: () => Promise<AssistantAnswer>, running = 0) {
  const sent: (MainMessage & { kind: 'model-response' })[] = []
  // `running` fills the map with that many other calls. Their keys are `0`, `1` and so on, so they
  // don't clash with the id `one`.
  await relayModelCall(
    { requestId: 'one', body: '{}' },
    {
      owner: 'user',
      calls: new Map(Array.from({ length: running }, (_, place) => [`${place}`, new AbortController()])),
      isCurrent: () => true,
      send: message => void sent.push(message as (typeof sent)[number]),
      stream: answer,
    },
  )
  // Each chunk is decoded before joining, as the padding of one base64 piece would spoil a joined
  // string. Messages without a chunk add nothing.
  const body = Buffer.concat(sent.map(({ chunk = '' }) => Buffer.from(chunk, 'base64'))).toString()
  return { status: sent[0]?.status, body, ends: sent.filter(({ done }) => done).length, sent }
}

const streams = (parts: (string | Uint8Array)[], failure?: Error) => async (): Promise<AssistantAnswer> => ({
  status: 200,
  verify() {},
  body: new ReadableStream({
    start(controller) {
      for (const part of parts) controller.enqueue(typeof part === 'string' ? Buffer.from(part) : part)
      if (failure) queueMicrotask(() => controller.error(failure))
      else controller.close()
    },
  }),
})

/**
 * What the relay appends when a stream closes without `message_stop`.
 */
const incomplete = `event: error\ndata: ${JSON.stringify({ type: 'error', error: incompleteStreamError })}\n\n`

// However the answer goes, the child gets exactly one end. A stream that carries its own error
// gets no second one appended, and a failure before any answer becomes a 502 with a JSON body.
test.each([
  ['a whole answer', streams([text, stop]), { status: 200, body: text + stop }],
  ['one that stops short', streams([text]), { status: 200, body: text + incomplete }],
  [
    'one with an error of its own',
    streams([event({ type: 'error' })]),
    { status: 200, body: event({ type: 'error' }) },
  ],
  [
    'the cloud’s refusal',
    async () => ({ status: 400, error: { status: 400, message: '参数错误' } }),
    { status: 400, body: '{"error":{"type":"invalid_request_error","message":"参数错误"}}' },
  ],
  [
    'no network',
    () => Promise.reject(new Failure('断开')),
    { status: 502, body: JSON.stringify({ error: incompleteStreamError }) },
  ],
])('%s', async (_, answer, expected) => {
  expect(await relay(answer as () => Promise<AssistantAnswer>)).toMatchObject({ ...expected, ends: 1 })
})

test('a fifth call is refused, and long pieces travel in slices', async () => {
  // Four calls are running already, so this is the fifth.
  expect(await relay(streams([stop]), 4)).toMatchObject({ status: 429, ends: 1 })
  const { sent } = await relay(streams([new Uint8Array(65_537)]))
  // 65,537 bytes travel as 65,536 and 1. The slice skips the first message and looks at the two
  // after it.
  expect(sent.map(({ chunk }) => chunk && Buffer.from(chunk, 'base64').length).slice(1, 3)).toEqual([65_536, 1])
})

test('the final event counts after a line that is too long, and across split characters', () => {
  const observer = createModelStreamObserver()
  // Each `好` takes three bytes, so the first line has about 3.3 million. `trimEnd` removes the
  // last line breaks, so the stop event has to be recognised without them.
  const bytes = Buffer.from(`data: ${'好'.repeat(1_100_000)}\n${text}${stop.trimEnd()}`)
  // The first cut at 65,537 falls within a character: after the six bytes of `data: ` there are
  // 65,531, which leaves two over when divided by three.
  for (let at = 0; at < bytes.length; at += 65_537) observer.accept(bytes.subarray(at, at + 65_537))
  expect(observer.finish()).toBe('complete')
})
