import { isRecord, type PlainRecord } from '../checks.ts'
import type { ContentPart, LogEvent } from './events.ts'

/** The outcome of a prompt, read from the conversation's log by the request id under which it was sent. */

/** The sender's own record of a prompt. */
export type StoredPrompt = {
  /** "prepared": sent, but not confirmed yet. "failed": it never arrived. */
  state: 'prepared' | 'accepted' | 'failed'
  message?: string
}

export type Knowledge = { title: string; content: string }
export type MentorReceipt = {
  status: 'succeeded' | 'failed' | 'unknown' | 'pending'
  answer?: string
  /** What the mentor found in the knowledge base. */
  knowledge?: Knowledge[]
  message?: string
}

const textOf = (content: readonly { type: string; text?: string }[]) =>
  content.flatMap(part => (part.type === 'text' ? [part.text] : [])).join('\n')

/** Whether the log shows that the prompt with this request id arrived. */
export const wasAdmitted = (events: readonly LogEvent[], key: string): boolean =>
  events.some(event => isPrompt(event, key) || inserts(event, key))

const isPrompt = (event: LogEvent, key: string) =>
  event.type === 'user/message' && event.data.source.kind === 'user' && event.data.source.rpcId === key

const inserts = (event: LogEvent, key: string) =>
  event.type === 'agent/inbox/spliced' &&
  event.data.inserted.some(({ source }) => source.kind === 'user' && source.rpcId === key)

/** The log entries of the prompt's turn, from the prompt to the turn's end. Empty until a turn has started on it. */
export function turnOf(events: readonly LogEvent[], key: string): readonly LogEvent[] {
  const start = events.findIndex(event => isPrompt(event, key))
  if (start < 0) return []
  const begun = events.findLast(({ type }, at) => type === 'turn/start' && at < start)
  const end = events.findIndex(
    (event, at) =>
      at > start && event.type === 'turn/end' && (begun?.type !== 'turn/start' || event.data.turn === begun.data.turn),
  )
  return events.slice(start, end < 0 ? undefined : end + 1)
}

/** The text of a finished answer. Empty if the message calls tools or was interrupted. */
function answerOf(event: LogEvent): string {
  if (event.type !== 'assistant/message' || event.data.interrupted) return ''
  const { content } = event.data.message
  return content.some(({ type }) => type.startsWith('tool')) ? '' : textOf(content)
}

type MentorMessage = {
  id: string
  role: 'user' | 'assistant'
  content: string
  /** Unix seconds. */
  created_at: number
}

/** The messages of both sides, without tool calls and other steps between them. */
export function mentorMessages(events: readonly LogEvent[]): MentorMessage[] {
  return events.flatMap((event): MentorMessage[] => {
    const said =
      event.type === 'user/message' && event.data.source.kind === 'user'
        ? { role: 'user' as const, id: event.data.id, content: textOf(event.data.content) }
        : event.type === 'assistant/message'
          ? { role: 'assistant' as const, id: event.data.message.id, content: answerOf(event) }
          : null
    return said?.content ? [{ ...said, id: said.id || String(event.seq), created_at: event.time / 1000 }] : []
  })
}

function itemsOf(content: readonly ContentPart[]): PlainRecord[] {
  try {
    const found: unknown = JSON.parse(textOf(content))
    return isRecord(found) && Array.isArray(found.items) ? found.items.filter(isRecord) : []
  } catch {
    return []
  }
}

function knowledgeOf(turn: readonly LogEvent[]): Knowledge[] {
  const searches = turn.flatMap(event =>
    event.type === 'tool/call' && event.data.name === 'search_ip_knowledge' ? [event.data.callId] : [],
  )
  const found = new Map<string, Knowledge>()
  for (const event of turn) {
    if (event.type !== 'tool/result') continue
    const { isError, toolCallId, content } = event.data.message
    if (isError || !searches.includes(toolCallId)) continue
    for (const item of itemsOf(content)) {
      const { title, content: text } = item
      if (typeof title === 'string' && typeof text === 'string')
        found.set(JSON.stringify([title, text]), { title, content: text })
    }
  }
  return [...found.values()]
}

/** The outcome of a prompt. `stored` counts only while the log doesn't contain the prompt. */
export function mentorReceipt(events: readonly LogEvent[], key: string, stored?: StoredPrompt): MentorReceipt {
  const turn = turnOf(events, key)
  if (!turn.length) {
    const waiting = events.findIndex(event => inserts(event, key))
    const broken =
      waiting >= 0 &&
      events.find((event, at) => at > waiting && event.type === 'turn/end' && event.data.reason.kind === 'error')
    if (broken && broken.type === 'turn/end')
      return { status: 'failed', message: broken.data.reason.error?.message || '导师任务未能启动，原请求已保留' }
    const status = stored?.state === 'failed' ? 'failed' : stored?.state === 'prepared' ? 'unknown' : 'pending'
    return { status, message: stored?.message }
  }
  const end = turn.at(-1)
  if (end?.type !== 'turn/end') return { status: 'pending' }

  const { kind, error } = end.data.reason
  const answers = turn.map(answerOf).filter(Boolean)
  if (kind === 'completed' && answers.length) {
    const knowledge = knowledgeOf(turn)
    return { status: 'succeeded', answer: answers.join('\n\n'), ...(knowledge.length && { knowledge }) }
  }
  if (kind === 'interrupted') return { status: 'unknown', message: '任务曾被中断，原请求结果待核对。' }
  if (kind === 'max-tokens') return { status: 'failed', message: '回答超过当前输出上限，请缩小问题范围。' }
  return { status: 'failed', message: error?.message || '回复未完成，请检查连接后重新提问。' }
}
