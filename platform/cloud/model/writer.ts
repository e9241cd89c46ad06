import { createHash } from 'node:crypto'
import type { PlainRecord } from '#common/checks.ts'
import { pause } from '#common/waiting.ts'
import type { ScriptedReply } from '../core/scripted-replies.ts'
import { newId } from '../core/secrets.ts'

export type SearchResult = { title: string; url: string; age: string; text: string }

/** An answer of the model: text and tool calls. */
export type Answer = Omit<ScriptedReply, 'halt'> & {
  /** Pauses in the middle of the tool calls' arguments until this settles. */
  halfway?: Promise<void>
  /** Results of the cloud's web search, each with the text that cites it. */
  search?: { query: string; found: SearchResult[] }
}

/** About 400 characters a second, slow enough to see the streaming. */
const PIECE_MS = 10

/** Limits the streaming of long answers to some seconds. */
const MOST_PIECES = 600

/** Cuts a text into pieces of 2 to 6 characters; of long texts they are larger. */
function* pieces(text: string) {
  const characters = [...text]
  const scale = Math.max(1, Math.ceil(characters.length / (4 * MOST_PIECES)))
  for (let at = 0, turn = 0; at < characters.length; turn++) {
    const length = (2 + ((turn * 3) % 5)) * scale
    yield characters.slice(at, at + length).join('')
    at += length
  }
}

/** The id prefix of tool calls after thinking, which must be sent back together with that thinking. */
export const THINKING_ID = 'toolu_th_'

/** The signature of a thinking block. It is valid for one model only. */
export const signatureOf = (model: string, thinking: string) =>
  createHash('sha256').update(`${model}\n${thinking}`).digest('base64')

const event = (type: string, data: object) => `event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`

/** Streams an answer as server-sent events. `halted` pauses it between the text and the end. */
export async function* answerEvents(
  model: string,
  { text, calls = [], thinking, stop, search, halfway }: Answer,
  { halted, pieceMs = PIECE_MS }: { halted?: Promise<void>; pieceMs?: number } = {},
): AsyncGenerator<string> {
  const message = { id: `msg_${newId()}`, type: 'message', role: 'assistant', model, content: [] }
  const usage = { input_tokens: 1, output_tokens: 1 }
  yield event('message_start', { message: { ...message, stop_reason: null, stop_sequence: null, usage } })
  yield event('ping', {})
  let index = 0
  let written = 0

  async function* block(start: object, deltas: Iterable<object>, held?: Promise<void>) {
    yield event('content_block_start', { index, content_block: start })
    const all = [...deltas]
    for (const [at, delta] of all.entries()) {
      if (at === all.length >> 1) await held
      yield event('content_block_delta', { index, delta })
      if (pieceMs) await pause(pieceMs)
    }
    yield event('content_block_stop', { index })
    index++
  }
  const typed = function* (type: 'text_delta' | 'thinking_delta' | 'input_json_delta', member: string, whole: string) {
    written += whole.length
    for (const piece of pieces(whole)) yield { type, [member]: piece }
  }
  const input = (value: PlainRecord) => typed('input_json_delta', 'partial_json', JSON.stringify(value))

  if (thinking) {
    const signature = signatureOf(model, thinking)
    yield* block({ type: 'thinking', thinking: '', signature: '' }, [
      ...typed('thinking_delta', 'thinking', thinking),
      { type: 'signature_delta', signature },
    ])
    // Some thinking is redacted: only the service can read it.
    yield* block({ type: 'redacted_thinking', data: signature }, [])
  }
  if (search) {
    const id = `srvtoolu_${newId()}`
    const results = search.found.map(({ title, url, age }) => ({
      type: 'web_search_result',
      title,
      url,
      page_age: age,
      encrypted_content: Buffer.from(url).toString('base64'),
    }))
    yield* block({ type: 'server_tool_use', id, name: 'web_search', input: {} }, input({ query: search.query }))
    yield* block({ type: 'web_search_tool_result', tool_use_id: id, content: results }, [])
    for (const { title, url, text: cited } of search.found) {
      const citation = {
        type: 'web_search_result_location',
        title,
        url,
        cited_text: cited,
        encrypted_index: Buffer.from(title).toString('base64'),
      }
      yield* block({ type: 'text', text: '', citations: [] }, [
        { type: 'citations_delta', citation },
        ...typed('text_delta', 'text', cited),
      ])
    }
  }
  if (text) yield* block({ type: 'text', text: '' }, typed('text_delta', 'text', text))
  await halted
  for (const call of calls) {
    const id = `${thinking ? THINKING_ID : 'toolu_'}${newId()}`
    const deltas = [...input(call.input)]
    const isCut = stop !== undefined && call === calls.at(-1)
    const given = isCut ? deltas.slice(0, deltas.length >> 1) : deltas
    yield* block({ type: 'tool_use', id, name: call.name, input: {} }, given, halfway)
  }

  const delta = { stop_reason: stop ?? (calls.length ? 'tool_use' : 'end_turn'), stop_sequence: null }
  yield event('message_delta', { delta, usage: { output_tokens: written } })
  yield event('message_stop', {})
}
