import type { PlainRecord } from '#common/checks.ts'
import { richTree } from '../shared/rich-text.ts'

export const QUICK_REPLY_MESSAGE_TYPES = {
  text: '文本',
  image: '图片',
  rich_text: '富文本',
  question_card: '问题引导卡片',
  lead_card: '留资卡',
  appointment_card: '预约卡',
  collect_card: '一键采集卡',
} as const
export type MessageType = keyof typeof QUICK_REPLY_MESSAGE_TYPES

/** The cards of a Douyin account, by their short names. */
export const DOUYIN_CARD_LABELS = {
  question_card: '问题引导卡',
  lead_card: '留资卡',
  appointment_card: '预约卡',
  collect_card: '一键采集卡',
} as const
export type DouyinCard = keyof typeof DOUYIN_CARD_LABELS

export type QuickReplyMessage = {
  type: MessageType
  text?: string
  asset_id?: string
  channel_id?: string
  card_id?: string
}
/** A message that is being edited. Its key identifies it when messages are added or removed, and is never stored. */
export type DraftMessage = QuickReplyMessage & { key: string }

export const MOST_MESSAGES = 20

export const isDouyinCard = (type: MessageType): type is DouyinCard => type in DOUYIN_CARD_LABELS

/** Older replies have a single text instead of messages. */
export function messagesOf({ messages, content, text }: PlainRecord): DraftMessage[] {
  const stored = Array.isArray(messages) && messages.length > 0 ? (messages as QuickReplyMessage[]) : null
  const list = stored ?? [{ type: 'text' as const, text: String(content || text || '') }]
  return list.map((message, place) => ({ ...message, key: `stored-${place}` }))
}

/** The preview of a reply in a list: the beginning of its first message, or that message's type. */
export function openingOf(data: PlainRecord): string {
  const [first] = messagesOf(data)
  if (!first) return ''
  const { type, text = '' } = first
  if (type === 'text') return text
  return (type === 'rich_text' && richTree(text).textContent?.trim()) || QUICK_REPLY_MESSAGE_TYPES[type] || ''
}

export const withoutKeys = (messages: readonly DraftMessage[]): QuickReplyMessage[] =>
  messages.map(({ key: _, ...message }) => message)

/** A random key, so that a late upload for a removed message can't reach this one. */
export const newMessage = (type: MessageType = 'text'): DraftMessage => ({ type, text: '', key: crypto.randomUUID() })

/** Formatted text without its tags, except for pictures: an empty paragraph becomes an empty text. */
const shownOf = (html: string) => html.replace(/<(?!img\b)[^>]*>|&nbsp;/g, '')

export function isComplete({ type, text = '', asset_id, channel_id, card_id }: QuickReplyMessage): boolean {
  if (type === 'text') return text.trim() !== ''
  if (type === 'rich_text') return shownOf(text).trim() !== ''
  if (type === 'image') return Boolean(asset_id)
  return Boolean(channel_id && (type === 'collect_card' || card_id))
}

export const areComplete = (messages: readonly QuickReplyMessage[]) => messages.length > 0 && messages.every(isComplete)
