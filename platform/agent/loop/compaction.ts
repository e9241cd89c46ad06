import { Failure } from '#common/failure.ts'
import type { LiveSession } from '../sessions/store.ts'
import { estimateTokens, type Message } from './history.ts'

/** From this share of the model's window on, a summary stands for the older turns. */
const FULL = 0.8

const SUMMARY_SYSTEM =
  '你负责为一段对话写交接摘要。只依据对话内容，用中文写清：用户是谁、做什么生意；用户想要什么、定下了什么；' +
  '已完成的步骤和得到的数字；生成的文件及其路径；仍未完成的事和等待查询的请求编号。不要回答问题，不要调用工具，不要编造。'

export const asksToCompact = (words: string) => words.trim() === '/compact'

export const isFull = (system: string, messages: readonly Message[], window: number) =>
  estimateTokens(system) + estimateTokens(messages) > window * FULL

const said = { user: '用户', assistant: '帮手' }

/** Calls and results as plain lines: the summary needs no tools. */
const transcript = (messages: readonly Message[]): string =>
  messages
    .flatMap(({ role, content }) =>
      content.map(block => {
        if (block.type === 'text') return `${said[role]}：${block.text}`
        if (block.type === 'tool_use') return `帮手使用 ${block.name}：${JSON.stringify(block.input)}`
        if (block.type === 'tool_result')
          return `结果：${block.content.map(part => (part.type === 'text' ? part.text : '')).join('\n')}`
        return '[图片]'
      }),
    )
    .join('\n\n')

/** Has the model sum up `messages` and lets the summary stand for the log up to `throughSeq`. */
export async function compact({
  session,
  messages,
  throughSeq,
  ask,
}: {
  session: LiveSession
  messages: readonly Message[]
  throughSeq: number
  ask(system: string, text: string): Promise<string>
}): Promise<void> {
  const summary = await ask(SUMMARY_SYSTEM, `${transcript(messages)}\n\n请写出以上对话的交接摘要。`)
  if (!summary.trim()) throw new Failure('前面的对话没能整理成摘要，请新建对话继续。')
  session.append([{ type: 'session/compacted', data: { throughSeq, summary } }])
}
