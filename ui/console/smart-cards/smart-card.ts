/*
 * Holds the labels, limits and defaults of smart cards, and the rule that a new choice resets
 * whatever was picked under the old one. withChoice takes the reset values from the defaults, so
 * both stay in step.
 */
import type { SmartCardData } from '#common/console/cards.ts'

/**
 * Applies to the ticked cards and, separately, to the mappings.
 */
export const MOST_CARDS = 100

export const SMART_CARD_PLATFORMS: Readonly<Record<string, string>> = {
  xiaohongshu: '小红书',
  douyin: '抖音',
  douyin_local: '抖音来客广告',
}

export const SEND_MODES: Readonly<Record<SmartCardData['send_mode'], string>> = {
  random: '随机发送',
  round_robin: '依次发送（全局轮询）',
  attribute: '根据顾客属性发送',
}

/**
 * A function, so that callers never share the two arrays.
 */
export const smartCardDefaults = (): SmartCardData => ({
  description: '',
  platform: '',
  channel_id: '',
  message_type: '',
  send_mode: 'random',
  card_ids: [],
  attribute_field_id: '',
  default_card_id: '',
  mappings: [],
  lead_protection: false,
})

type Choice = 'platform' | 'channel_id' | 'message_type' | 'send_mode' | 'attribute_field_id'

/** The properties that are reset when one that they depend on changes. */
const dependents: Readonly<Record<Choice, readonly (keyof SmartCardData)[]>> = {
  platform: ['channel_id', 'message_type', 'card_ids', 'default_card_id', 'mappings', 'lead_protection'],
  channel_id: ['card_ids', 'default_card_id', 'mappings'],
  message_type: ['card_ids', 'default_card_id', 'mappings', 'lead_protection'],
  send_mode: ['card_ids', 'attribute_field_id', 'default_card_id', 'mappings'],
  attribute_field_id: ['default_card_id', 'mappings'],
}

export function withChoice<Field extends Choice>(
  data: SmartCardData,
  field: Field,
  value: SmartCardData[Field],
): SmartCardData {
  const fresh = smartCardDefaults()
  // For 'channel_id' this is { card_ids: [], default_card_id: '', mappings: [] }, so the message
  // type stays. Choosing the same value again resets them too.
  const emptied = Object.fromEntries(dependents[field].map(name => [name, fresh[name]]))
  return { ...data, ...emptied, [field]: value }
}
