import { randomBytes, randomUUID, timingSafeEqual } from 'node:crypto'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { modelBodyLimit } from '#common/agent/channel.ts'
import { isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import type { HostChannel } from '../channel.ts'
import { MOST_SEARCH_TOKENS, SEARCH_MODEL } from './place.ts'

const MOST_BLOCKS = 10_000

const recordAt = (value: unknown): PlainRecord => {
  if (!isRecord(value)) throw new Error('The search stream is out of order')
  return value
}

function placeOf({ index }: PlainRecord): number {
  if (!isWhole(index, 0, MOST_BLOCKS)) throw new Error('The search stream is out of order')
  return index
}

function* eventsOf(text: string) {
  for (const line of text.split(/\r?\n/)) {
    const data = line.startsWith('data:') ? line.slice(5).trim() : ''
    if (data && data !== '[DONE]') yield recordAt(JSON.parse(data))
  }
}

/** Assembles the streamed events of a search into the single message that its caller expects. */
function searchMessage(chunks: readonly Uint8Array[]): PlainRecord {
  let message: (PlainRecord & { content: unknown[] }) | null = null
  let complete = false
  const partialInputs = new Map<unknown, string>()

  for (const event of eventsOf(Buffer.concat(chunks).toString('utf8'))) {
    if (event.type === 'error') throw new Error('The search failed')
    if (event.type === 'message_start') {
      const started = recordAt(event.message)
      message = { ...started, content: Array.isArray(started.content) ? [...started.content] : [] }
      continue
    }
    if (!message) continue
    if (event.type === 'content_block_start') message.content[placeOf(event)] = structuredClone(event.content_block)
    else if (event.type === 'content_block_delta') {
      const at = placeOf(event)
      const block = recordAt(message.content[at])
      const delta = recordAt(event.delta)
      if (delta.type === 'text_delta') block.text = `${block.text ?? ''}${delta.text}`
      else if (delta.type === 'input_json_delta')
        partialInputs.set(at, `${partialInputs.get(at) ?? ''}${delta.partial_json}`)
      else if (delta.type === 'citations_delta')
        block.citations = [...(Array.isArray(block.citations) ? block.citations : []), delta.citation]
    } else if (event.type === 'content_block_stop') {
      const at = placeOf(event)
      const input = partialInputs.get(at)
      if (input) recordAt(message.content[at]).input = JSON.parse(input)
    } else if (event.type === 'message_delta') {
      const usage: PlainRecord = {
        ...(isRecord(message.usage) && message.usage),
        ...(isRecord(event.usage) && event.usage),
      }
      message = Object.assign(message, event.delta, { usage })
    } else if (event.type === 'message_stop') complete = true
  }
  if (!message || !complete) throw new Error('The search stream ended early')
  return message
}

const MODEL_PATH = '/anthropic/v1/messages'
const SEARCH_PATH = '/anthropic/v1/search/messages'
const MOST_PENDING = 4
const LONGEST_CHUNK = 180_000
/** The maximum size of a buffered search stream. */
const MOST_SEARCH_BYTES = 8_388_608
const IDLE_MS = 300_000

type Call = {
  answer: ServerResponse
  timer: NodeJS.Timeout
  /** The latest status; 0 before the first one. */
  status: number
  /** The buffer of a search; null for a model call, which is streamed through. */
  search: { chunks: Buffer[]; bytes: number } | null
}

const refuse = (answer: ServerResponse, status: number) => {
  answer.writeHead(status, { 'Content-Length': 0 }).end()
}
const json = { 'Content-Type': 'application/json', 'Cache-Control': 'no-store' }

/** Reads the body; null as soon as it exceeds the size limit of model requests. */
async function bodyOf(request: IncomingMessage): Promise<string | null> {
  const chunks: Buffer[] = []
  let bytes = 0
  for await (const chunk of request.iterator({ destroyOnReturn: false })) {
    bytes += chunk.length
    if (bytes > modelBodyLimit) return null
    chunks.push(chunk)
  }
  return Buffer.concat(chunks).toString('utf8')
}

/** The search request for the cloud, always streamed; null for anything else. */
function searchBody(body: unknown): string | null {
  if (!isRecord(body) || !Array.isArray(body.tools) || body.tools.length !== 1) return null
  const [tool] = body.tools
  const fits =
    isRecord(tool) &&
    tool.type === 'web_search_20250305' &&
    tool.name === 'web_search' &&
    body.model === SEARCH_MODEL &&
    isWhole(body.max_tokens, 1, MOST_SEARCH_TOKENS)
  return fits ? JSON.stringify({ ...body, stream: true }) : null
}

/**
 * A local HTTP server for all platform model calls, which forwards each one to the main process. Access needs a key
 * that is made at each start and exists only in this process's environment.
 */
export async function startPlatformGateway({
  channel,
  idleTimeoutMs = IDLE_MS,
  environment = process.env,
}: {
  channel: HostChannel
  idleTimeoutMs?: number
  environment?: NodeJS.ProcessEnv
}) {
  const capability = randomBytes(32).toString('hex')
  const calls = new Map<string, Call>()

  /** Removes a call; later messages about it are ignored. */
  function drop(id: string, { cancel }: { cancel: boolean }): void {
    const call = calls.get(id)
    if (!call) return
    clearTimeout(call.timer)
    calls.delete(id)
    if (cancel) channel.send({ kind: 'model-cancel', requestId: id })
  }

  function expire(id: string, { answer }: { answer: ServerResponse }) {
    drop(id, { cancel: true })
    if (answer.headersSent) answer.end()
    else refuse(answer, 504)
  }

  function finishSearch({ answer, status, search }: Call) {
    let message: unknown = null
    try {
      if (status === 200 && search) message = searchMessage(search.chunks)
    } catch {
      // Answered below like any failed search.
    }
    if (message) answer.writeHead(200, json).end(JSON.stringify(message))
    else {
      const failure = { error: { message: '搜索请求未完成，请重试' } }
      answer.writeHead(status && status !== 200 ? status : 502, json).end(JSON.stringify(failure))
    }
  }

  const stopListening = channel.onMessage(message => {
    if (message.kind !== 'model-response') return
    const { requestId: id, status, chunk, done } = message
    const call = calls.get(id)
    if (!call) return
    const { answer, search } = call
    call.timer.refresh()
    if (status !== undefined) {
      call.status = status
      if (!search && !answer.headersSent)
        answer.writeHead(status, status === 200 ? { ...json, 'Content-Type': 'text/event-stream' } : json)
    }
    if (typeof chunk === 'string' && chunk.length <= LONGEST_CHUNK) {
      const bytes = Buffer.from(chunk, 'base64')
      if (!search) answer.write(bytes)
      else {
        search.chunks.push(bytes)
        search.bytes += bytes.length
        if (search.bytes > MOST_SEARCH_BYTES) {
          drop(id, { cancel: true })
          return refuse(answer, 502)
        }
      }
    }
    if (!done) return
    drop(id, { cancel: false })
    if (search) finishSearch(call)
    else answer.end()
  })

  function isAdmitted({ method, url, headers }: IncomingMessage): boolean {
    const key = Buffer.from(String(headers['x-api-key'] ?? ''))
    return (
      method === 'POST' &&
      (url === MODEL_PATH || url === SEARCH_PATH) &&
      // Browser pages send an origin, the runtime never does.
      headers.origin === undefined &&
      key.length === capability.length &&
      timingSafeEqual(key, Buffer.from(capability))
    )
  }

  async function relay(request: IncomingMessage, answer: ServerResponse): Promise<void> {
    if (!isAdmitted(request)) return refuse(answer, 403)
    if (calls.size >= MOST_PENDING) return refuse(answer, 429)
    const text = await bodyOf(request)
    if (text === null) {
      // An unread rest of the body would reset the connection, possibly before the caller sees the refusal.
      request.resume()
      return refuse(answer, 413)
    }
    let parsed: unknown
    try {
      parsed = JSON.parse(text)
    } catch {
      return refuse(answer, 400)
    }
    const isSearch = request.url === SEARCH_PATH
    const body = isSearch ? searchBody(parsed) : text
    if (body === null) return refuse(answer, 422)
    // Checked again: other calls may have been admitted while this body arrived.
    if (calls.size >= MOST_PENDING) return refuse(answer, 429)
    if (answer.destroyed) return

    const id = randomUUID()
    const timer = setTimeout(() => expire(id, { answer }), idleTimeoutMs)
    calls.set(id, { answer, timer, status: 0, search: isSearch ? { chunks: [], bytes: 0 } : null })
    answer.on('close', () => drop(id, { cancel: true }))
    channel.send({ kind: 'model', requestId: id, body }, error => {
      if (!error || !calls.has(id)) return
      drop(id, { cancel: false })
      refuse(answer, 502)
    })
  }

  const server = createServer((request, answer) => {
    // The caller may have disconnected while its body arrived.
    relay(request, answer).catch(() => answer.destroy())
  })
  // Race: closing an idle connection could reset a call that is just being sent over it.
  server.keepAliveTimeout = 0
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(0, '127.0.0.1', resolve)
  })
  environment.MORVIA_PLATFORM_MODEL_URL = `http://127.0.0.1:${(server.address() as AddressInfo).port}/anthropic`
  environment.MORVIA_PLATFORM_MODEL_CAP = capability

  return {
    close() {
      stopListening()
      for (const [id, { answer }] of [...calls]) {
        drop(id, { cancel: true })
        answer.destroy()
      }
      server.close()
      server.closeAllConnections()
    },
  }
}

export type PlatformGateway = Awaited<ReturnType<typeof startPlatformGateway>>
