/** A conversation in which the merchant plays the customer, to see how a staff member answers. The cloud keeps it. */

export type StaffPreviewMessage = {
  /** "user" is the customer; anything else is the staff member. */
  role: string
  content: string
  /** "event", "image", or anything else for text. */
  message_type?: string
  /** The picture of an image message. */
  asset_id?: string
  /** What made an answer: a skill, a task, or "开场白". */
  label?: string
}

export type StaffPreview = {
  id: string
  version: number
  data: {
    messages?: StaffPreviewMessage[]
    /** When absent, it has begun with its first message. */
    started?: boolean
    card_type?: PreviewCard
    /** What the staff member has found out, by the field's key: "phone", "wechat", "target" and its own. */
    fields?: Record<string, unknown>
    /** What became of everything that was sent, by its idempotency key. */
    requests?: Record<string, { status: 'pending' | 'succeeded' | 'failed' | 'unknown' }>
  }
}

/** The answer to a message, a picture or an event. */
export type StaffPreviewSent = { preview: StaffPreview; status: string }

/** What a platform tells of a customer without their writing anything. */
export const PREVIEW_EVENTS = [
  ['event_douyin_im_enter', '抖音-顾客进入私信窗口'],
  ['event_redbook_im_enter', '小红书-顾客通过笔记进入私信'],
  ['event_redbook_platform_event', '小红书-其他平台事件'],
] as const
export type PreviewEventType = (typeof PREVIEW_EVENTS)[number][0]

/** The card that the staff member sends in a preview; an empty value sends none. */
export const LEAD_CARD_TYPES = [
  ['xiaohongshu', '小红书留资卡'],
  ['douyin', '抖音留资卡'],
  ['douyin_local', '抖音来客广告留资卡'],
] as const
export type PreviewCard = '' | (typeof LEAD_CARD_TYPES)[number][0]

export type PreviewChange =
  { action: 'start' | 'configure' | 'reset' } | { action: 'delete_message'; message_index: number }
