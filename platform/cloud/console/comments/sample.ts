/*
 * Writes the sample comments below the first xiaohongshu and the first wx_video account. Their
 * times count back from now, and their authors are picked from the end of the customer list, so
 * accounts and customers must exist first.
 */
import type { CommentData } from '#common/channels/comments.ts'
import type { Records } from '../store/records.ts'
import { writeComment } from './comments.ts'

/**
 * `more` overrides what writeComment sets by default, above all the state 'unreplied'.
 */
type Line = readonly [text: string, source: string, minutesAgo: number, more?: Partial<CommentData>]

const redbook: readonly Line[] = [
  ['看饿了，明天还有海盐卷吗？', '海盐卷为什么下午三点最好吃', 6],
  ['能寄外地吗，想给我妈买一盒', '桂花开了，桂花酥也好了', 17],
  ['我家孩子四岁半可以报名吗？', '五岁小朋友的第一块饼干', 31, { reply_state: 'replied' }],
  ['三分甜真的不腻，婆婆都夸', '妈妈的生日蛋糕，三分甜就够', 44, { reply_state: 'replied' }],
  ['茶歇三十人能送到科技园吗？周四上午十点前要到', '办公室下午茶，人均28元', 52],
]
const video: readonly Line[] = [
  ['这个拉丝绝了！', '刚出炉的可颂，撕开给你看', 9, { has_finder: true }],
  ['你们店在哪条路上？', '刚出炉的可颂，撕开给你看', 23, { has_finder: true, fav_status: true }],
  ['教程能出一期吗？在家总是烤不出层次', '一块黄油的旅行', 38, { reply_state: 'replied', public_replied: true }],
  ['下单了，谢谢店长', '一块黄油的旅行', 55, { reply_state: 'replied', public_replied: true, private_replied: true }],
]

/** What the bakery's customers have written today, below its notes and videos. */
export function commentToday(records: Records, now: number): void {
  const customers = records.list('customer')
  // Midnight in the machine's time zone, in seconds. At 00:10 a comment from 17 minutes ago is
  // moved up to it, while one from 6 minutes ago stays at 00:04.
  const midnight = new Date(now * 1000).setHours(0, 0, 0, 0) / 1000
  for (const [platform, lines] of [['xiaohongshu', redbook] as const, ['wx_video', video] as const]) {
    const account = records.list('channel').find(({ data }) => data.platform === platform)
    lines.forEach(([text, source_title, minutesAgo, more], place) => {
      // Takes the third customer from the end, then the fifth, the seventh and so on. In a short
      // list the place is empty and the line is skipped.
      const customer = customers.at(-3 - place * 2)
      // Whoever looks shortly after midnight finds them, too.
      const comment_at = Math.max(midnight, now - minutesAgo * 60)
      if (account && customer)
        writeComment(records, customer, { channel_id: account.id, text, source_title, comment_at, ...more })
    })
  }
}
