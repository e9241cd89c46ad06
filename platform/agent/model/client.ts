import type { StreamChunk } from '#common/agent/events.ts'
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { within } from '#common/waiting.ts'
import type { ModelConnection } from '../contract.ts'
import { CUT_SHORT, type Draft, readAnswer } from './stream.ts'

const LONGEST_FAREWELL_MS = 2000

/** Refusals that may come without a sentence of their own. */
const REFUSALS: Record<number, string> = {
  401: '模型服务没有接受当前的 API key，请在设置中检查。',
  402: '额度不足，请充值后再试。',
  413: '这段对话的内容太多，模型收不下。请新建对话，或少附几张图片。',
  429: '当前模型请求较多，请稍等片刻再试。',
}

async function refusal(response: Response): Promise<Failure> {
  const text = await response.text().catch(() => '')
  let message: unknown
  let code: unknown
  try {
    const body: unknown = JSON.parse(text)
    if (isRecord(body) && isRecord(body.error)) ({ message, type: code } = body.error)
  } catch {
    // An empty body or a proxy's page has nothing for the user.
  }
  const said = typeof message === 'string' && message.trim() !== '' ? message : REFUSALS[response.status]
  return new Failure(said ?? '模型请求失败，请稍后重试', {
    status: response.status,
    code: typeof code === 'string' ? code : undefined,
  })
}

/**
 * One call of the model, sent once: each costs money. `answer` settles when the model has finished and fails with the
 * service's sentence; `draft` always holds what has arrived.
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
  const { feed, draft } = readAnswer(chunk)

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
    if (!response.ok) throw await refusal(response)
    const decoder = new TextDecoder()
    const reader = response.body?.getReader()
    while (reader && !draft.complete) {
      const { done, value } = await reader.read()
      if (done) break
      feed(decoder.decode(value, { stream: true }))
    }
    if (!draft.complete) throw new Failure(CUT_SHORT)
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
      throw new Failure(CUT_SHORT, { cause: error })
    }
  }
  return { draft, answer: answer() }
}
