import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import type { LiveSession } from '../sessions/store.ts'
import { estimateTokens, type Message, SUMMARY_INTRO, shortened } from './history.ts'

/** When the history takes this share of the model's context window, the older turns are summarised. */
const FULL = 0.8

const SUMMARY_SYSTEM =
  '你负责为一段对话写交接摘要。只依据对话内容，用中文写清：用户是谁、做什么生意；用户想要什么、定下了什么；' +
  '已完成的步骤和得到的数字；生成的文件及其路径；仍未完成的事和等待查询的请求编号。不要回答问题，不要调用工具，不要编造。'

export const asksToCompact = (words: string) => words.trim() === '/compact'

export const isFull = (system: string, messages: readonly Message[], window: number) =>
  estimateTokens(system) + estimateTokens(messages) > window * FULL

const said = { user: '用户', assistant: '帮手' }

function lineOf(role: Message['role'], block: Message['content'][number]): string {
  if (block.type === 'text') return `${said[role]}：${shortened(block.text)}`
  if (block.type === 'tool_use') return `帮手使用 ${block.name}：${shortened(JSON.stringify(block.input))}`
  if (block.type === 'tool_result')
    return `结果：${shortened(block.content.map(part => (part.type === 'text' ? part.text : '')).join('\n'))}`
  return '[图片]'
}

/**
 * The conversation as plain text for the summary, which is made without tools. If it is too long, it keeps its
 * beginning, which may be an earlier summary, and the newest lines that fit.
 */
function transcript(messages: readonly Message[], longest: number): string {
  const [first = '', ...lines] = messages.flatMap(({ role, content }) => content.map(block => lineOf(role, block)))
  let left = longest - first.length
  const from = lines.findLastIndex(line => {
    left -= line.length
    return left < 0
  })
  return [first, ...(from < 0 ? [] : ['…（中间省略）…']), ...lines.slice(from + 1)].join('\n\n')
}

const MOST_CALLS_KEPT = 20
const isId = (name: string) => name === 'key' || name.endsWith('_id')

/**
 * The newest tool calls with an id or an idempotency key in their arguments, one per line. They are added to the summary
 * word for word: if the model forgot the id of an order, it would order again.
 */
function namedCalls(messages: readonly Message[]): string {
  const lines: string[] = []
  for (const block of messages.flatMap(({ content }) => content)) {
    // An earlier summary ends with these lines.
    if (block.type === 'text' && block.text.startsWith(SUMMARY_INTRO))
      lines.push(...(block.text.match(/^- \w+ \{.*\}$/gm) ?? []))
    if (block.type !== 'tool_use' || !isRecord(block.input)) continue
    const told = Object.entries(block.input).filter(([, value]) => typeof value === 'string')
    if (!told.some(([name]) => isId(name))) continue
    const named = Object.fromEntries(told.filter(([name]) => isId(name) || name === 'action'))
    lines.push(`- ${block.name} ${JSON.stringify(named)}`)
  }
  const newest = lines.filter((line, at) => lines.lastIndexOf(line) === at).slice(-MOST_CALLS_KEPT)
  return newest.length ? `\n\n工具用过的编号，继续和查询时照用，不要重新提交：\n${newest.join('\n')}` : ''
}

/** Has the model summarise `messages`. From then on the summary replaces the log up to `throughSeq` in the history. */
export async function compact({
  session,
  messages,
  throughSeq,
  window,
  ask,
}: {
  session: LiveSession
  messages: readonly Message[]
  throughSeq: number
  /** The model's context window in tokens; a character counts as less than one. */
  window: number
  ask(system: string, text: string): Promise<string>
}): Promise<void> {
  const summary = await ask(SUMMARY_SYSTEM, `${transcript(messages, window * FULL)}\n\n请写出以上对话的交接摘要。`)
  if (!summary.trim()) throw new Failure('前面的对话没能整理成摘要，请新建对话继续。')
  session.append([{ type: 'session/compacted', data: { throughSeq, summary: summary.trim() + namedCalls(messages) } }])
}
