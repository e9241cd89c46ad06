import { isRecord } from '#common/checks.ts'
import { type Family, Reply, refusal, route } from '../core/route.ts'
import { newId } from '../core/secrets.ts'

/** The text of the last thing that the user said; the content is a text or a list of blocks. */
function lastWords(messages: unknown): string {
  const last: unknown = Array.isArray(messages)
    ? messages.findLast(entry => isRecord(entry) && entry.role === 'user')
    : null
  if (!isRecord(last)) throw refusal(422, '消息内容无效')
  if (typeof last.content === 'string') return last.content
  const blocks: unknown[] = Array.isArray(last.content) ? last.content : []
  return blocks.map(block => (isRecord(block) && typeof block.text === 'string' ? block.text : '')).join('')
}

/** One model message as server-sent events, a few characters each. */
function* events(model: string, text: string) {
  const event = (type: string, data: object) => `event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`
  const message = { id: `msg_${newId()}`, type: 'message', role: 'assistant', model, content: [] }
  const usage = { input_tokens: 1, output_tokens: 1 }
  yield event('message_start', { message: { ...message, stop_reason: null, stop_sequence: null, usage } })
  yield event('content_block_start', { index: 0, content_block: { type: 'text', text: '' } })
  for (const piece of text.match(/.{1,6}/gsu) ?? [])
    yield event('content_block_delta', { index: 0, delta: { type: 'text_delta', text: piece } })
  yield event('content_block_stop', { index: 0 })
  const delta = { stop_reason: 'end_turn', stop_sequence: null }
  yield event('message_delta', { delta, usage: { output_tokens: text.length } })
  yield event('message_stop', {})
}

/** The model behind the helper. This one only says that it has heard. */
export const assistantRoutes: Family = () => [
  route({
    method: 'POST',
    path: '/v1/assistant/messages',
    unlisted: true,
    handle({ body }) {
      const words = lastWords(body.messages).trim().slice(0, 60)
      const text = `你好，我收到了：“${words}”。这里是本机的演示云端，回复是固定的。`
      const headers = { 'Content-Type': 'text/event-stream; charset=utf-8', 'Cache-Control': 'no-cache' }
      return new Reply(200, headers, () => events(String(body.model ?? 'local'), text))
    },
  }),
]
