import type { Customer } from './customers.ts'
import type { ConsoleRecord } from './records.ts'

/** Conversations between customers and the shop. */

export type ResponseReminder = {
  /** "first" until the customer has received a first answer. */
  phase: string
  elapsed_seconds: number
  threshold_seconds: number
  overdue: boolean
}

export type ConversationData = Partial<{
  /** Who answers: "ai", "manual" for a person, or "waiting" while no member has taken over. */
  mode: string
  staff_id: string
  /** The user id of the member in charge. */
  assigned_to: string
  customer_id: string
  channel_id: string
  pinned: boolean
  unread_count: number
  last_message: string
  pause_reason: string
}>
export type Conversation = ConsoleRecord<ConversationData> & { response_reminder?: ResponseReminder | null }

export const conversationFilters = [
  'all',
  'ai',
  'waiting',
  'unassigned',
  'unreplied',
  'mine',
  'my_ai',
  'my_waiting',
] as const
export type ConversationFilter = (typeof conversationFilters)[number]

/** Actions on a whole conversation. */
export const controlActions = [
  'takeover',
  'resume',
  'pause',
  'disable_ai',
  'assign',
  'end',
  'read',
  'pin',
  'unpin',
] as const

export type ConversationListPage = {
  items: Conversation[]
  has_more: boolean
  total: number
  counts: Partial<Record<ConversationFilter, number>>
}

export type ConversationDetail = {
  conversation: Conversation
  customer: Customer
  channel: { id?: string; name: string; data: { platform: string } }
  can_send: boolean
  can_send_image: boolean
  can_send_file: boolean
  can_send_video: boolean
  send_unavailable_reason?: string
}

export type MessageData = Partial<{
  message_type: string
  html: string
  asset_id: string
  filename: string
  bytes: number
  actor_name: string
  label: string
}>
export type ConversationMessage = {
  id: string
  /** A customer's history can span several conversations. */
  conversation_id?: string
  /** "user" is the customer, "assistant" an AI staff member, anything else a member of the team. */
  role: string
  content: string
  status: string
  /** Unix seconds. */
  created_at: number
  data: MessageData
}

export type MessagePage = { items: ConversationMessage[]; has_more: boolean; before_sequence?: number }

export type HistoryPage = {
  items: ConversationMessage[]
  conversation_id?: string
  before_id?: string
  previous_conversation_id?: string
}

export type ConsoleMember = { id: string; user_id: string; name: string; online: boolean }

/** The settings of all conversations. Each has a version of its own. */

export type Thresholds = { first_response_seconds: number; subsequent_response_seconds: number }
export type Exclusions = { text_list: string[]; regex_list: string[] }
export type ConversationSetting<Data> = { version: number; data: Data }

/** A file in a conversation, as base64. */
export type ConversationAttachment = {
  id: string
  name: string
  content_base64: string
  data: { bytes: number; sha256: string }
}
