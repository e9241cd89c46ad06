/*
 * Works out who a mass send is meant for and who of them can get it. `contactsOf` gathers the
 * people of the chosen accounts, and `audienceOf` narrows them by id or by conditions, whose
 * values `found` looks up. Nothing is stored, so each call reflects the records of that moment.
 */
import type { MassAudience, MassCondition } from '#common/channels/outreach.ts'
import { isAsked } from '../conditions.ts'
import { DAY } from '../days.ts'
import type { Desk, Records, Row } from '../store/records.ts'

/** People of a WeCom account: those who have talked to the shop, and those who only stand in its address book. */
export const contactsOf = (records: Records, channels: readonly string[]): Row[] =>
  [...(records.list('customer') as Row[]), ...records.list('contact')].filter(({ data }) =>
    channels.includes(String(data.channel_id)),
  )

export const wecomTags = [
  { id: 'a1'.repeat(16), name: '老顾客' },
  { id: 'b2'.repeat(16), name: '企业团购' },
  { id: 'c3'.repeat(16), name: '亲子课' },
]

function found({ records, now }: Desk, { id, name, created_at, data }: Row, field: string): unknown {
  switch (field) {
    case 'name':
      return name
    case 'created_at':
      return created_at
    case 'is_resource':
      return data.is_lead === true
    case 'customer_tag':
      return data.tag_ids
    case 'wecom_tag':
      return data.wecom_tag_ids
    default: {
      // `now` is in milliseconds and message times in seconds, hence the division. A message
      // exactly one `DAY` old still counts.
      const since = now / 1000 - DAY
      return records
        .list('conversation')
        .some(
          talk =>
            talk.data.customer_id === id &&
            talk.messages?.some(({ role, created_at }) => role === 'user' && created_at >= since),
        )
    }
  }
}

/** Whom a task means, and whom of them it reaches. */
export function audienceOf(desk: Desk, audience: MassAudience): { meant: Row[]; reached: Row[] } {
  const { channel_ids, selection, customer_ids, conditions, condition_mode } = audience
  const holds = (row: Row) => (condition: MassCondition) =>
    isAsked(found(desk, row, condition.field), condition, condition.field === 'name' ? 'text' : '')
  const meant = contactsOf(desk.records, channel_ids).filter(row => {
    if (selection === 'specific') return customer_ids.includes(row.id)
    // Without conditions everyone is meant. This must come first, as `some` on an empty list is
    // false and would leave nobody in "any" mode.
    if (conditions.length === 0) return true
    return condition_mode === 'any' ? conditions.some(holds(row)) : conditions.every(holds(row))
  })
  // `reached` is a subset of `meant`, so callers get the failures by subtraction.
  return { meant, reached: meant.filter(({ data }) => !data.is_blocked && !data.is_lost) }
}
