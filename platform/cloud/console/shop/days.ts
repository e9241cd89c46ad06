/*
 * Invents the bakery's past, day by day: customers, the exchanges they had, and who answered.
 * `fillDays` draws each visit, `talkFrom` turns a script into dated messages, and `customerFrom`
 * builds the data of a customer who is new. They share one `Chance` per day, seeded with the day's
 * number, so the order in which they draw decides the outcome: an added or moved draw changes
 * everything after it on that day.
 */
import type { ConversationMessage } from '#common/console/conversations.ts'
import type { CustomerData } from '#common/console/customers.ts'
import { newId } from '../../core/secrets.ts'
import { dayOf, startOf } from '../days.ts'
import type { Records, Row } from '../records.ts'
import type { Shop } from './materials.ts'
import { nameAt, places } from './people.ts'
import { type Chance, createChance } from './random.ts'
import { type Exchange, exchanges } from './scripts.ts'

/** 1970-01-01 was a Thursday. */
const isWeekend = (day: number) => [2, 3].includes(day % 7)

/**
 * The first match wins, so a topic with both 蛋糕 and 婚礼 counts as a birthday cake. Whatever matches
 * nothing is everyday bread.
 */
const tagOf = (topic: string) => {
  if (topic.includes('蛋糕')) return '生日蛋糕'
  if (topic.includes('烘焙课')) return '烘焙课'
  return /茶歇|伴手礼|团购|供货|教师节|满月|婚礼/.test(topic) ? '企业茶歇' : '日常面包'
}

/** An exchange as it was had: who of the shop answered, and when. */
export function talkFrom(
  { lines }: Pick<Exchange, 'lines'>,
  {
    start,
    phone = '',
    answers,
    chance,
  }: { start: number; phone?: string; answers: (index: number) => string; chance: Chance },
): ConversationMessage[] {
  // A running clock: each line adds its own delay, so even the first message comes after `start`
  // and the times strictly rise.
  let at = start
  return lines.map(({ by, text }, index) => {
    const fromCustomer = by === '客'
    // An empty name stands for the customer or the AI. It decides the role, the delay and whether
    // `actor_name` is set. The AI takes 1 to 3 seconds, a person 8 to 70.
    const person = by === '我' ? '小满' : fromCustomer ? '' : answers(index)
    at += fromCustomer ? chance.whole(15, 90) : person ? chance.whole(8, 70) : chance.whole(1, 3)
    return {
      id: newId(),
      role: fromCustomer ? 'user' : person ? 'agent' : 'assistant',
      content: text.replace('〔电话〕', phone),
      status: fromCustomer ? 'received' : 'sent',
      created_at: at,
      data: { message_type: 'text', ...(person && { actor_name: person }) },
    }
  })
}

export function customerFrom(
  { accounts, tags }: Shop,
  { topic, impressions, summary, lines }: Exchange,
  { account, phone, at, chance }: { account: Row; phone: string; at: number; chance: Chance },
): CustomerData {
  const [province, city] = chance.pick(places)
  // Whoever leaves a number in the script is a lead; only then are the phone and the time of the
  // lead stored.
  const isLead = lines.some(({ text }) => text.includes('〔电话〕'))
  const platform = String(account.data.platform)
  // A tag the shop doesn't have is dropped instead of leaving a hole in the list.
  const tag_ids = [tagOf(topic), chance.pick(['新顾客', '老顾客', '会员'])].flatMap(tag => tags.get(tag) ?? [])
  // `indexOf` compares by identity, so `account` must be one of the objects in `accounts`. The
  // first two count as reached from the home page, later ones by the code in the shop.
  return {
    ...{
      channel: platform,
      channel_id: account.id,
      sub_source: accounts.indexOf(account) > 1 ? '店内二维码' : '主页私信',
    },
    ...{ location: { country: '中国', province, city }, summary, impression_tags: impressions, tag_ids },
    ...{ is_lead: isLead, fields: isLead ? { tel: [phone] } : {}, ...(isLead && { phone, lead_at: at }) },
    ...(platform === 'xiaohongshu' && {
      chat_entry: chance.pick(['笔记', '主页']),
      visit_source_extra: {
        redbook_info: {
          ...{ area: province, gender: chance.whole(0, 1), red_id: chance.whole(100_000_000, 999_999_999) },
          ...{ follows: chance.whole(20, 400), fans: chance.whole(0, 900), interaction: chance.whole(0, 3000) },
        },
      },
    }),
  }
}

/** Customers and their conversations between two times, in Unix seconds. All of them have ended. */
export function fillDays(records: Records, shop: Shop, { from, now }: { from: number; now: number }) {
  const colleagues = records.list('member').map(({ name, data }) => ({ name, id: String(data.user_id) }))
  // The list grows as visits are added; its length numbers the next customer, and returning ones
  // are picked from it.
  const known = records.list('customer')
  for (let day = dayOf(from); day <= dayOf(now); day++) {
    const chance = createChance(day)
    // 7 to 9 visits on a weekday, 12 to 14 at the weekend.
    const visits = chance.whole(7, 9) + (isWeekend(day) ? 5 : 0)
    // `sort` without a comparator compares as text, which is right here as long as the times have
    // equally many digits.
    const starts = Array.from({ length: visits }, () => startOf(day) + chance.whole(8 * 3600, 21 * 3600)).sort()
    for (const start of starts) {
      const exchange = chance.pick(exchanges)
      const account = chance.pick(shop.accounts)
      const phone = `1${chance.pick(['38', '39', '58', '77', '86'])}${String(chance.whole(0, 99_999_999)).padStart(8, '0')}`
      // The first twenty customers are all new. After that about one visit in 2.6 is by somebody
      // known, so some 62 percent are new.
      const isNew = known.length < 20 || !chance.oneIn(2.6)
      // With nobody known yet this is undefined, but then `isNew` is true and it isn't read.
      const old = chance.pick(known)
      const helper = chance.pick(colleagues)
      // Most is the staff's; some a person's, some both have had a hand in.
      const personFrom = chance.oneIn(4) ? chance.pick([0, 3]) : Number.POSITIVE_INFINITY
      const answers = (index: number) => (index >= personFrom ? helper.name : '')
      const messages = talkFrom(exchange, { start, phone: isNew ? phone : (old.data.phone ?? phone), answers, chance })
      const end = messages.at(-1)?.created_at ?? start
      // Both ends must lie within the span, so no conversation is cut in half or reaches past
      // `now`.
      if (start < from || end > now) continue
      const at = { created_at: start, updated_at: end }
      const customer = isNew
        ? records.add(
            'customer',
            nameAt(known.length),
            customerFrom(shop, exchange, { account, phone, at: end, chance }),
            at,
          )
        : old
      if (isNew) known.push(customer)
      // `personFrom < 9` merely tells 0 and 3 from infinity. The channel is the customer's own, so
      // a returning customer stays on the one they first came by, whatever account was drawn.
      records.add(
        'conversation',
        customer.name,
        {
          ...{ mode: personFrom < 9 ? 'manual' : 'ai', staff_id: personFrom === 0 ? '' : (shop.staff?.id ?? '') },
          ...{ assigned_to: helper.id, customer_id: customer.id, channel_id: customer.data.channel_id },
          ...{ unread_count: 0, last_message: messages.at(-1)?.content, pause_reason: personFrom < 9 ? 'typing' : '' },
        },
        { ...at, messages, status: 'closed' },
      )
    }
  }
}
