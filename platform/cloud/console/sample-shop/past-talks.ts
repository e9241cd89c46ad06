/*
 * Generates ended conversations for a stretch of time, along with the customers who had them.
 * addPastTalks walks day by day, draws a number of visits, and for each one picks an account, a
 * script and a new or returning customer. talkFrom turns the script into timed messages, and
 * customerFrom derives tags, lead status and platform data from the same script. All randomness
 * comes from a generator seeded with the day number, so the order of draws is part of the result.
 */
import type { ConversationMessage } from '#common/console/conversations.ts'
import type { CustomerData } from '#common/console/customers.ts'
import { profileHosts } from '#common/product.ts'
import { newId, sha256 } from '../../core/secrets.ts'
import { DAY, dayOf, startOf } from '../days.ts'
import { PLATFORM_ANSWER } from '../figures.ts'
import type { Records, Row } from '../records.ts'
import { type Exchange, exchanges, NUMBER } from './exchanges.ts'
import type { Shop } from './materials.ts'
import { nameAt, places } from './people.ts'

/** A seeded random generator, so that the sample shop is the same on every machine. */
export function createChance(seed: number) {
  // Private to this generator, and each draw advances it; an extra call anywhere changes all the
  // values after it.
  let state = seed
  const next = () => {
    // The bitwise or keeps the state a 32-bit integer, so the sum wraps instead of growing past
    // exact numbers.
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    // The unsigned shift removes the sign, and dividing by 2 to the 32nd gives a value from 0 up
    // to but not including 1. That keeps pick inside its list.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4_294_967_296
  }
  return {
    /** A whole number from `least` to `most`. */
    whole: (least: number, most: number) => least + Math.floor(next() * (most - least + 1)),
    // Expects a list with items; an empty one gives undefined in spite of the return type.
    pick: <Item>(items: readonly Item[]): Item => items[Math.floor(next() * items.length)] as Item,
    /** True once in so many times. */
    oneIn: (times: number) => next() * times < 1,
  }
}

type Chance = ReturnType<typeof createChance>

/** 1970-01-01 was a Thursday. */
const isWeekend = (day: number) => [2, 3].includes(day % 7)

const tagOf = (topic: string) => {
  // Cake is tested first, so a topic with both 蛋糕 and 婚礼 counts as a birthday cake. The returned
  // names must match tags in materials.ts.
  if (topic.includes('蛋糕')) return '生日蛋糕'
  if (topic.includes('烘焙课')) return '烘焙课'
  return /茶歇|伴手礼|团购|供货|教师节|满月|婚礼/.test(topic) ? '企业茶歇' : '日常面包'
}

/** A scripted exchange as messages with times and authors. */
export function talkFrom(
  { lines }: Pick<Exchange, 'lines'>,
  {
    start,
    phone = '',
    answers,
    chance,
  }: { start: number; phone?: string; answers: (index: number) => string; chance: Chance },
): ConversationMessage[] {
  let at = start
  return lines.map(({ by, text }, index) => {
    const fromCustomer = by === '客'
    // A name means a person wrote the line. An empty one means the customer or, for the shop's
    // side, AI staff.
    const person = by === '我' ? '小满' : fromCustomer ? '' : answers(index)
    // Customers take 15 to 90 seconds, people 8 to 70 and AI staff 1 to 3. Each gap is at least a
    // second, so times strictly increase and the first message comes after start.
    at += fromCustomer ? chance.whole(15, 90) : person ? chance.whole(8, 70) : chance.whole(1, 3)
    return {
      id: newId(),
      role: fromCustomer ? 'user' : person ? 'agent' : 'assistant',
      content: text.replace(NUMBER, phone),
      status: fromCustomer ? 'received' : 'sent',
      created_at: at,
      data: { message_type: 'text', ...(person && { actor_name: person }) },
    }
  })
}

const phoneAt = (chance: Chance) =>
  `1${chance.pick(['38', '39', '58', '77', '86'])}${String(chance.whole(0, 99_999_999)).padStart(8, '0')}`

/** The data that a platform gives about a visitor. */
function visitFrom(
  platform: unknown,
  { chance, phone, at }: { chance: Chance; phone: string; at: number },
): CustomerData {
  if (platform === 'xiaohongshu') {
    // Derived from the phone number rather than drawn, so the same number gives the same profile
    // link.
    const home_link = `https://${profileHosts[1]}/user/profile/${sha256(phone).slice(0, 24)}`
    const redbook_info = {
      gender: chance.whole(0, 1),
      red_id: chance.whole(100_000_000, 999_999_999),
      home_link,
      follows: chance.whole(20, 400),
      fans: chance.whole(0, 900),
      interaction: chance.whole(0, 3000),
    }
    return { chat_entry: chance.pick(['笔记', '主页']), visit_source_extra: { redbook_info } }
  }
  // About a third of douyin visitors came through an ad. On other platforms the check stops before
  // oneIn, so no draw is used.
  if (platform !== 'douyin' || !chance.oneIn(3)) return {}
  // The expiry is in milliseconds, though `at` is in seconds. The substitute number swaps the
  // first three digits for 170 and keeps the other eight.
  const lead = { phone_num: `170${phone.slice(3)}`, privacy_phone_num: phone, expire_time: (at + 30 * DAY) * 1000 }
  return {
    ad_info: { advertiser_name: '小满面包房', campaign_name: '周末生日蛋糕', ad_name: '三公里内的邻居' },
    visit_source_extra: { douyin_info: { lead_info: [lead] } },
  }
}

type Visit = { account: Row; phone: string; at: number; chance: Chance }

/** A customer's data by what was said; `at` is when the phone number was left. */
export function customerFrom({ accounts, tags }: Shop, exchange: Exchange, visit: Visit): CustomerData {
  const { account, phone, at, chance } = visit
  const { topic, impressions, summary, lines } = exchange
  const { platform } = account.data
  const [province, city] = chance.pick(places)
  // Looks for the placeholder in the script, because talkFrom has already replaced it in the
  // messages.
  const isLead = lines.some(({ text }) => text.includes(NUMBER))
  // A silent visitor has no topic and so gets no tags; others get one for the need and one for the
  // kind of customer.
  const wanted = topic ? [tagOf(topic), chance.pick(['新顾客', '老顾客', '会员'])] : []
  // Tag names missing from the map are dropped. The account is compared by identity, so it must be
  // the very row from shop.accounts.
  return {
    channel: String(platform),
    channel_id: account.id,
    sub_source: account === accounts[2] ? '店内二维码' : '主页私信',
    location: { country: '中国', province, city },
    summary,
    impression_tags: impressions,
    tag_ids: wanted.flatMap(tag => tags.get(tag) ?? []),
    is_lead: isLead,
    ...(isLead ? { fields: { tel: [phone] }, phone, lead_at: at } : { fields: {} }),
    ...visitFrom(platform, visit),
  }
}

/** Some visitors open the chat window and never write. */
const silence: Exchange = {
  topic: '',
  impressions: [],
  summary: '',
  lines: [{ by: '店', text: '您好，欢迎来小满面包房！想买点什么？' }],
}

/** Adds customers with ended conversations between two times, in Unix seconds. */
export function addPastTalks(records: Records, shop: Shop, { from, now }: { from: number; now: number }) {
  const colleagues = records.list('member').map(({ name, data }) => ({ name, id: String(data.user_id) }))
  // Grows as visitors are added, so later visits can bring them back, and its length picks the
  // next new name.
  const known = records.list('customer')
  const talks: Row<'conversation'>[] = []

  function visit(start: number, chance: Chance) {
    const account = chance.pick(shop.accounts)
    const phone = phoneAt(chance)
    // Once more than 20 customers are known, 1 in 2.4 visits (about 42%) is still from a new one
    // and the rest are returning.
    const old = known.length > 20 && !chance.oneIn(2.4) ? chance.pick(known) : undefined
    // Only new visitors can stay silent.
    const exchange = !old && chance.oneIn(7) ? silence : chance.pick(exchanges)
    const helper = chance.pick(colleagues)
    // AI staff answer in most conversations; in a quarter a person does, from the start or from the fourth line on.
    const personFrom = exchange !== silence && chance.oneIn(4) ? chance.pick([0, 3]) : null
    // 0 hands the whole conversation to a person; 3 leaves the first three lines to AI staff.
    const answers = (index: number) => (personFrom !== null && index >= personFrom ? helper.name : '')
    const messages = talkFrom(exchange, { start, phone: old?.data.phone || phone, answers, chance })
    const end = messages.at(-1)?.created_at ?? start
    // A conversation has to fit wholly between the two times. As it ends after it starts, none can
    // fit in two adjoining stretches.
    if (start < from || end > now) return

    const at = { created_at: start, updated_at: end }
    const seen = customerFrom(shop, exchange, { account, phone, at: end, chance })
    let customer = old ?? records.add('customer', nameAt(known.length), seen, at)
    if (!old) known.push(customer)
    else if (seen.is_lead && !old.data.is_lead) {
      // A returning customer who now leaves a number becomes a lead; tags, summary and location
      // stay as they were.
      const { phone, fields, lead_at } = seen
      customer = records.touch(old, { data: { ...old.data, phone, fields, lead_at, is_lead: true } })
      // Puts the updated row in the list, so that a later visit sees the number and lead status.
      known[known.indexOf(old)] = customer
    }
    const [first] = messages
    if (first && exchange === silence && chance.oneIn(2)) first.data.label = PLATFORM_ANSWER
    // The channel comes from the customer, not from the account drawn for this visit, so a
    // returning customer stays on the first one.
    const talk = records.add(
      'conversation',
      customer.name,
      {
        mode: personFrom === null ? 'ai' : 'manual',
        staff_id: personFrom === 0 ? '' : (shop.staff?.id ?? ''),
        assigned_to: helper.id,
        customer_id: customer.id,
        channel_id: customer.data.channel_id,
        unread_count: 0,
        last_message: messages.at(-1)?.content,
        pause_reason: personFrom === null ? '' : 'typing',
      },
      { ...at, messages, status: 'closed' },
    )
    talks.push(talk)
  }

  for (let day = dayOf(from); day <= dayOf(now); day++) {
    // Seeding by day makes the number and times of visits the same whichever stretch the day is
    // part of.
    const chance = createChance(day)
    // 9 to 13 visits, or 15 to 19 at a weekend.
    const visits = chance.whole(9, 13) + (isWeekend(day) ? 6 : 0)
    // Starts fall between 8:00 and 21:00. The default sort compares as text, which suits Unix
    // seconds because they all have ten digits.
    const starts = Array.from({ length: visits }, () => startOf(day) + chance.whole(8 * 3600, 21 * 3600)).sort()
    for (const start of starts) visit(start, chance)
  }
  // Oldest first; callers that want the newest first reverse it.
  return talks
}
