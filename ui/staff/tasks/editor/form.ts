import { taskDataOf } from '#common/staff/stored.ts'
import type { SmartTask, SmartTaskData, TaskCardRef } from '#common/staff/tasks.ts'
import { mergeKeywords } from '#ui/staff/shared/keywords.ts'
import { TASK_MESSAGE_TYPES } from '#ui/staff/shared/vocabularies.ts'

/** The contents of the form. Inputs that are hidden at the moment keep their values, but aren't saved. */
export type TaskForm = Required<Omit<SmartTaskData, 'message_type' | 'advice_text' | 'type' | 'enabled'>> & {
  name: string
  /** Empty until it is selected. The stored type may be unknown to this version. */
  message_type: SmartTaskData['message_type'] | ''
  /** Null without an additional message. */
  advice_text: string | null
  /** The keyword that is being typed; null while the input is closed. */
  word: string | null
}

const LONGEST_DESCRIPTION = 2000
export const emptyCard: TaskCardRef = { channel_id: '', card_id: '' }

/** `staffId`: the owner of a custom task. */
export function taskFormOf(record: SmartTask | undefined, staffId: string | undefined): TaskForm {
  const { type: _, enabled: __, ...data } = record ? taskDataOf(record) : {}
  return {
    name: record?.name ?? '',
    trigger: 'keyword',
    intent_type: '',
    intent_description: '',
    image_scope: 'all',
    image_description: '',
    keywords: [],
    action: 'message',
    message_type: '',
    text: '',
    asset_id: '',
    scope: 'all',
    channel_ids: [],
    lead_scope: 'all',
    ...data,
    note_cards: data.note_cards?.length ? data.note_cards : [emptyCard],
    output_cards: data.output_cards?.length ? data.output_cards : [emptyCard],
    advice_text: data.advice_text || null,
    word: null,
    staff_ids: staffId ? [staffId] : (data.staff_ids ?? []),
  }
}

/** Adds the keyword that is being typed. Throws if there are too many. */
export const withWord = (form: TaskForm): TaskForm =>
  form.trigger === 'keyword' && form.word?.trim()
    ? { ...form, keywords: mergeKeywords(form.keywords, [form.word]), word: '' }
    : form

const isSound = (text: string) => text.trim() !== '' && text.length <= LONGEST_DESCRIPTION
const areSound = (cards: readonly TaskCardRef[]) =>
  cards.every(({ channel_id, card_id }) => channel_id && card_id) &&
  new Set(cards.map(({ channel_id, card_id }) => `${channel_id} ${card_id}`)).size === cards.length

export const sendsCards = ({ action, message_type }: TaskForm) =>
  action === 'message' && (message_type === 'note_card' || message_type === 'contact_card')

function isMessageComplete(form: TaskForm): boolean {
  if (form.message_type === 'image') return form.asset_id !== ''
  return sendsCards(form) || (form.message_type !== '' && form.text.trim() !== '')
}

/** The reason why the task can't be saved yet, or an empty text. */
export function faultOf(form: TaskForm): string {
  const { trigger, action, message_type } = form
  if (trigger === 'note_card' && !areSound(form.note_cards)) return '请选择小红书账号及笔记卡，不能重复选择'
  if (sendsCards(form) && !areSound(form.output_cards)) return '请选择发送账号及卡片，不能重复选择'
  if (!form.name.trim()) return '请输入任务名称'
  if (trigger === 'intent' && !(form.intent_type && isSound(form.intent_description)))
    return '请选择意图场景并填写1–2000字的场景定义'
  if (trigger === 'image' && form.image_scope === 'description' && !isSound(form.image_description))
    return '请描述需要匹配的图片特征，最多2000字'
  if (trigger === 'keyword' && form.keywords.length === 0) return '请输入关键词'
  if (form.scope === 'partial' && form.channel_ids.length === 0) return '请选择接待渠道'
  if (action !== 'message') return ''
  if (!isMessageComplete(form)) return '请选择消息内容类型并填写内容'
  return TASK_MESSAGE_TYPES.some(([type]) => type === message_type) ? '' : '该消息素材需要渠道发送适配器，当前尚未接通'
}

/** The data to save. Members that the form doesn't cover are kept from `before`. */
export function taskDataFrom(form: TaskForm, before: SmartTask['data'], isCustom: boolean): SmartTask['data'] {
  const { trigger, action, scope } = form
  const { asset_id: _, ...kept } = before
  return {
    ...kept,
    trigger,
    keywords: trigger === 'keyword' ? form.keywords : [],
    ...(trigger === 'intent' && { intent_type: form.intent_type, intent_description: form.intent_description }),
    ...(trigger === 'image' && {
      image_scope: form.image_scope,
      image_description: form.image_scope === 'description' ? form.image_description : '',
    }),
    note_cards: trigger === 'note_card' ? form.note_cards : [],
    output_cards: sendsCards(form) ? form.output_cards : [],
    action,
    message_type: form.message_type || 'text',
    text: form.text,
    ...(action === 'message' && form.message_type === 'image' && { asset_id: form.asset_id }),
    advice_text: form.advice_text ?? '',
    scope,
    channel_ids: scope === 'partial' ? form.channel_ids : [],
    lead_scope: form.lead_scope,
    staff_ids: form.staff_ids,
    type: isCustom ? 'custom' : 'public',
    enabled: before.enabled ?? true,
  }
}
