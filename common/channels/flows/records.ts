import type { PlatformCardType } from '../../console/cards.ts'
import type { ConsoleRecord, RecordPage } from '../../console/records.ts'

/** A rule that the cloud runs in conversations: what starts it, for whom and when, and what it does then. */
export type AutomationFlow = ConsoleRecord<AutomationFlowData>
/** As it is stored; an old one may lack its trigger and more. */
export type StoredFlow = ConsoleRecord<Partial<AutomationFlowData>>

/** Members that aren't named here are the cloud's own: whoever edits a flow saves them back as they came. */
export type AutomationFlowData = {
  enabled: boolean
  /** How often it runs for one customer; `UNLIMITED` stands for no limit. */
  execution_limit: number
  /** Absent: only for chosen accounts exactly when there are any. */
  channel_scope?: 'all' | 'selected'
  channel_ids: string[]
  schedule: AutomationPeriod[]
  trigger: AutomationTrigger
  nodes: AutomationNode[]
  created_by?: unknown
}

/** `day` counts from 0, Monday; the times are seconds after midnight. */
export type AutomationPeriod = { day: number; start: number; end: number }

export type AutomationInitiator = 'customer' | 'agent' | 'automation' | 'platform'

/** What is empty or null hasn't been chosen yet. */
export type AutomationTrigger = {
  /** The cloud says which events there are. */
  event: string
  first_only: boolean | null
  mode: '' | 'any' | 'custom'
  conditions?: AutomationConditionGroup
  /** Absent: whoever has started the conversation. */
  initiators?: AutomationInitiator[]
  frequency?: '' | 'once' | 'unlimited'
  timeout_seconds?: number
  sender?: 'agent' | 'assistant'
}

export type ConditionValue = string | boolean | number | readonly string[] | readonly number[]
export type AutomationCondition = { field: string; op: string; value: ConditionValue }
export type AutomationConditionGroup = { mode: 'any' | 'all'; items: AutomationCondition[] }

/** An account, and the card that is sent from it; empty while none is chosen. */
export type CardAccountEntry = { channel_id: string; card_id: string }
export type SmartCardEntry = { channel_id: string; smart_card_id: string }

export type SendMessageType = 'text' | 'image' | PlatformCardType | 'smart_card' | 'smart_card_multi'

export type IfNode = {
  id: string
  type: 'if'
  conditions: AutomationConditionGroup
  yes: AutomationNode[]
  no: AutomationNode[]
}
export type WaitNode = { id: string; type: 'wait' } & (
  | { mode: 'duration'; seconds: number }
  /** "HH:MM:SS" on the day that counts from 1, the day of the event. */
  | { mode: 'until'; day: number; time: string }
)
export type SendNode = {
  id: string
  type: 'send'
  message_type: SendMessageType
  text: string
  skip_spoken: boolean
  skip_closed: boolean
  asset_id?: string
  cards?: CardAccountEntry[]
  smart_card_id?: string
  smart_cards?: SmartCardEntry[]
}
export type AssignNode = {
  id: string
  type: 'assign'
  scope: 'unassigned' | 'assigned'
  member_ids: string[]
  policy: '' | 'round_robin' | 'load' | 'random' | 'weight'
  offline: 'skip' | 'assign'
}
type EndNode = { id: string; type: 'end' }
export type TagNode = { id: string; type: 'tag'; tag_ids: string[] }
export type AiNode = { id: string; type: 'ai'; staff_id: string }
export type XhsReplyNode = {
  id: string
  type: 'xhs_reply'
  message_type: 'text'
  reply_mode: '' | 'specified' | 'reference' | 'ai'
  text: string
  knowledge_ids: string[]
}
export type VideoReplyNode = { id: string; type: 'video_reply'; message_type: 'text'; text: string }
export type VideoInteractNode = { id: string; type: 'video_interact'; like: boolean; heart: boolean }

/** `if` stands at the top level only. */
export type AutomationNode =
  | IfNode
  | WaitNode
  | SendNode
  | AssignNode
  | EndNode
  | TagNode
  | AiNode
  | XhsReplyNode
  | VideoReplyNode
  | VideoInteractNode
export type AutomationNodeType = AutomationNode['type']
export type NodeOf<Type extends AutomationNodeType> = Extract<AutomationNode, { type: Type }>

export type AutomationChannel = { id: string; name: string; platform: string; authorized: boolean; status?: string }
export type AutomationSmartCard = { id: string; name: string; status: string; channel_id: string }
type Named = { id: string; name: string }

/** What the editor offers, from the workspace's own records. */
export type AutomationResources = {
  /** The events' labels by their keys, in the order in which they are offered. */
  triggers: Record<string, string>
  fields: { key: string; name: string; type: string }[]
  channel: AutomationChannel[]
  tag: Named[]
  staff: Named[]
  member: Named[]
  smart_card?: AutomationSmartCard[]
  knowledge_space?: Named[]
}

/** `order_revision` changes with the order in which the flows stand. */
export type FlowPage = RecordPage<StoredFlow> & { order_revision: number }
