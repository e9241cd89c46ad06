/*
 * Fills a workspace with sample outreach: an address book for the WeCom account, two plans and two
 * mass sends. The channels and customers must exist already, as accounts are looked up and
 * customers counted here. Contacts come before the sends, whose totals are counted from them.
 * `now` is in seconds.
 */
import { defaultMassAudience } from '#common/channels/outreach.ts'
import type { PlainRecord } from '#common/checks.ts'
import { DAY } from '../days.ts'
import { nameAt } from '../shop/people.ts'
import type { Records } from '../store/records.ts'
import { contactsOf, wecomTags } from './audience.ts'

const CONTACTS = 230

/** The bakery's address book in WeCom, and what it has sent first so far. */
export function reachOut(records: Records, now: number): void {
  const account = (platform: string) => records.list('channel').find(({ data }) => data.platform === platform)?.id
  const [wecom, douyin] = [account('wecom'), account('douyin')]
  const talking = records.list('customer').filter(({ data }) => data.channel_id === wecom).length
  // Customers who already talk count towards the total: with 30 of them, 200 contacts are added,
  // and with 230 or more none.
  for (let place = talking; place < CONTACTS; place++) {
    // There are three tags, so every fourth place gets none: place 40 takes the first tag, place
    // 43 stays untagged.
    const tag = wecomTags[place % 4]
    // Some have deleted the shop since.
    const data = { channel_id: wecom, wecom_tag_ids: tag ? [tag.id] : [], is_lost: place % 29 === 0 }
    // Places stay below 300, so place 40 was simply added 40 days ago.
    records.add('contact', nameAt(1000 + place), data, { created_at: now - (place % 300) * DAY })
  }

  const add = (kind: string, name: string, status: string, daysAgo: number, data: PlainRecord) => {
    const at = now - daysAgo * DAY
    records.add(kind, name, data, { status, created_at: at, updated_at: at })
  }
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
  const people = contactsOf(records, [String(wecom)])
  const lost = people.filter(({ data }) => data.is_lost).length
  // Counted by the rule for `is_lost`, so that the totals agree with the address book.
  const sent = { total_count: people.length, sent_count: people.length - lost, failed_count: lost }
  add('mass_send', '冬至礼盒开订', 'completed', 8, {
    ...task,
    text: '冬至礼盒今天开订，前50盒送手写卡片。',
    operation: { ...sent, executed_at: now - 8 * DAY + 40 },
  })
  // Its stored status keeps `standing` from starting work, so this one stays running and has no
  // `operation`.
  add('mass_send', '新年营业时间', 'running', 0, {
    ...task,
    text: '元旦当天上午十点开门，1月2日起照常。',
  })
}
