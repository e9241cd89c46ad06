/*
 * Derives what can be shown of a request from its conversation's log: the outcome, a preview of
 * the article and the rows of progress. Nothing is stored here, so the same log and record give
 * the same result at each poll. Calls and their results are separate events, matched by call id.
 * The outcome starts from the general receipt, which an accepted submission then overrides, and a
 * recorded refusal can explain a turn that ended without an answer.
 */
import type { GrowthHostReceipt } from '#common/agent/article-request.ts'
import type { LogEvent } from '#common/agent/events.ts'
import { mentorReceipt } from '#common/agent/receipts.ts'
import { isModelAnswer } from '#common/articles/method/index.ts'
import { readingLabel } from '#common/articles/tasks.ts'
import { isRecord } from '#common/checks.ts'
import type { GrowthHostRecord } from './host-index.ts'
import { type ArticlePreview, partialArticle } from './partial-article.ts'
import { refusalReason } from './requests.ts'

type Outcome = Pick<GrowthHostReceipt, 'status' | 'message' | 'answer'>

type Call = Extract<LogEvent, { type: 'tool/call' }>['data']

const submissions = ['submit_content', 'submit_expression']

/** The last submission that passed the check. */
function lastAccepted(turn: readonly LogEvent[]): Call | undefined {
  // A result carries the id of its call but is a separate event, so the accepted ids are gathered
  // first. A call that was refused or has no result yet is passed over, and an earlier accepted
  // one can still be found.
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
    // The article arrives as a string and is passed on unchanged; any other result becomes JSON
    // text. For a missing result `JSON.stringify` gives undefined, which ends in the same failure
    // as arguments that can't be parsed.
    const answer = name === 'submit_content' && typeof result === 'string' ? result : JSON.stringify(result)
    if (answer !== undefined) return { status: 'succeeded', answer }
  } catch {}
  return { status: 'failed', message: '内容提交格式不完整，请重试' }
}

/** Why the last refused submission was refused. */
function lastRefusal(turn: readonly LogEvent[]): string | undefined {
  const reasons = turn.flatMap(event => {
    // Errors of other tools pass through here too. They give no reason unless their first part is
    // a text in the form that `refusalReason` recognises.
    const [part] = event.type === 'tool/result' && event.data.message.isError ? event.data.message.content : []
    return (part?.type === 'text' && refusalReason(part.text)) || []
  })
  return reasons.at(-1)
}

/** Derives a request's status from its conversation's log; `turn` is the request's part of the log. */
export function outcomeOf(events: readonly LogEvent[], turn: readonly LogEvent[], record: GrowthHostRecord): Outcome {
  const { status, answer, message } = mentorReceipt(events, record.key, record)
  // This comes before the search for submissions: while the receipt is pending, even an accepted
  // submission isn't handed out as the answer.
  if (status === 'pending') return { status, message }
  if (status === 'unknown')
    return record.cancelRequested
      ? { status: 'cancelled', message: '已停止生成' }
      : { status, message: '生成已中断，请查询本次结果' }
  // After an accepted submission the model only says goodbye. The answer is paid, whatever becomes of that call.
  const accepted = status === 'succeeded' || !record.cancelRequested ? lastAccepted(turn) : undefined
  if (accepted) return submitted(accepted)
  // A turn can succeed as a conversation and still contain no usable answer. The last refusal then
  // says more than the model's closing words; without one, the receipt stands as it is.
  const reason = status === 'succeeded' && !isModelAnswer(answer) ? lastRefusal(turn) : undefined
  return reason ? { status: 'failed', message: reason } : { status, answer, message }
}

/** A preview from the log. It lacks what was streamed before the host's last start. */
export function loggedPreview(turn: readonly LogEvent[]): ArticlePreview | null {
  // Newest first. A call whose arguments yield no article is skipped, so an older submission can
  // still be shown.
  for (const event of turn.toReversed()) {
    const found =
      event.type === 'tool/call' && event.data.name === 'submit_content' ? partialArticle(event.data.arguments) : null
    if (found) return found
  }
  return null
}

type ProgressRow = NonNullable<GrowthHostReceipt['stages']>[number]
type State = 'running' | 'succeeded' | 'failed'

/**
 * The newest rows are kept: of 75 steps, the first 15 are dropped.
 */
const MOST_ROWS = 60
const LONGEST_ADDRESS = 2048

const submission: Record<State, string> = {
  running: '正在检查内容格式',
  succeeded: '内容格式检查通过',
  failed: '本次内容格式检查未通过',
}

/** The labels of a step. They contain nothing that a tool or the model has said. */
const steps: Record<string, { label: string; details: Record<State, string> }> = {
  web_search: {
    label: '搜索资料',
    details: {
      running: '正在检索与选题相关的公开资料',
      succeeded: '已完成公开资料检索',
      failed: '本次检索未完成',
    },
  },
  web_fetch: {
    label: readingLabel,
    details: { running: '正在读取参考页面', succeeded: '已读取参考页面', failed: '这份资料暂时无法读取' },
  },
  submit_content: { label: '校验并提交内容', details: submission },
  submit_expression: { label: '核对表达依据', details: submission },
}

/** The URL of the page that was read; omitted where it may contain a secret. */
function addressOf(argumentsText: string): string | undefined {
  let given: unknown
  try {
    given = JSON.parse(argumentsText || '{}')
  } catch {
    return undefined
  }
  const address = isRecord(given) && typeof given.url === 'string' ? given.url : ''
  if (!URL.canParse(address)) return undefined
  const { protocol, username, password, href } = new URL(address)
  // An address is omitted whole, not shortened: a query such as `?page=2&token=x` matches at
  // `&token=`, and then the row appears without a URL. The test runs on the full address, before
  // it is cut to its maximum length.
  const isOpen = protocol === 'https:' && !username && !password
  return isOpen && !/[?&](?:token|key|secret|auth|signature)=/i.test(href) ? href.slice(0, LONGEST_ADDRESS) : undefined
}

/** The searches, pages and submissions of a log from `start` on. */
export function publicToolStages(events: readonly LogEvent[], key: string, start = 0): ProgressRow[] {
  // Results are read from the whole log, whatever `start` is. A call without a result counts as
  // running.
  const outcomes = new Map<string, State>()
  for (const event of events) {
    if (event.type !== 'tool/result') continue
    const { toolCallId, isError } = event.data.message
    outcomes.set(toolCallId, isError ? 'failed' : 'succeeded')
  }
  return events
    .slice(start)
    .flatMap((event): ProgressRow[] => {
      if (event.type !== 'tool/call') return []
      const { name, callId, arguments: given } = event.data
      // Tool names come from the log. Without `hasOwn`, a name such as `constructor` would find an
      // inherited property instead of a step.
      const step = Object.hasOwn(steps, name) ? steps[name] : undefined
      if (!step) return []
      const state = outcomes.get(callId) ?? 'running'
      const url = name === 'web_fetch' ? addressOf(given) : undefined
      return [{ id: `${key}:${callId}`, state, label: step.label, detail: step.details[state], ...(url && { url }) }]
    })
    .slice(-MOST_ROWS)
}
