import type { PlatformCardType } from '../../console/cards.ts'
import type { CustomerConditionField } from '../../console/customers.ts'
import type { ConsoleRecord, RecordPage } from '../../console/records.ts'

/** An automation that the cloud runs in conversations: a trigger, conditions, and the actions that follow. */
export type AutomationFlow = ConsoleRecord<AutomationFlowData>
/** As stored. Old flows may lack the trigger and other members. */
export type StoredFlow = ConsoleRecord<Partial<AutomationFlowData>>

/** The cloud may add other members. The editor must save them back unchanged. */
export type AutomationFlowData = {
  enabled: boolean
  /** The most runs for one customer; `UNLIMITED` means no limit. */
  execution_limit: number
  /** If absent, it follows from `channel_ids`: "selected" unless the list is empty. */
  channel_scope?: 'all' | 'selected'
  channel_ids: string[]
  schedule: AutomationPeriod[]
  trigger: AutomationTrigger
  nodes: AutomationNode[]
  created_by?: unknown
}

/** `day`: 0 is Monday. Times are in seconds after midnight. */
export type AutomationPeriod = { day: number; start: number; end: number }

export type AutomationInitiator = 'customer' | 'agent' | 'automation' | 'platform'

/** Empty texts and null mean that nothing is selected yet. */
export type AutomationTrigger = {
  /** The cloud defines the events. */
  event: string
  first_only: boolean | null
  mode: '' | 'any' | 'custom'
  conditions?: AutomationConditionGroup
  /** Who may have started the conversation. Absent: anyone. */
  initiators?: AutomationInitiator[]
  frequency?: '' | 'once' | 'unlimited'
  timeout_seconds?: number
  sender?: 'agent' | 'assistant'
}

export type ConditionValue = string | boolean | number | readonly string[] | readonly number[]
export type AutomationCondition = { field: string; op: string; value: ConditionValue }
export type AutomationConditionGroup = { mode: 'any' | 'all'; items: AutomationCondition[] }

/** An account and the card that it sends. Empty ids: nothing is selected yet. */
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
  /** `time` is "HH:MM:SS". `day` 1 is the day of the event. */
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

/** `if` is allowed at the top level only. */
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

/** The workspace's records that the editor offers for selection. */
export type AutomationResources = {
  /** The events' labels by key, in display order. */
  triggers: Record<string, string>
  /** The cloud sends them without their options, which the customers' resources have. */
  fields: CustomerConditionField[]
  channel: AutomationChannel[]
  tag: Named[]
  staff: Named[]
  member: Named[]
  smart_card?: AutomationSmartCard[]
  knowledge_space?: Named[]
}

/** `order_revision` changes when the flows are reordered. */
export type FlowPage = RecordPage<StoredFlow> & { order_revision: number }
