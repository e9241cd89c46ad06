/*
 * Carries one model call from the host to the cloud and sends the answer back in base64 chunks of
 * at most `modelChunkBytes`. `relayModelCall` keeps an abort controller under the request's id
 * while the call runs, and shows the same bytes to an observer that reads them as lines of events.
 * When the stream ends or throws, the observer's verdict decides whether an error event is added.
 * Each answer is sent only while `isCurrent()` holds, so a replaced host gets nothing more.
 */
import { type MainMessage, modelChunkBytes } from '#common/agent/channel.ts'
import type { CloudClient } from '../cloud/index.ts'

/**
 * Limits the characters held for one unfinished line, so a stream without line breaks can't fill
 * the memory.
 */
const LONGEST_LINE = 1_048_576

export type ModelStreamObserver = {
  readonly complete: boolean
  accept(bytes: Uint8Array): void
  finish(): 'complete' | 'error' | 'incomplete'
}

/** Detects the final event of a model's stream without changing it. */
export function createModelStreamObserver(): ModelStreamObserver {
  const decoder = new TextDecoder()
  let line = ''
  let complete = false
  let failed = false
  let skipping = false

  function inspect(text: string) {
    if (!text.startsWith('data:')) return
    try {
      const type = JSON.parse(text.slice(5))?.type
      if (type === 'message_stop') complete = true
      if (type === 'error') failed = true
    } catch {
      // Incomplete events don't count.
    }
  }
  function consume(text: string) {
    // Splits after each line break and keeps it: `a\nb` gives `a\n` and `b`, and `b` waits in
    // `line` for the next call.
    for (const piece of text.split(/(?<=\n)/)) {
      if (!skipping) {
        line += piece
        if (line.length > LONGEST_LINE) {
          skipping = true
          line = ''
        }
      }
      if (!piece.endsWith('\n')) continue
      if (!skipping) inspect(line.trimEnd())
      line = ''
      skipping = false
    }
  }
  return {
    get complete() {
      return complete
    },
    // `stream: true` holds back a character whose bytes are split between two chunks until the
    // rest arrives.
    accept: bytes => consume(decoder.decode(bytes, { stream: true })),
    finish() {
      consume(decoder.decode())
      if (!skipping) inspect(line.trimEnd())
      if (complete) return 'complete'
      return failed ? 'error' : 'incomplete'
    },
  }
}

export const incompleteStreamError = {
  type: 'api_error',
  message: '回复连接提前结束，原请求可能已经完成。请保留原对话并核对消耗明细，不会自动重复生成。',
}
const incompleteStreamEvent = Buffer.from(
  `event: error\ndata: ${JSON.stringify({ type: 'error', error: incompleteStreamError })}\n\n`,
)
const MOST_CALLS = 4

const errorChunk = (error: object) => Buffer.from(JSON.stringify({ error })).toString('base64')

/**
 * Relays the host's model calls to the cloud and streams the answers back unchanged. Never retries. A stream that
 * breaks off ends with an error, so that it can't pass for a short answer.
 */
export async function relayModelCall(
  { requestId, body }: { requestId: string; body: string },
  host: {
    owner: string
    calls: Map<string, AbortController>
    isCurrent(): boolean
    send(message: MainMessage): void
    stream: CloudClient['assistantStream'] | undefined
  },
): Promise<void> {
  const { owner, calls, isCurrent, stream } = host
  const answer = (part: { status?: number; chunk?: string; done?: true }) => {
    if (isCurrent()) host.send({ kind: 'model-response', requestId, ...part })
  }
  // A repeated id gets no answer of its own, since the running call already answers under that id.
  if (calls.has(requestId)) return
  if (calls.size >= MOST_CALLS) {
    const error = { type: 'rate_limit_error', message: '当前模型请求较多，请等待已有请求结束' }
    return answer({ status: 429, chunk: errorChunk(error), done: true })
  }
  const abort = new AbortController()
  calls.set(requestId, abort)
  const observer = createModelStreamObserver()
  let streaming = false
  try {
    if (!stream) throw new Error('No model stream')
    const response = await stream(body, requestId, owner, abort.signal)
    if (!isCurrent()) {
      if ('body' in response) await response.body.cancel().catch(() => {})
      return
    }
    if ('error' in response) {
      const message = response.error.message || '模型请求失败，请稍后重试'
      const chunk = errorChunk({ type: 'invalid_request_error', message })
      return answer({ status: response.status, chunk, done: true })
    }
    answer({ status: 200 })
    // From here on the status 200 is out, so a failure can only be reported as an event inside the
    // stream, no longer as a 502.
    streaming = true
    // Leaving the loop cancels the rest of the body.
    for await (const bytes of response.body) {
      response.verify()
      if (!isCurrent()) return
      observer.accept(bytes)
      for (let at = 0; at < bytes.length; at += modelChunkBytes) {
        answer({ chunk: Buffer.from(bytes.subarray(at, at + modelChunkBytes)).toString('base64') })
      }
    }
    // A stream that ended with its own error event needs no second one.
    if (observer.finish() === 'incomplete') answer({ chunk: incompleteStreamEvent.toString('base64') })
    answer({ done: true })
  } catch {
    // A break after the final event loses nothing, so the call still ends normally.
    if (observer.complete) answer({ done: true })
    else if (streaming) answer({ chunk: incompleteStreamEvent.toString('base64'), done: true })
    else answer({ status: 502, chunk: errorChunk(incompleteStreamError), done: true })
  } finally {
    calls.delete(requestId)
  }
}
