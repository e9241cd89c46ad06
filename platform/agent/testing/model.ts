import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

/** What a test's model answers to one call: texts, calls of tools, or how it fails. */
export type Said =
  | string
  | {
      text?: string
      calls?: { name: string; arguments: object | string }[]
      /** Breaks the connection after the text. */
      cut?: true
      /** Keeps the answer open after the text until the caller hangs up or `release` is called. */
      hold?: true
      stop?: string
      status?: number
      error?: string
    }
export type ModelRequest = {
  system?: string
  tools?: { name: string }[]
  messages: { role: string; content: { type: string; [key: string]: unknown }[] }[]
}

/** A model on this machine that says what `answer` tells it to, and keeps what it was asked. */
export async function testModel(answer: (request: ModelRequest, call: number) => Said) {
  const requests: ModelRequest[] = []
  const held = new Map<ServerResponse, () => void>()

  function say(response: ServerResponse, said: Exclude<Said, string>) {
    const event = (type: string, data: object = {}) =>
      response.write(`event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`)
    const end = () => {
      ;(said.calls ?? []).forEach((call, at) => {
        const index = at + 1
        const input = typeof call.arguments === 'string' ? call.arguments : JSON.stringify(call.arguments)
        const id = `call-${requests.length}-${at}`
        event('content_block_start', { index, content_block: { type: 'tool_use', id, name: call.name, input: {} } })
        for (const piece of input.match(/.{1,5}/gsu) ?? [])
          event('content_block_delta', { index, delta: { type: 'input_json_delta', partial_json: piece } })
        event('content_block_stop', { index })
      })
      event('message_delta', { delta: { stop_reason: said.stop ?? (said.calls ? 'tool_use' : 'end_turn') } })
      event('message_stop')
      response.end()
    }
    response.writeHead(200, { 'Content-Type': 'text/event-stream' })
    event('message_start', { message: { content: [], usage: { input_tokens: 1 } } })
    if (said.text) {
      event('content_block_start', { index: 0, content_block: { type: 'text', text: '' } })
      for (const piece of said.text.match(/.{1,4}/gsu) ?? [])
        event('content_block_delta', { index: 0, delta: { type: 'text_delta', text: piece } })
      event('content_block_stop', { index: 0 })
    }
    if (said.cut) setTimeout(() => response.destroy(), 20)
    else if (said.hold) held.set(response, end)
    else end()
  }

  const server = createServer(async (request, response) => {
    const parts: Buffer[] = []
    for await (const part of request) parts.push(part as Buffer)
    const asked = JSON.parse(Buffer.concat(parts).toString()) as ModelRequest
    requests.push(asked)
    const answered = answer(asked, requests.length)
    const said = typeof answered === 'string' ? { text: answered } : answered
    if (!said.status) return say(response, said)
    response.writeHead(said.status, { 'Content-Type': 'application/json' })
    response.end(said.error ? JSON.stringify({ error: { type: 'invalid_request_error', message: said.error } }) : '')
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    /** Lets every held answer end. */
    release() {
      for (const end of held.values()) end()
      held.clear()
    },
    /** Breaks them off. */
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
