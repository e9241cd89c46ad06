/*
 * Turns the streamed events of one search answer back into the single message they describe. The
 * chunks become one text, the generator yields the JSON of its data lines, and the events are
 * applied in order to one message object. Blocks are found by their index, and pieces of tool
 * input wait outside the message until their block stops. An error event, a delta for a block that
 * never started or a missing stop event throws, so the caller gets no partial message.
 */
import { isRecord, isWhole, type PlainRecord } from '#common/checks.ts'

const MOST_BLOCKS = 10_000

const recordAt = (value: unknown): PlainRecord => {
  if (!isRecord(value)) throw new Error('The search stream is out of order')
  return value
}

function placeOf({ index }: PlainRecord): number {
  // The bound keeps a single event from stretching the content array to an arbitrary length.
  if (!isWhole(index, 0, MOST_BLOCKS)) throw new Error('The search stream is out of order')
  return index
}

function* eventsOf(text: string) {
  for (const line of text.split(/\r?\n/)) {
    const data = line.startsWith('data:') ? line.slice(5).trim() : ''
    if (data && data !== '[DONE]') yield recordAt(JSON.parse(data))
  }
}

/** The one message that a search's caller expects, made of the stream that the cloud has answered. */
export function searchMessage(chunks: readonly Uint8Array[]): PlainRecord {
  let message: (PlainRecord & { content: unknown[] }) | null = null
  let complete = false
  const partialInputs = new Map<unknown, string>()

  // Chunks are joined before decoding, because one may end inside a UTF-8 character or a line.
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
      // Pieces such as `{"q":` and `"a"}` are valid JSON only when joined, so parsing waits for
      // the stop. A block without pieces keeps the input it started with.
      const at = placeOf(event)
      const input = partialInputs.get(at)
      if (input) recordAt(message.content[at]).input = JSON.parse(input)
    } else if (event.type === 'message_delta') {
      // Usage is merged field by field; assigning the event's usage directly would lose counts
      // that were given only at the start.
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
