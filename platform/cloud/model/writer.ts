import { createHash } from 'node:crypto'
import type { PlainRecord } from '#common/checks.ts'
import { pause } from '#common/waiting.ts'
import type { ScriptedReply } from '../core/scripted-replies.ts'
import { newId } from '../core/secrets.ts'

export type Found = { title: string; url: string; age: string; text: string }

/** What the model says and which tools it asks for. */
export type Answer = Omit<ScriptedReply, 'halt'> & {
  /** Keeps the arguments of the calls open in their middle. */
  halfway?: Promise<void>
  /** Results of the cloud's own search, cited by the text's paragraphs in their order. */
  search?: { query: string; found: Found[] }
}

/** About 400 characters a second: quick, and still seen to grow. */
const PIECE_MS = 10

/** However long an answer is, nobody waits longer for it than some seconds. */
const MOST_PIECES = 600

/** Pieces of 2 to 6 characters, or more of a long text, cut wherever it falls. */
function* pieces(text: string) {
  const characters = [...text]
  const scale = Math.max(1, Math.ceil(characters.length / (4 * MOST_PIECES)))
  for (let at = 0, turn = 0; at < characters.length; turn++) {
    const length = (2 + ((turn * 3) % 5)) * scale
    yield characters.slice(at, at + length).join('')
    at += length
  }
}

/** How the ids of calls begin that the model has thought before: they tell which answers must come back with thinking. */
export const THOUGHTFUL = 'toolu_th_'

/** No other model takes it. */
export const signatureOf = (model: string, thinking: string) =>
  createHash('sha256').update(`${model}\n${thinking}`).digest('base64')

const event = (type: string, data: object) => `event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`

/** One model message as server-sent events. `halted` keeps the answer open between its text and its end. */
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
    // Of some thoughts only the service itself reads the words.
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
    const id = `${thinking ? THOUGHTFUL : 'toolu_'}${newId()}`
    const deltas = [...input(call.input)]
    const isCut = stop !== undefined && call === calls.at(-1)
    const given = isCut ? deltas.slice(0, deltas.length >> 1) : deltas
    yield* block({ type: 'tool_use', id, name: call.name, input: {} }, given, halfway)
  }

  const delta = { stop_reason: stop ?? (calls.length ? 'tool_use' : 'end_turn'), stop_sequence: null }
  yield event('message_delta', { delta, usage: { output_tokens: written } })
  yield event('message_stop', {})
}
