import { untitled } from '#common/articles/records.ts'
import type { ArticleOrder } from './order.ts'

/** What an article is about, and the words that make it this shop's. */
export type Subject = { subject: string; thing: string; shop: string; title: string }

const notes = /^(?:切入角度|内容大纲|读者感受|文章体裁|补充要求|本次封面修改意见)：/
/** The page's own wishes, which name no subject. */
const unspecific = /我的业务背景|参考文章的结构|根据(?:当前|本篇)?(?:文章|正文)/
const orders = /^(?:请|帮|麻烦|给我|写|生成|重新|再|把|来一)|不超过|字以内|[1-6一二三四五六]张/
const things =
  /鲜花|花束|玫瑰|绿植|茶叶|茶|咖啡豆|咖啡|面包|蛋糕|可颂|吐司|饼干|月饼|粽子|包子|早餐|水果|草莓|橙子|奶茶|护肤品|面膜|礼盒|文具|玩具|花(?![钱费时])/

const cut = (text: string, most: number) => [...text].slice(0, most).join('')

/** What a wish is about, without "write me an article on". */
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

/** A name or title that somebody gave; a new article has none yet. */
export const named = (title: unknown) => (typeof title === 'string' && title !== untitled ? title.trim() : '')

/** The first thing that a text names, if it is a name and no sentence. */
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
    // A title that was chosen before stays as it is.
    title: isTitle(line) ? line : '',
  }
}

export const fill = (text: string, values: Subject) =>
  text.replace(/\{(subject|thing|shop)\}/g, (_, name: 'subject' | 'thing' | 'shop') => values[name])

/** The same number for the same words. */
export const numberOf = (words: string) => [...words].reduce((sum, letter) => sum + (letter.codePointAt(0) ?? 0), 0)
