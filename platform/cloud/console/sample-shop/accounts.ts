/*
 * Fills the sample bakery with accounts in various states, card content, today's comments, an
 * address book and past outreach. Each function writes straight into the records it is given and
 * finds channels by platform, so those must exist beforehand: the wx_video channel that the video
 * comments need is added by `addAccounts`, which should run first. Times are in seconds and
 * reckoned back from `now`, so the shop looks equally fresh whenever it is set up.
 */
import type { ChannelPlatform, LeadCard } from '#common/channels/accounts.ts'
import type { CommentData } from '#common/channels/comments.ts'
import { defaultMassAudience } from '#common/channels/outreach.ts'
import type { PlainRecord } from '#common/checks.ts'
import { contactsOf, wecomTags } from '../conditions.ts'
import { DAY } from '../days.ts'
import type { Files } from '../files.ts'
import { writeComment } from '../inbox/talks.ts'
import type { Records, Workspace } from '../records.ts'
import { nameAt } from './people.ts'

/** Further accounts, one in each state that an account can be in. */
const accounts: readonly { platform: ChannelPlatform; name: string; status: string; remark?: string }[] = [
  { platform: 'wechat_public', name: '小满面包房', status: 'expired', remark: '每周五发新品' },
  { platform: 'kuaishou', name: '后厨出炉日记', status: 'failed' },
  { platform: 'wx_video', name: '小满的烤箱', status: 'authorized', remark: '周周在看，只发成品视频' },
  { platform: 'wx_video', name: '小满亲子烘焙课', status: 'revoked' },
]

/** Adds the bakery's further accounts, and the content of its Douyin cards. */
export function addAccounts(
  records: Records,
  { files, workspace, owner, now }: { files: Files; workspace: Workspace; owner: string; now: number },
): void {
  for (const [place, { platform, name, status, remark }] of accounts.entries()) {
    // One status drives both flags: only an authorized account also has reception switched on.
    const authorized = status === 'authorized'
    // The four accounts are 50, 41, 32 and 23 days old, in the order of the list.
    const created_at = now - (50 - place * 9) * DAY
    const data = { platform, authorized, remark, reception_enabled: authorized }
    records.add('channel', name, data, { status, owner, created_at, updated_at: created_at })
  }
  // Stored once and shared by all lead cards.
  const cover = files.shipped(workspace, 'photo-edit/bakery.webp', '卡片封面.webp', { scope: 'enterprise' })
  for (const card of records.list('card')) {
    const { type, description } = card.data
    const guide = String(description)
    if (type === 'lead_card') {
      const definition: LeadCard = { guide, asset_id: cover.id, fields: ['name', 'phone'] }
      records.touch(card, { data: { ...card.data, definition } })
    }
    if (type === 'question_card') {
      // The description lists the questions with the Chinese enumeration comma between them, so
      // two commas give three questions. The card's name then serves as the guide.
      const definition = { guide: card.name, questions: guide.split('、') }
      records.touch(card, { data: { ...card.data, definition } })
    }
  }
}

/**
 * The last part overrides or adds to the comment's data, because it is spread in after the common
 * fields.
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

/** Adds today's comments on the bakery's notes and videos. */
export function addComments(records: Records, now: number): void {
  const customers = records.list('customer')
  // Date works in milliseconds, hence the factor both ways, and midnight is that of the server's
  // time zone. It is the lower bound for comments: at ten past midnight, one from 31 minutes ago
  // is set to 00:00.
  const midnight = new Date(now * 1000).setHours(0, 0, 0, 0) / 1000
  for (const [platform, lines] of [['xiaohongshu', redbook] as const, ['wx_video', video] as const]) {
    const account = records.list('channel').find(({ data }) => data.platform === platform)
    lines.forEach(([text, source_title, minutesAgo, more], place) => {
      // Counts from the end of the list, every second customer: -3, -5, -7 and so on to -11 for
      // the fifth line. Both platforms use the same customers. If the list is too short, the
      // result is undefined and the comment is skipped.
      const customer = customers.at(-3 - place * 2)
      // Shortly after midnight the comments are still today's.
      const comment_at = Math.max(midnight, now - minutesAgo * 60)
      if (account && customer)
        writeComment(records, customer, { channel_id: account.id, text, source_title, comment_at, ...more })
    })
  }
}

/**
 * The size the address book is filled up to, with customers already talking on WeCom counted in.
 */
const CONTACTS = 230

/** Adds the bakery's WeCom address book, and its outreach so far. */
export function addOutreach(records: Records, now: number): void {
  const account = (platform: string) => records.list('channel').find(({ data }) => data.platform === platform)?.id
  const [wecom, douyin] = [account('wecom'), account('douyin')]
  const talking = records.list('customer').filter(({ data }) => data.channel_id === wecom).length
  // Starts after the customers who already talk there: with 30 of them, places 30 to 229 add 200
  // contacts, and with 230 or more none are added.
  for (let place = talking; place < CONTACTS; place++) {
    // The lookup may find no tag for a remainder; such contacts get an empty list.
    const tag = wecomTags[place % 4]
    // Some contacts have deleted the shop since.
    const data = { channel_id: wecom, wecom_tag_ids: tag ? [tag.id] : [], is_lost: place % 29 === 0 }
    // Place 45 was added 45 days ago, so the contacts spread evenly over the past months.
    records.add('contact', nameAt(1000 + place), data, { created_at: now - (place % 300) * DAY })
  }

  const add = (kind: string, name: string, status: string, daysAgo: number, data: PlainRecord) => {
    const at = now - daysAgo * DAY
    records.add(kind, name, data, { status, created_at: at, updated_at: at })
  }
  // Shared by both plans; the live one replaces plan_type after spreading it.
  const plan = { channel_id: douyin, plan_type: 'short_video', crowd_type: 'intent', card_id: '' }
  add('auto_reach', '可颂视频的评论', 'active', 12, {
    ...plan,
    content: '您好，可颂每天上午十点出炉，要不要给您留两个？',
    operation: { send_time: '触发后立即', reached_count: 86, lead_count: 14 },
  })
  add('auto_reach', '中秋直播的提问', 'closed', 96, {
    ...plan,
    plan_type: 'live',
    content: '礼盒还有少量，留个电话店长马上联系您。',
    operation: { send_time: '触发后立即', reached_count: 211, lead_count: 37 },
  })
  const task = { ...defaultMassAudience(), channel_ids: [wecom], media_ids: [] }
  // Read after the loop above, so the new contacts are among the recipients.
  const people = contactsOf(records, [String(wecom)])
  const lost = people.filter(({ data }) => data.is_lost).length
  // Contacts who deleted the shop are the failures, so the numbers add up: 200 people with 7 lost
  // give 193 sent and 7 failed.
  const sent = { total_count: people.length, sent_count: people.length - lost, failed_count: lost }
  add('mass_send', '冬至礼盒开订', 'completed', 8, {
    ...task,
    text: '冬至礼盒今天开订，前50盒送手写卡片。',
    operation: { ...sent, executed_at: now - 8 * DAY + 40 },
  })
  // Still running, so it has no operation with results yet.
  add('mass_send', '新年营业时间', 'running', 0, {
    ...task,
    text: '元旦当天上午十点开门，1月2日起照常。',
  })
}
