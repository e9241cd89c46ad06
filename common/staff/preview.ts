/** A test conversation with an AI staff member, in which the merchant plays the customer. The cloud stores it. */

export type StaffPreviewMessage = {
  /** "user" is the customer; anything else is the staff member. */
  role: string
  content: string
  /** "event" or "image"; anything else means text. */
  message_type?: string
  /** Only for images. */
  asset_id?: string
  /** What produced the answer: a skill, a task, or "开场白" for the greeting. */
  label?: string
}

export type StaffPreview = {
  id: string
  version: number
  data: {
    messages?: StaffPreviewMessage[]
    /** If absent, the conversation has started once it has messages. */
    started?: boolean
    card_type?: PreviewCard
    /** The collected customer data by field: "phone", "wechat", "target" and the staff member's own fields. */
    fields?: Record<string, unknown>
    /** The state of every request by its idempotency key. */
    requests?: Record<string, { status: 'pending' | 'succeeded' | 'failed' | 'unknown' }>
  }
}

/** The answer to a message, a picture or an event. */
export type StaffPreviewSent = { preview: StaffPreview; status: string }

/** Events that platforms report without a message from the customer. */
export const PREVIEW_EVENTS = [
  ['event_douyin_im_enter', '抖音-顾客进入私信窗口'],
  ['event_redbook_im_enter', '小红书-顾客通过笔记进入私信'],
  ['event_redbook_platform_event', '小红书-其他平台事件'],
] as const
export type PreviewEventType = (typeof PREVIEW_EVENTS)[number][0]

/** The card that the staff member sends in the preview; empty for none. */
export const LEAD_CARD_TYPES = [
  ['xiaohongshu', '小红书留资卡'],
  ['douyin', '抖音留资卡'],
  ['douyin_local', '抖音来客广告留资卡'],
] as const
export type PreviewCard = '' | (typeof LEAD_CARD_TYPES)[number][0]

export type PreviewChange =
  { action: 'start' | 'configure' | 'reset' } | { action: 'delete_message'; message_index: number }
