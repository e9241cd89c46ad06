import type { Customer } from './customers.ts'
import type { ConsoleRecord } from './records.ts'

/** What customers and the shop say to each other, as the inbox reads it. */

export type ResponseReminder = {
  /** "first" while the customer waits for the conversation's first answer. */
  phase: string
  elapsed_seconds: number
  threshold_seconds: number
  overdue: boolean
}

export type ConversationData = Partial<{
  /** "ai" while a staff member answers, "manual" once a person does, "waiting" when nobody does. */
  mode: string
  staff_id: string
  /** The account of the person who looks after it. */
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

/** What can be done with a conversation as a whole. */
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
  /** Where it was said; the history of a customer spans several conversations. */
  conversation_id?: string
  /** "user" is the customer, "assistant" an AI staff member, anything else a person of the shop. */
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

/** How conversations are run: the console's settings, each with a version of its own. */

export type Thresholds = { first_response_seconds: number; subsequent_response_seconds: number }
export type Exclusions = { text_list: string[]; regex_list: string[] }
export type ConversationSetting<Data> = { version: number; data: Data }

/** A file of a conversation, its bytes as base64 text. */
export type ConversationAttachment = {
  id: string
  name: string
  content_base64: string
  data: { bytes: number; sha256: string }
}
