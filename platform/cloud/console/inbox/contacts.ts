import type { CustomerData } from '#common/console/customers.ts'
import type { StaffField } from '#common/staff/skills.ts'
import type { Records, Row } from '../records.ts'

type Contacts = { phone?: string; wechat?: string }

const phonePattern = /(?<!\d)1[3-9]\d{9}(?!\d)/
const wechatPattern = /(?:微信|薇信|vx|wx)[号是：:\s]*([a-z][\w-]{5,19})/i

/** The phone number and WeChat id in a message. Phrases that the shop has excluded are no WeChat id. */
export function contactsIn(records: Records, text: string): Contacts {
  const excluded = records.list('setting').find(({ name }) => name === 'clue_identify')?.data.text_list
  const wechat = wechatPattern.exec(text)?.[1]
  return {
    phone: phonePattern.exec(text)?.[0],
    wechat: Array.isArray(excluded) && excluded.includes(wechat) ? undefined : wechat,
  }
}

/** Recomputes contact details and lead status after the customer's card has changed. `lead_at` keeps the first time. */
export function withContacts(data: CustomerData, now: number): CustomerData {
  const { tel, weixin, manual_tag_resource: marked } = data.fields ?? {}
  const phone = [tel ?? data.phone ?? []].flat()[0] ?? ''
  const wechat = [weixin ?? data.wechat ?? []].flat()[0] ?? ''
  const is_lead = Boolean(phone || wechat || marked?.length)
  return { ...data, phone, wechat, is_lead, lead_at: is_lead ? (data.lead_at ?? now) : undefined }
}

/** Adds new contact details to the customer's card. */
export function learnContacts(records: Records, { id }: Row<'customer'>, { phone, wechat }: Contacts, now: number) {
  const customer = records.get('customer', id)
  const { data } = customer
  const tel = [data.fields?.tel ?? data.phone ?? []].flat()
  const weixin = [data.fields?.weixin ?? data.wechat ?? []].flat()
  const newPhone = phone && !tel.includes(phone)
  const newWechat = wechat && !weixin.includes(wechat)
  if (!newPhone && !newWechat) return
  const fields = {
    ...data.fields,
    ...(newPhone && { tel: [...tel, phone].filter(Boolean) }),
    ...(newWechat && { weixin: [...weixin, wechat].filter(Boolean) }),
  }
  records.save(customer, customer.version, { data: withContacts({ ...data, fields }, now) })
}

/** Adds the answers to a staff member's questions to the customer's card, and creates missing fields. */
export function learnFields(
  records: Records,
  { id }: Row<'customer'>,
  asked: readonly StaffField[],
  told: Record<string, string>,
): void {
  const customer = records.get('customer', id)
  const fields = { ...customer.data.fields }
  const learnt = asked.filter(({ key }) => told[key] && !fields[key])
  for (const { key, name, rule } of learnt) {
    fields[key] = told[key] ?? ''
    const isKnown = records.list('field').some(({ data }) => data.key === key)
    if (!isKnown) records.add('field', name, { key, type: '文本', description: rule, options: [] })
  }
  if (learnt.length) records.save(customer, customer.version, { data: { ...customer.data, fields } })
}
