import type { PlatformCardType } from './card-types.ts'
import type { ConsoleRecord } from './records.ts'

/** Cards that choose among an account's native cards when they are sent. */

export type SmartCardMapping = { values: string[]; card_id: string }
export type SmartCardData = {
  description: string
  platform: string
  channel_id: string
  message_type: string
  send_mode: 'random' | 'round_robin' | 'attribute'
  /** The candidates of `random` and `round_robin`, as they were ticked. */
  card_ids: string[]
  attribute_field_id: string
  /** For a customer whose value no mapping holds. */
  default_card_id: string
  mappings: SmartCardMapping[]
  /** The same customer only ever gets the same name card. */
  lead_protection: boolean
}
export type SmartCard = ConsoleRecord<SmartCardData>

export type SmartCardResources = {
  channels: { id: string; name: string; platform: string }[]
  /** Which card types each platform offers. */
  types: Record<string, PlatformCardType[]>
  fields: { id: string; name: string; options: string[] }[]
}
