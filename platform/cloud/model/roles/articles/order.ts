import { isRecord, type PlainRecord } from '#common/checks.ts'
import { recordIn, type Talk } from '../../talk.ts'
import { type Business, businessOf } from '../helper/business.ts'

/** What a stage of an article task asks for, as it stands in the instruction and the context. */
export type ArticleOrder = {
  /** The stage's own part of the instruction. */
  text: string
  /** The user's words. */
  wish: string
  workflow: string
  /** What is to change on a cover. */
  feedback: string
  /** Most visible characters of the text, or of a title. */
  limit: number
  allowSearch: boolean
  referenceUrl: string
  referenceText: string
  account: PlainRecord
  article: PlainRecord
  business: Business
}

const recordOf = (value: unknown): PlainRecord => (isRecord(value) ? value : {})
const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** The context breaks up braces, lest somebody's text becomes a variable of the prompt. */
const parsed = (json: string) => recordIn(json.replaceAll('{\u200b', '{'))

const HEAD = '任务参考数据（JSON）：'

function surroundings(system: string): PlainRecord {
  const head = system.indexOf(HEAD)
  const start = system.indexOf('{', head)
  const end = system.indexOf('\n}', start)
  return head < 0 || start < 0 || end < 0 ? {} : parsed(system.slice(start, end + 2))
}

export function orderOf({ words, system }: Talk): ArticleOrder {
  const text = words.slice(words.indexOf('本轮任务：') + 1)
  const { account, article, task } = surroundings(system)
  const { instruction, workflow, coverFeedback, constraints, referenceUrl, referenceText } = recordOf(task)
  const { maxVisibleChars, allowSearch } = recordOf(constraints)
  return {
    text,
    wish: textOf(instruction),
    workflow: textOf(workflow),
    feedback: textOf(coverFeedback),
    allowSearch: allowSearch === true,
    limit: typeof maxVisibleChars === 'number' ? maxVisibleChars : 100_000,
    referenceUrl: textOf(referenceUrl),
    referenceText: textOf(referenceText),
    account: recordOf(account),
    article: recordOf(article),
    business: businessOf(system),
  }
}

/** A record that stands in the context below its name. */
export const contextRecord = (system: string, name: string): PlainRecord =>
  parsed(new RegExp(`^${name}（[^）\\n]*）：\\n(.+)$`, 'm').exec(system)?.[1] ?? '')

/** The record that follows the words in the instruction; a long one has moved to the context. */
export function embeddedRecord(system: string, text: string, words: string): PlainRecord {
  const after = text.slice(text.indexOf(words))
  const moved = /^见上下文末尾的 (\w+)$/m.exec(after)?.[1]
  return moved ? contextRecord(system, moved) : parsed(/^\{.*$/m.exec(after)?.[0] ?? '')
}
