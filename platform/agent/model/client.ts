import { createParser } from 'eventsource-parser'
import type { AnswerBlock, StreamChunk } from '#common/agent/events.ts'
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { within } from '#common/waiting.ts'
import type { ModelConnection } from '../contract.ts'
import { type Refusal, refusedBy, unreachable } from './failures.ts'

const CUT_SHORT = '回复连接提前结束，原请求可能已经完成。已收到的内容都在，不会自动重复生成。'

/** A thinking block, kept unchanged: the service accepts it back only so. */
export type Thought = { type: 'thinking' | 'redacted_thinking'; [member: string]: unknown }
export type SaidBlock = AnswerBlock | Thought

const isThought = (block: SaidBlock): block is Thought =>
  block.type === 'thinking' || block.type === 'redacted_thinking'

/** The answer received so far. */
export type Draft = {
  /** Text only: what is kept when the answer breaks off. */
  text(): AnswerBlock[]
  /** Text and tool calls. */
  content(): AnswerBlock[]
  /** Text, tool calls and thinking, in the model's order. */
  said(): SaidBlock[]
  readonly stop: string | null
  readonly complete: boolean
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/**
 * Parses the event stream of one answer. `chunk` is called for every piece of text and of a tool call's arguments.
 * `failureOf` makes the failure for an error event in the middle of the stream.
 */
export function readAnswer(chunk: (chunk: StreamChunk) => void, failureOf: (refusal: Refusal) => Failure) {
  const blocks = new Map<number, SaidBlock>()
  let stop: string | null = null
  let complete = false

  function take(event: Record<string, unknown>) {
    const index = typeof event.index === 'number' ? event.index : -1
    const block = blocks.get(index)
    switch (event.type) {
      case 'error': {
        const error = isRecord(event.error) ? event.error : {}
        throw failureOf({ type: textOf(error.type), message: textOf(error.message) })
      }
      case 'content_block_start': {
        const start = isRecord(event.content_block) ? event.content_block : {}
        if (start.type === 'text') {
          const text = textOf(start.text)
          blocks.set(index, { type: 'text', text })
          if (text) chunk({ type: 'text-delta', text })
        } else if (start.type === 'tool_use') {
          const call = { id: textOf(start.id), name: textOf(start.name) }
          blocks.set(index, { type: 'tool-call', ...call, arguments: '' })
          chunk({ type: 'tool-call-delta', index, ...call, argumentsDelta: '' })
        } else if (start.type === 'thinking' || start.type === 'redacted_thinking')
          blocks.set(index, { ...start, type: start.type })
        break
      }
      case 'content_block_delta': {
        const delta = isRecord(event.delta) ? event.delta : {}
        if (block?.type === 'text' && delta.type === 'text_delta') {
          const text = textOf(delta.text)
          block.text += text
          if (text) chunk({ type: 'text-delta', text })
        } else if (block?.type === 'tool-call' && delta.type === 'input_json_delta') {
          const argumentsDelta = textOf(delta.partial_json)
          block.arguments += argumentsDelta
          if (argumentsDelta) chunk({ type: 'tool-call-delta', index, id: block.id, argumentsDelta })
        } else if (block?.type === 'thinking') {
          for (const member of ['thinking', 'signature'])
            if (delta.type === `${member}_delta`) block[member] = textOf(block[member]) + textOf(delta[member])
        }
        break
      }
      case 'message_delta':
        if (isRecord(event.delta)) stop = textOf(event.delta.stop_reason) || stop
        break
      case 'message_stop':
        complete = true
        break
    }
  }

  const parser = createParser({
    onEvent({ data }) {
      if (complete || !data || data === '[DONE]') return
      let event: unknown
      try {
        event = JSON.parse(data)
      } catch {
        throw new Failure(CUT_SHORT)
      }
      if (isRecord(event)) take(event)
    },
  })

  const said = () =>
    [...blocks.entries()]
      .sort(([a], [b]) => a - b)
      .map(([, block]) => block)
      .filter(block => (block.type === 'text' ? block.text.trim() !== '' : block.type !== 'tool-call' || block.name))
  const content = () => said().filter(block => !isThought(block))
  const draft: Draft = {
    text: () => content().filter(({ type }) => type === 'text'),
    content,
    said,
    get stop() {
      return stop
    },
    get complete() {
      return complete
    },
  }
  return { feed: (text: string) => parser.feed(text), draft }
}

const MOST_CLOSING_MS = 2000

async function refusalIn(response: Response): Promise<Refusal> {
  const { status } = response
  const text = await response.text().catch(() => '')
  try {
    const body: unknown = JSON.parse(text)
    const { message, type } = isRecord(body) && isRecord(body.error) ? body.error : {}
    return {
      status,
      type: typeof type === 'string' ? type : undefined,
      message: typeof message === 'string' ? message : undefined,
    }
  } catch {
    // An empty body or a proxy's error page holds no message for the user.
    return { status }
  }
}

/**
 * Calls the model once, without retries, since each call costs money. `answer` settles when the model has finished, and
 * rejects with a message for the user; `draft` holds what has arrived so far.
 */
export function callModel({
  connection,
  body,
  signal,
  chunk,
}: {
  connection: ModelConnection
  body: object
  signal: AbortSignal
  chunk(chunk: StreamChunk): void
}): { draft: Draft; answer: Promise<void> } {
  const { feed, draft } = readAnswer(chunk, refusal => refusedBy(connection, refusal))

  async function send() {
    const response = await fetch(`${connection.baseURL.replace(/\/+$/, '')}/v1/messages`, {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        'x-api-key': connection.apiKey,
        'anthropic-version': '2023-06-01',
      },
      body: JSON.stringify(body),
      redirect: 'error',
      signal,
    })
    if (!response.ok) throw refusedBy(connection, await refusalIn(response))
    const decoder = new TextDecoder()
    const reader = response.body?.getReader()
    while (reader && !draft.complete) {
      const { done, value } = await reader.read()
      if (done) break
      feed(decoder.decode(value, { stream: true }))
    }
    // A wrong base URL often answers with a web page. Some services label proper answers as HTML, too.
    const isPage = response.headers.get('content-type')?.startsWith('text/html') && !draft.said().length
    if (!draft.complete) throw isPage ? refusedBy(connection, { status: 404 }) : new Failure(CUT_SHORT)
    // Reads to the end of the stream: some services count an earlier disconnect as a cancel.
    const rest = async () => {
      while (reader && !(await reader.read()).done);
    }
    await within(MOST_CLOSING_MS, rest(), () => new Error('The answer stays open')).catch(() => reader?.cancel())
  }

  async function answer() {
    try {
      await send()
    } catch (error) {
      if (signal.aborted || error instanceof Failure) throw error
      throw unreachable(connection, error) ?? new Failure(CUT_SHORT, { cause: error })
    }
  }
  return { draft, answer: answer() }
}
