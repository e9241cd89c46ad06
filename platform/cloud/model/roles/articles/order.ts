import { untitled } from '#common/articles/records.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { type Business, businessOf, recordIn, type Talk } from '../../talk.ts'

/** The request of one stage of an article task, parsed from the instruction and the context. */
export type ArticleOrder = {
  /** The stage's own part of the instruction. */
  text: string
  /** The user's words. */
  wish: string
  workflow: string
  /** The changes that the user wants on a cover. */
  feedback: string
  /** The largest number of visible characters of the text, or of a title. */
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

/** Parses JSON of the context, in which a zero-width space after each brace prevents template variables. */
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

/** A named record in the context. */
export const contextRecord = (system: string, name: string): PlainRecord =>
  parsed(new RegExp(`^${name}（[^）\\n]*）：\\n(.+)$`, 'm').exec(system)?.[1] ?? '')

/** The record behind these words in the instruction. Long ones are in the context, under a name. */
export function embeddedRecord(system: string, text: string, words: string): PlainRecord {
  const after = text.slice(text.indexOf(words))
  const moved = /^见上下文末尾的 (\w+)$/m.exec(after)?.[1]
  return moved ? contextRecord(system, moved) : parsed(/^\{.*$/m.exec(after)?.[0] ?? '')
}

/** The values for an article's templates. */
export type Subject = { subject: string; thing: string; shop: string; title: string }

const notes = /^(?:切入角度|内容大纲|读者感受|文章体裁|补充要求|本次封面修改意见)：/
/** Default wishes of the page, which name no subject. */
const unspecific = /我的业务背景|参考文章的结构|根据(?:当前|本篇)?(?:文章|正文)/
const orders = /^(?:请|帮|麻烦|给我|写|生成|重新|再|把|来一)|不超过|字以内|[1-6一二三四五六]张/
const things =
  /鲜花|花束|玫瑰|绿植|茶叶|茶|咖啡豆|咖啡|面包|蛋糕|可颂|吐司|饼干|月饼|粽子|包子|早餐|水果|草莓|橙子|奶茶|护肤品|面膜|礼盒|文具|玩具|花(?![钱费时])/

const cut = (text: string, most: number) => [...text].slice(0, most).join('')

/** The subject of a wish, without "write me an article on". */
export function topicOf(wish: string): string {
  const lines = wish.split('\n').map(line => line.trim())
  const line = lines.find(text => text && !notes.test(text)) ?? lines.find(Boolean)?.replace(notes, '') ?? ''
  if (unspecific.test(line)) return ''
  const bare = line
    .replace(/^(?:请|帮我|麻烦|给我|你|再|重新)*(?:写|生成|来|做|出)(?:一?[篇个份组])?/, '')
    .replace(/^(?:关于|有关|介绍|讲讲|聊聊)/, '')
    .split(/[，。！？；,!?;]/)[0]
  return cut(
    (bare ?? '').replace(/的?(?:公众号|介绍)?(?:文章|推文|短文|长文|选题)$/, '').replace(/[《》“”「」"]/g, ''),
    24,
  ).trim()
}

const isTitle = (line: string) =>
  [...line].length >= 8 && [...line].length <= 40 && !notes.test(line) && !unspecific.test(line) && !orders.test(line)

/** A title that the user has given; empty for the default title. */
export const named = (title: unknown) => (typeof title === 'string' && title !== untitled ? title.trim() : '')

/** The first item of a list, if it is short enough for a name. */
function brief(text: string): string {
  const [name = ''] = text.split(/[、，,；和与及]/)
  return name.length <= 8 ? name : ''
}

export function subjectOf({ wish, article, account, business, referenceText }: ArticleOrder, own = ''): Subject {
  const first = referenceText.trim().split('\n')[0] ?? ''
  const [trade, product] = [business.trade, business.products].map(brief)
  const subject =
    own || topicOf(wish) || topicOf(first) || topicOf(named(article.title)) || trade || product || '小店日常'
  const line = wish.split('\n')[0]?.trim() ?? ''
  return {
    subject,
    thing: things.exec(`${subject}${wish}`)?.[0] ?? (product || '东西'),
    shop: cut(named(account.name) || business.name, 16) || '店里',
    // A title that the user has chosen stays unchanged.
    title: isTitle(line) ? line : '',
  }
}

export const fill = (text: string, values: Subject) =>
  text.replace(/\{(subject|thing|shop)\}/g, (_, name: 'subject' | 'thing' | 'shop') => values[name])

/** A number that depends on the words only. */
export const numberOf = (words: string) => [...words].reduce((sum, letter) => sum + (letter.codePointAt(0) ?? 0), 0)
