import type { ConsoleRecord, RecordPage } from './records.ts'

/** The shop's customers. Every field may be missing. */

type Text = string | number

export type CustomerData = Partial<{
  avatar: string
  location: Partial<Record<'country' | 'province' | 'city' | 'ip', Text>>
  /** The platform that the customer came from. */
  channel: string
  channel_id: string
  sub_source: string
  browser_family: string
  os_family: string
  search_engine: string
  query: string
  keyword: string
  chat_entry: string
  utm_info: Record<string, Text>
  ad_info: Record<string, Text>
  visit_source_extra: Partial<{
    redbook_info: Partial<
      Record<
        'area' | 'gender' | 'verify_type' | 'red_id' | 'desc' | 'follows' | 'fans' | 'interaction' | 'home_link',
        Text
      >
    >
    douyin_info: { lead_info?: Partial<Record<'phone_num' | 'privacy_phone_num' | 'expire_time', Text>>[] }
  }>
  summary: string
  impression_tags: string[]
  tag_ids: string[]
  /** The contact card's fields by key. "***": the user's role may not see the value. */
  fields: Record<string, string | string[]>
  phone: string
  wechat: string
  remark_name: string
  is_lead: boolean
  is_blocked: boolean
  /** When the customer left contact details, in Unix seconds. */
  lead_at: number
  /** As shown in the table. */
  created_at: string
}>
export type Customer = ConsoleRecord<CustomerData>

export type CustomerTag = ConsoleRecord<{ color?: string; group_id?: string; usage_count?: number }>
export type CustomerFieldDefinition = ConsoleRecord<{
  key?: string
  type?: string
  description?: string
  options?: string[]
}>

export type CustomerCondition = { field: string; op: string; value: boolean | string | number | (string | number)[] }
export type CustomerFilter = { q: string; conditions: CustomerCondition[] }
export type CustomerPage = RecordPage<Customer> & { has_more: boolean }

export type CustomerConditionField = { key: string; name: string; type: string; options?: string[] }
export type CustomerResources = {
  workspace_id: string
  fields: CustomerConditionField[]
  field_definitions: CustomerFieldDefinition[]
  tag_records: CustomerTag[]
  tag_groups: ConsoleRecord[]
  channel: { id: string; name: string }[]
  tag: { id: string; name: string }[]
}
export type CustomerColumns = { version: number; items: { key: string; visible: boolean }[] }

/** A public page with the whole history, for anyone who has the link. */
export type CustomerShare = { id: string; url: string }

/** A finished export as CSV. */
export type ExportFile = { filename: string; content: string }
export type ExportTask = {
  id: string
  status: string
  reason?: string
  created_at: number
  started_at?: number
  completed_at?: number
}
