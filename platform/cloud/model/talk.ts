import { isRecord, type PlainRecord } from '#common/checks.ts'
import { recordsIn } from '../core/route.ts'
import type { TakeFault } from '../core/scripted-replies.ts'
import type { Answer } from './writer.ts'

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
  typeof content === 'string' ? [{ type: 'text', text: content }] : recordsIn(content)

const textOf = (content: unknown): string =>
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
  const messages = recordsIn(body.messages)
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

/** One of the parts that the scripted model plays. It remembers nothing: all it knows stands in the request. */
export type Role = { fits(talk: Talk): boolean; next(talk: Talk, takeFault: TakeFault): Answer }

/** One kind of work from its first call to the closing words; each request goes on where the calls so far have led. */
export type Flow = (talk: Talk) => Answer

export const call = (name: string, input: PlainRecord, text?: string): Answer => ({ text, calls: [{ name, input }] })

export const lastCall = ({ done }: Talk, name: string): Done | undefined => done.findLast(entry => entry.name === name)

/** A step that is skipped where its tool isn't offered, and taken once. */
export const mayCall = (talk: Talk, name: string) => talk.tools.includes(name) && !lastCall(talk, name)

/** The id of an offered skill whose id or description fits. */
export const skillFor = ({ system, tools }: Talk, subject: RegExp): string | undefined =>
  tools.includes('skill')
    ? [...system.matchAll(/^- ([\w-]+)：(.+)$/gm)].find(([line]) => subject.test(line))?.[1]
    : undefined

/** Why a call failed, in words for the user: the rest of a result is meant for the model. */
export function reasonOf({ result }: Done): string {
  if (result.includes('用户没有同意')) return '你没有允许，这一步就没有做。'
  return `${result.trim().split(/[。\n]/)[0]}。`
}

export type Business = { name: string; trade: string; customers: string; products: string }

const short = (text: string, most: number) => {
  const [first = ''] = text.trim().split(/[\n。；]/)
  return first.length > most ? `${first.slice(0, most)}…` : first
}

/** What the user has saved about the business, from the prompt; empty where nothing is saved. */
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
