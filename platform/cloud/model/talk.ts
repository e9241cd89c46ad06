import { isRecord, type PlainRecord } from '#common/checks.ts'
import { listOf } from '../core/director.ts'

/** A call that the model made earlier in this turn, with what came back. */
export type Done = { name: string; input: PlainRecord; result: string; failed: boolean }

/** A request to the model, as the roles read it. */
export type Talk = {
  system: string
  /** The names of the offered tools. */
  tools: readonly string[]
  /** The type of the one tool that the cloud itself carries out, if any. */
  serverTool: string | null
  /** What the user said last; the calls since then stand in `done`. */
  words: string
  done: readonly Done[]
  /** The calls of earlier turns, the oldest first. Long results have lost their middle. */
  before?: readonly Done[]
  /** Everything that the user has said, the oldest first. */
  said: readonly string[]
}

/** The blocks of a message's or a result's content, which may be one plain text. */
export const blocksOf = (content: unknown): PlainRecord[] =>
  typeof content === 'string' ? [{ type: 'text', text: content }] : listOf(content)

export const textOf = (content: unknown): string =>
  blocksOf(content)
    .filter(({ type }) => type === 'text')
    .map(({ text }) => String(text))
    .join('\n')

/** The record that a text is; one without members where it is none. */
export function recordIn(json: string): PlainRecord {
  try {
    const value: unknown = JSON.parse(json)
    return isRecord(value) ? value : {}
  } catch {
    return {}
  }
}

/** The calls that a summary of older turns still names, with their ids. Words of the user can look like one. */
const keptCalls = (summary: string): Done[] =>
  [...summary.matchAll(/^- (\w+) (\{.*\})$/gm)].map(([, name = '', ids = '']) => ({
    name,
    input: recordIn(ids),
    result: '',
    failed: false,
  }))

export function talkOf(body: PlainRecord): Talk {
  const messages = listOf(body.messages)
  const said: string[] = []
  const before: Done[] = []
  let done: Done[] = []
  const open = new Map<unknown, Done>()
  for (const { role, content } of messages) {
    const blocks = blocksOf(content)
    if (role === 'assistant') {
      for (const { type, id, name, input } of blocks) {
        if (type === 'tool_use')
          open.set(id, { name: String(name), input: isRecord(input) ? input : {}, result: '', failed: false })
      }
      continue
    }
    for (const block of blocks) {
      const call = block.type === 'tool_result' && open.get(block.tool_use_id)
      if (call) done.push({ ...call, result: textOf(block.content), failed: block.is_error === true })
    }
    // The summary may stand in one message with what the user says next. It is none of the user's words.
    const summary = blocks.find(({ text }) => String(text).startsWith('以下是此前对话的摘要'))
    before.push(...keptCalls(String(summary?.text)))
    // A new message may follow in the same breath as the results of a turn that was ended.
    const words = textOf(blocks.filter(block => block !== summary)).trim()
    if (words) {
      said.push(words)
      before.push(...done)
      done = []
    }
  }
  const tools = listOf(body.tools)
  return {
    system: textOf(body.system),
    tools: tools.map(({ name }) => String(name)),
    serverTool: tools.map(({ type }) => type).find((type): type is string => /^web_search_/.test(String(type))) ?? null,
    words: said.at(-1) ?? '',
    done,
    before,
    said,
  }
}
