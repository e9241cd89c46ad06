import { randomUUID } from 'node:crypto'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { messageOf } from '#common/failure.ts'
import { checkModelRequest } from '#platform/cloud/model/check.ts'

type Words = {
  text?: string
  calls?: readonly { name: string; arguments: object | string }[]
  /** The stop reason; by default it follows from the calls. */
  stop?: string
}
/** A scripted answer to one model call: text, tool calls, or a failure. */
export type Said =
  | string
  | (Words & {
      /** Cuts the connection after the text. */
      cut?: true
      /** Pauses after the text until the test calls `release` or `drop`. */
      hold?: true
      status?: number
      /** With a status: the message in the error response. Without: an error event after the text. */
      error?: string
    })
export type ModelRequest = {
  system?: string
  tools?: { name: string }[]
  messages: { role: string; content: { type: string; [key: string]: unknown }[] }[]
}

const event = (type: string, data: object = {}) => `event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`

/** The events of an answer: `first` up to the end of the text, then `rest`. */
export function eventsOf({ text, calls = [], stop }: Words): { first: string[]; rest: string[] } {
  const first = [event('message_start', { message: { content: [], usage: { input_tokens: 1 } } })]
  if (text) {
    first.push(event('content_block_start', { index: 0, content_block: { type: 'text', text: '' } }))
    for (const piece of text.match(/.{1,4}/gsu) ?? [])
      first.push(event('content_block_delta', { index: 0, delta: { type: 'text_delta', text: piece } }))
    first.push(event('content_block_stop', { index: 0 }))
  }
  const rest = calls.flatMap(({ name, arguments: given }, at) => {
    const index = at + 1
    const input = typeof given === 'string' ? given : JSON.stringify(given)
    const content_block = { type: 'tool_use', id: `call-${randomUUID()}`, name, input: {} }
    const pieces = (input.match(/.{1,5}/gsu) ?? []).map(partial_json =>
      event('content_block_delta', { index, delta: { type: 'input_json_delta', partial_json } }),
    )
    return [event('content_block_start', { index, content_block }), ...pieces, event('content_block_stop', { index })]
  })
  const reason = stop ?? (calls.length ? 'tool_use' : 'end_turn')
  rest.push(event('message_delta', { delta: { stop_reason: reason } }), event('message_stop'))
  return { first, rest }
}

/** A local model service that answers with what `answer` returns, and records the requests. */
export async function testModel(answer: (request: ModelRequest, call: number) => Said) {
  const requests: ModelRequest[] = []
  const held = new Map<ServerResponse, () => void>()

  /** Refuses invalid requests as a real service does, before the test's own answer. */
  function answerTo(asked: ModelRequest) {
    try {
      checkModelRequest(asked)
    } catch (error) {
      return { status: 400, error: messageOf(error) }
    }
    const answered = answer(asked, requests.length)
    return typeof answered === 'string' ? { text: answered } : answered
  }

  const server = createServer(async (request, response) => {
    const parts: Buffer[] = []
    for await (const part of request) parts.push(part as Buffer)
    const asked = JSON.parse(Buffer.concat(parts).toString()) as ModelRequest
    requests.push(asked)
    const said = answerTo(asked)
    if (said.status) {
      response.writeHead(said.status, { 'Content-Type': 'application/json' })
      response.end(said.error ? JSON.stringify({ error: { type: 'refused', message: said.error } }) : '')
      return
    }
    const { first, rest } = eventsOf(said)
    response.writeHead(200, { 'Content-Type': 'text/event-stream' })
    response.write(first.join(''))
    if (said.error) response.end(event('error', { error: { type: 'api_error', message: said.error } }))
    else if (said.cut) setTimeout(() => response.destroy(), 20)
    else if (said.hold) held.set(response, () => response.end(rest.join('')))
    else response.end(rest.join(''))
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    /** Finishes the paused answers. */
    release() {
      for (const end of held.values()) end()
      held.clear()
    },
    /** Cuts the paused answers off. */
    drop() {
      for (const response of held.keys()) response.destroy()
      held.clear()
    },
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}
