import type { CustomerConditionField, CustomerFilter } from '#common/console/customers.ts'
import type { Records, Row } from './store/records.ts'

type Customer = Row<'customer'>

/** What customers can be asked by, and what their table may show. */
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
const systemKeys = ['remark_name', 'tel', 'weixin', 'description', 'manual_tag_resource']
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

/** What a customer has in a field, as the table shows it. */
export function fieldOf({ name, created_at, data }: Customer, key: string): unknown {
  const { fields = {} } = data
  if (key.startsWith('field:')) return fields[key.slice(6)]
  switch (key) {
    case 'name':
      return name
    case 'created_at':
      return created_at
    case 'is_resource':
      return data.is_lead === true
    case 'dialog_source':
      return data.channel_id
    case 'customer_tag':
      return data.tag_ids
    case 'manual_tag_resource':
      return Boolean(fields[key]?.length)
    default:
      return (data as Record<string, unknown>)[key] ?? fields[key]
  }
}

const textsOf = (value: unknown): string[] =>
  (Array.isArray(value) ? value : [value])
    .filter(item => item !== undefined && item !== null && item !== '')
    .map(String)

/** Whether what was found in a field is as a condition wants it. */
export function isAsked(found: unknown, { op, value }: { op: string; value: unknown }, type: string): boolean {
  const has = textsOf(found)
  const wanted = textsOf(value)
  const isEqual = () => has.some(text => wanted.includes(text))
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
      return Number(found) > Number(value)
    case 'lt':
      return Number(found) < Number(value)
    default:
      return Number(found) >= Number(wanted[0]) && Number(found) <= Number(wanted[1])
  }
}

/** The customers who meet all conditions, newest first. */
export function customersBy(records: Records, { q, conditions }: CustomerFilter): Customer[] {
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
