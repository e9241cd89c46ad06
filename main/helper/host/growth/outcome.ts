import type { GrowthHostReceipt } from '#common/agent/article-request.ts'
import type { LogEvent } from '#common/agent/events.ts'
import { mentorReceipt } from '#common/agent/receipts.ts'
import { isRecord } from '#common/checks.ts'
import type { GrowthHostRecord } from './host-index.ts'
import { type ArticlePreview, partialArticle } from './partial-article.ts'

type Outcome = Pick<GrowthHostReceipt, 'status' | 'message' | 'answer'>

type Call = Extract<LogEvent, { type: 'tool/call' }>['data']

const submissions = ['submit_content', 'submit_expression']

/** The last answer that the check has let through. */
function lastAccepted(turn: readonly LogEvent[]): Call | undefined {
  const accepted = new Set(
    turn.flatMap(event =>
      event.type === 'tool/result' && !event.data.message.isError ? [event.data.message.toolCallId] : [],
    ),
  )
  const call = turn.findLast(
    event => event.type === 'tool/call' && submissions.includes(event.data.name) && accepted.has(event.data.callId),
  )
  return call?.type === 'tool/call' ? call.data : undefined
}

function submitted({ name, arguments: text }: Call): Outcome {
  try {
    const given: unknown = JSON.parse(text)
    const result = isRecord(given) ? given.result : undefined
    const answer = name === 'submit_content' && typeof result === 'string' ? result : JSON.stringify(result)
    if (answer !== undefined) return { status: 'succeeded', answer }
  } catch {}
  return { status: 'failed', message: '内容提交格式不完整，请重试' }
}

/** How a request stands, by the log of its conversation; `turn` is its own part of that. */
export function outcomeOf(events: readonly LogEvent[], turn: readonly LogEvent[], record: GrowthHostRecord): Outcome {
  const { status, answer, message } = mentorReceipt(events, record.key, record)
  if (status === 'unknown')
    return record.cancelRequested
      ? { status: 'cancelled', message: '已停止生成' }
      : { status, message: '生成已中断，请查询本次结果' }
  if (status !== 'succeeded') return { status, message }
  const call = lastAccepted(turn)
  return call ? submitted(call) : { status, answer }
}

/** The article as the log has it: what was streamed before the host's last start is gone. */
export function loggedPreview(turn: readonly LogEvent[]): ArticlePreview | null {
  for (const event of turn.toReversed()) {
    const found =
      event.type === 'tool/call' && event.data.name === 'submit_content' ? partialArticle(event.data.arguments) : null
    if (found) return found
  }
  return null
}
