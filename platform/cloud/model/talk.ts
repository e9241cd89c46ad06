import { isRecord, type PlainRecord } from '#common/checks.ts'
import { recordsIn } from '../core/route.ts'
import type { TakeFault } from '../core/scripted-replies.ts'
import type { Answer } from './writer.ts'

/** A tool call of the model with its result. */
export type ToolCall = { name: string; input: PlainRecord; result: string; failed: boolean }

/** A parsed request to the model. */
export type Talk = {
  system: string
  /** The names of the offered tools. */
  tools: readonly string[]
  /** The type of the tool that the cloud itself runs, if any. */
  serverTool: string | null
  /** The user's last message. `done` holds the tool calls since then. */
  words: string
  done: readonly ToolCall[]
  /** The tool calls of earlier turns, oldest first. The middle of long results may be missing. */
  before?: readonly ToolCall[]
  /** All messages of the user, oldest first. */
  said: readonly string[]
}

/** The blocks of a message or tool result, whose content may also be a plain text. */
export const blocksOf = (content: unknown): PlainRecord[] =>
  typeof content === 'string' ? [{ type: 'text', text: content }] : recordsIn(content)

const textOf = (content: unknown): string =>
  blocksOf(content)
    .filter(({ type }) => type === 'text')
    .map(({ text }) => String(text))
    .join('\n')

/** Parses a JSON record; an empty one if the text is none. */
export function recordIn(json: string): PlainRecord {
  try {
    const value: unknown = JSON.parse(json)
    return isRecord(value) ? value : {}
  } catch {
    return {}
  }
}

/** The tool calls that a summary of older turns lists, with their ids. Lines of the user may look like one. */
const keptCalls = (summary: string): ToolCall[] =>
  [...summary.matchAll(/^- (\w+) (\{.*\})$/gm)].map(([, name = '', ids = '']) => ({
    name,
    input: recordIn(ids),
    result: '',
    failed: false,
  }))

export function talkOf(body: PlainRecord): Talk {
  const messages = recordsIn(body.messages)
  const said: string[] = []
  const before: ToolCall[] = []
  let done: ToolCall[] = []
  const open = new Map<unknown, ToolCall>()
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
    // The summary may share a message with the user's next words, but isn't part of them.
    const summary = blocks.find(({ text }) => String(text).startsWith('以下是此前对话的摘要'))
    before.push(...keptCalls(String(summary?.text)))
    // A new user message may be in the same request as the results of a turn that was stopped.
    const words = textOf(blocks.filter(block => block !== summary)).trim()
    if (words) {
      said.push(words)
      before.push(...done)
      done = []
    }
  }
  const tools = recordsIn(body.tools)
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

/** The user's words without the names of attached files. */
export const withoutFiles = (words: string) => words.replace(/\[(图片|文件)：[^\]\n]*\]/g, '').trim()

/** One of the scripted model's roles. Roles are stateless: everything they know is in the request. */
export type Role = { fits(talk: Talk): boolean; next(talk: Talk, takeFault: TakeFault): Answer }

/** Answers one kind of task. The tool calls so far tell which step is next. */
export type Flow = (talk: Talk) => Answer

export const call = (name: string, input: PlainRecord, text?: string): Answer => ({ text, calls: [{ name, input }] })

export const lastCall = ({ done }: Talk, name: string): ToolCall | undefined =>
  done.findLast(entry => entry.name === name)

/** Whether a tool is offered and hasn't been called in this turn. */
export const mayCall = (talk: Talk, name: string) => talk.tools.includes(name) && !lastCall(talk, name)

/** The name of a file that this conversation writes: if another one had kept the wanted name, it was saved as a new one. */
export const writtenAs = ({ before = [], done }: Talk, wanted: string): string =>
  [...before, ...done]
    .filter(({ name }) => name === 'write')
    .reduce((path, { input, result }) => {
      const [, saved] = /^已另存为 (.+?)，接着改请用这个名称/.exec(result) ?? []
      return saved && input.path === path ? saved : path
    }, wanted)

/** The id of an offered skill whose id or description matches. */
export const skillFor = ({ system, tools }: Talk, subject: RegExp): string | undefined =>
  tools.includes('skill')
    ? [...system.matchAll(/^- ([\w-]+)：(.+)$/gm)].find(([line]) => subject.test(line))?.[1]
    : undefined

/** The first sentence of a failed call's result, for the user. The rest is meant for the model. */
export function reasonOf({ result }: ToolCall): string {
  if (result.includes('用户没有同意')) return '你没有允许，这一步就没有做。'
  return `${result.trim().split(/[。\n]/)[0]}。`
}

export type Business = { name: string; trade: string; customers: string; products: string }

const short = (text: string, most: number) => {
  const [first = ''] = text.trim().split(/[\n。；]/)
  return first.length > most ? `${first.slice(0, most)}…` : first
}

/** The user's saved business context, from the system prompt; empty where nothing is saved. */
export function businessOf(system: string): Business {
  const [, json = '[]'] = /资料（JSON）：\s*\n(\[[\s\S]*?\n\]|\[\])/.exec(system) ?? []
  const values = new Map<string, string>()
  try {
    const sections: unknown = JSON.parse(json)
    for (const section of Array.isArray(sections) ? sections : [])
      if (isRecord(section) && isRecord(section.内容))
        for (const [label, value] of Object.entries(section.内容)) values.set(label, String(value))
  } catch {}
  const value = (label: string, most: number) => short(values.get(label) ?? '', most)
  return {
    name: value('IP 名称', 20),
    trade: value('行业信息', 40),
    customers: value('目标客群', 40),
    products: value('产品和服务', 40),
  }
}
