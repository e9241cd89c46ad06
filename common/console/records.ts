/** The records of the customer-service console as the cloud stores them. */

export const recordKinds = [
  'staff',
  'knowledge_space',
  'knowledge_document',
  'reference',
  'smart_task',
  'customer',
  'channel',
  'automation',
  'auto_reach',
  'mass_send',
  'tag_group',
  'tag',
  'quick_group',
  'quick_reply',
  'field',
  'smart_card',
  'role',
  'setting',
  'comment',
  'conversation',
] as const
export type RecordKind = (typeof recordKinds)[number]

export type ConsoleRecord<Data = Record<string, unknown>> = {
  id: string
  name: string
  /** Optimistic locking: every change names the version that it is based on. */
  version: number
  /** Unix seconds. */
  updated_at: number
  created_at?: number
  status?: string
  kind?: RecordKind
  data: Data
}

export type RecordPage<Row = ConsoleRecord> = { items: Row[]; total: number }
