import type { ConsoleRecord } from './records.ts'

/** The cards that platforms support, by type. */
export const CARD_TYPE_LABELS = {
  note_card: '小红书笔记卡',
  contact_card: '小红书名片卡',
  landing_card: '小红书落地卡',
  xhs_lead_card: '小红书留资卡',
  transaction_card: '小红书交易卡',
  question_card: '抖音问题引导卡',
  lead_card: '抖音留资卡',
  appointment_card: '抖音预约卡',
  collect_card: '抖音一键留电话',
  laike_lead_card: '抖音来客广告留资卡',
} as const
export type PlatformCardType = keyof typeof CARD_TYPE_LABELS

/** The platform of each card type. */
export const CARD_TYPE_PLATFORMS: Readonly<Record<PlatformCardType, CardPlatform>> = {
  note_card: 'xiaohongshu',
  contact_card: 'xiaohongshu',
  landing_card: 'xiaohongshu',
  xhs_lead_card: 'xiaohongshu',
  transaction_card: 'xiaohongshu',
  question_card: 'douyin',
  lead_card: 'douyin',
  appointment_card: 'douyin',
  collect_card: 'douyin',
  laike_lead_card: 'douyin_local',
}

export const CARD_PLATFORM_LABELS = {
  douyin: '抖音',
  xiaohongshu: '小红书',
  douyin_local: '抖音来客广告',
} as const
export type CardPlatform = keyof typeof CARD_PLATFORM_LABELS

export type PlatformCard = { id: string; name: string; description?: string }
/** An account's cards. `configured` is false if its card service isn't set up. */
export type PlatformCardCatalogue = { items: PlatformCard[]; configured?: boolean }

/** A Douyin account with the types of cards that it has. */
export type CardChannel = { id: string; name: string; types: string[] }

export type SmartCardMapping = { values: string[]; card_id: string }
export type SmartCardData = {
  description: string
  platform: string
  channel_id: string
  message_type: string
  send_mode: 'random' | 'round_robin' | 'attribute'
  /** The cards to choose from with `random` and `round_robin`, in the order in which they were selected. */
  card_ids: string[]
  attribute_field_id: string
  /** For customers whose value no mapping contains. */
  default_card_id: string
  mappings: SmartCardMapping[]
  /** Always sends the same contact card to the same customer. */
  lead_protection: boolean
}
/** A card that selects one of an account's cards when it is sent. */
export type SmartCard = ConsoleRecord<SmartCardData>

export type SmartCardResources = {
  channels: { id: string; name: string; platform: string }[]
  /** The card types of each platform. */
  types: Record<string, PlatformCardType[]>
  fields: { id: string; name: string; options: string[] }[]
}
