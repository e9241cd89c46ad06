/*
 * Fills a subject into fixed templates, for topic proposals and for single titles. The same
 * subject and limit give the same result, and the order of the templates is the order of the
 * answer. The titles also serve when an article needs another title, where the first suitable one
 * is taken, so their order matters there too.
 */
import type { Subject } from './order.ts'

type Topic = {
  title: string
  angle: string
  emotion: string
  genre: string
  /**
   * Three alternatives to the main title.
   */
  titles: string[]
  relevance: number
  /**
   * The topics are written in falling order, from 27 to 20; nothing sorts them.
   */
  score: number
}

/** Five topics on a subject, each with another angle. */
export const topicsOf = ({ subject, thing }: Subject): Topic[] => [
  {
    title: `${subject}，店里被问得最多的三句话`,
    angle: `写给第一次接触的人。把柜台前常听到的三个问题各用一段答清楚，每段给一个马上能用的判断方法。`,
    emotion: '踏实',
    genre: '科普干货',
    relevance: 9,
    score: 27,
    titles: [`关于${subject}，先问这三句`, `${subject}怎么开始？听听店里的回答`, `别急着买${thing}，先看这三个问题`],
  },
  {
    title: `第一次尝试${subject}，从小份开始`,
    angle: '写给怕浪费、怕选错的人。讲清楚为什么先买小份，试的时候留意什么，什么情况下再添。',
    emotion: '安心',
    genre: '盘点清单',
    relevance: 9,
    score: 25,
    titles: [`${subject}：先小份试，再决定`, `怕买错${thing}？从最小的一份开始`, `新手的${subject}清单，只要这几样`],
  },
  {
    title: `开门前的二十分钟，和${subject}有关`,
    angle: '写给熟客。跟着开店前的准备走一遍，让读者看到平时看不到的做法，在家也能照着试。',
    emotion: '亲近',
    genre: '故事叙事',
    relevance: 8,
    score: 24,
    titles: [`店门打开之前，我们在忙什么`, `${subject}背后的几件小事`, `从擦柜台开始的一天`],
  },
  {
    title: `${subject}，贵的不一定适合你`,
    angle: '表明立场：合适比价格重要。讲清差价可能来自哪里，该怎么当面问，也说明什么时候值得多花一点。',
    emotion: '痛快',
    genre: '观点评论',
    relevance: 8,
    score: 22,
    titles: [`差价差在哪里？${subject}可以这样问`, `多花的钱，花在哪里了`, `挑${thing}，别只看价格`],
  },
  {
    title: `周末用得上的${subject}小安排`,
    angle: '写给忙了一周、想省心的人。从周五晚上准备到周日收拾，按时间排好，每一步都不超过十分钟。',
    emotion: '轻松',
    genre: '情感共鸣',
    relevance: 7,
    score: 20,
    titles: [`周五晚上做一步，周末省心`, `留给周末的${subject}`, `不用早起，也能安排好${subject}`],
  },
]

/**
 * Titles are cut to the limit by code points, then lose a comma or colon left at the end: 春茶 with
 * a limit of 3 gives "春茶：" and then 春茶. Two shapes do not begin with the subject.
 */
const shapes: readonly [type: string, title: (subject: string) => string][] = [
  ['故事型', subject => `开门前，我们聊起了${subject}`],
  ['对比型', subject => `${subject}：凭感觉和照步骤，差在哪里`],
  ['观点型', subject => `${subject}，合适比贵更重要`],
  ['数字型', subject => `${subject}，先做好这一件事`],
  ['痛点型', subject => `${subject}总是不顺？先看顺序对不对`],
  ['热点型', subject => `这个季节，正好说说${subject}`],
  ['实用型', subject => `${subject}：照着做就行的几步`],
  ['悬念型', subject => `${subject}最容易漏掉的，是第一步`],
]

/** Eight titles, one of each type, within the length that was asked for. */
export const titlesOf = (subject: string, limit: number) =>
  shapes.map(([type, title]) => ({
    type,
    title: [...title(subject)]
      .slice(0, limit)
      .join('')
      .replace(/[，：]$/, ''),
  }))
