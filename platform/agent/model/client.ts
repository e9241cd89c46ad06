import type { StreamChunk } from '#common/agent/events.ts'
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { within } from '#common/waiting.ts'
import type { ModelConnection } from '../contract.ts'
import { type Refusal, refusedBy, unreachable } from './failures.ts'
import { CUT_SHORT, type Draft, readAnswer } from './stream.ts'

const LONGEST_FAREWELL_MS = 2000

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
    // An empty body or a proxy's page has nothing for the user.
    return { status }
  }
}

/**
 * One call of the model, sent once: each costs money. `answer` settles when the model has finished and fails with a
 * sentence for the user; `draft` always holds what has arrived.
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
    // A wrong address often leads to a site's page; but some services call their answers one.
    const isPage = response.headers.get('content-type')?.startsWith('text/html') && !draft.said().length
    if (!draft.complete) throw isPage ? refusedBy(connection, { status: 404 }) : new Failure(CUT_SHORT)
    // Hanging up before the service has would count as a cancel.
    const rest = async () => {
      while (reader && !(await reader.read()).done);
    }
    await within(LONGEST_FAREWELL_MS, rest(), () => new Error('The answer stays open')).catch(() => reader?.cancel())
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
