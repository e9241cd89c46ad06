/*
 * Decides which customers and contacts meet a set of conditions. A condition names a field;
 * fieldOf or `found` reads its value from the row, and isAsked compares that with what is wanted.
 * customersBy does this for the customer list, where the type of a field decides how it is
 * compared. audienceOf does it for mass messages, whose conditions cover other fields and may be
 * joined by "any".
 */
import type { MassAudience, MassCondition } from '#common/channels/outreach.ts'
import type { CustomerConditionField, CustomerFilter } from '#common/console/customers.ts'
import { DAY } from './days.ts'
import type { Records, Row, Session } from './records.ts'

type Customer = Row<'customer'>

/** The built-in fields that customers can be filtered by; their table has the same columns. */
const systemFields: readonly CustomerConditionField[] = [
  { key: 'name', name: '姓名', type: 'text' },
  { key: 'is_resource', name: '客资', type: 'bool' },
  { key: 'dialog_source', name: '渠道来源', type: 'channel' },
  { key: 'wechat', name: '微信', type: 'text' },
  { key: 'phone', name: '电话', type: 'text' },
  { key: 'customer_tag', name: '顾客标签', type: 'tags' },
  { key: 'created_at', name: '创建时间', type: 'date' },
  { key: 'remark_name', name: '备注名', type: 'text' },
  { key: 'description', name: '描述', type: 'text' },
  { key: 'manual_tag_resource', name: '手动标记客资', type: 'bool' },
]
/**
 * Keys of `field` records that conditionFields leaves out, so that remark_name, for one, isn't
 * offered a second time as `field:remark_name`.
 */
const systemKeys = ['remark_name', 'tel', 'weixin', 'description', 'manual_tag_resource']
/**
 * A type that isn't listed here is treated as text.
 */
const fieldTypes: Record<string, string> = { 单选: 'select', 多选: 'multi' }

export function conditionFields(records: Records): CustomerConditionField[] {
  const own = records.list('field').filter(({ data }) => !systemKeys.includes(String(data.key)))
  return [
    ...systemFields,
    ...own.map(({ name, data }) => ({
      key: `field:${data.key}`,
      name,
      type: fieldTypes[String(data.type)] ?? 'text',
      options: Array.isArray(data.options) ? data.options.map(String) : [],
    })),
  ]
}

/** A customer's value in a field. */
export function fieldOf({ name, created_at, data }: Customer, key: string): unknown {
  const { fields = {} } = data
  // The prefix has six characters: 'field:size' reads fields.size. It keeps a shop's own field
  // apart from a built-in one of the same key.
  if (key.startsWith('field:')) return fields[key.slice(6)]
  switch (key) {
    case 'name':
      return name
    case 'created_at':
      return created_at
    case 'is_resource':
      // A missing flag becomes false, so "equals false" also finds customers who never had one.
      return data.is_lead === true
    case 'dialog_source':
      return data.channel_id
    case 'customer_tag':
      return data.tag_ids
    case 'manual_tag_resource':
      return Boolean(fields[key]?.length)
    default:
      // The customer's own data goes before the fields. An empty string there counts as a value
      // and isn't replaced.
      return (data as Record<string, unknown>)[key] ?? fields[key]
  }
}

/**
 * Brings single values and lists into one form. Blank items drop out, but 0 and false remain, as
 * '0' and 'false'.
 */
const textsOf = (value: unknown): string[] =>
  (Array.isArray(value) ? value : [value])
    .filter(item => item !== undefined && item !== null && item !== '')
    .map(String)

/** Whether a field's value meets a condition. */
function isAsked(found: unknown, { op, value }: { op: string; value: unknown }, type: string): boolean {
  const has = textsOf(found)
  const wanted = textsOf(value)
  // One common item is enough: tags [a, b] equal a wanted [b, c]. With nothing on either side this
  // is false, so a customer without a value meets 'neq'.
  const isEqual = () => has.some(text => wanted.includes(text))
  // Parts of a text may match, with case respected. Other types compare whole items, or the id
  // 'a1' would also match 'a12'.
  const contains = () => (type === 'text' ? has.some(text => wanted.some(part => text.includes(part))) : isEqual())
  switch (op) {
    case 'eq':
      return isEqual()
    case 'neq':
      return !isEqual()
    case 'contain':
      return contains()
    case 'not_contain':
      return !contains()
    case 'exist':
      return has.length > 0
    case 'not_exist':
      return has.length === 0
    case 'gt':
      // An undefined value becomes NaN, which is neither greater nor less than anything.
      return Number(found) > Number(value)
    case 'lt':
      return Number(found) < Number(value)
    default:
      // Any other operator is read as a range with both ends included. If one end is blank,
      // textsOf drops it, the second bound becomes NaN and nobody matches.
      return Number(found) >= Number(wanted[0]) && Number(found) <= Number(wanted[1])
  }
}

/** The customers who meet all conditions, newest first. */
export function customersBy(records: Records, { q, conditions }: CustomerFilter): Customer[] {
  // Built once for the whole search; a field that isn't known is compared as text.
  const types = new Map(conditionFields(records).map(({ key, type }) => [key, type]))
  const name = q.toLowerCase()
  return records
    .list('customer')
    .filter(
      customer =>
        customer.name.toLowerCase().includes(name) &&
        conditions.every(condition =>
          isAsked(fieldOf(customer, condition.field), condition, types.get(condition.field) ?? 'text'),
        ),
    )
    .reverse()
}

/** The contacts of WeCom accounts: customers who have written, and those who are only in the address book. */
export const contactsOf = (records: Records, channels: readonly string[]): Row[] =>
  [...(records.list('customer') as Row[]), ...records.list('contact')].filter(({ data }) =>
    channels.includes(String(data.channel_id)),
  )

export const wecomTags = [
  { id: 'a1'.repeat(16), name: '老顾客' },
  { id: 'b2'.repeat(16), name: '企业团购' },
  { id: 'c3'.repeat(16), name: '亲子课' },
]

function found({ records, now }: Session, { id, name, created_at, data }: Row, field: string): unknown {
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
      // Other fields ask whether the contact has written within the last DAY. `now` is in
      // milliseconds, message times in seconds. In the inner callback `created_at` is the
      // message's, not the contact's.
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

/** The contacts that a mass message is meant for, and those of them that it reaches. */
export function audienceOf(session: Session, audience: MassAudience): { meant: Row[]; reached: Row[] } {
  const { channel_ids, selection, customer_ids, conditions, condition_mode } = audience
  // With the type '' everything but the name is compared by whole items.
  const holds = (row: Row) => (condition: MassCondition) =>
    isAsked(found(session, row, condition.field), condition, condition.field === 'name' ? 'text' : '')
  const meant = contactsOf(session.records, channel_ids).filter(row => {
    // Hand-picked contacts skip the conditions, but must still belong to the chosen channels.
    if (selection === 'specific') return customer_ids.includes(row.id)
    // Needed for 'any': `some` on an empty list is false, so no conditions would mean nobody.
    if (conditions.length === 0) return true
    return condition_mode === 'any' ? conditions.some(holds(row)) : conditions.every(holds(row))
  })
  // Contacts who are blocked or lost stay in `meant`, so the caller can tell how many a message
  // misses.
  return { meant, reached: meant.filter(({ data }) => !data.is_blocked && !data.is_lost) }
}
