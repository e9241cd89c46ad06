import type { StaffData } from '#common/staff/records.ts'
import type { StaffField, StaffSkillId } from '#common/staff/skills.ts'
import type { SmartTaskData } from '#common/staff/tasks.ts'
import { bestPassage, isLike, type Passage, passagesOf, phrasesOf } from './passages.ts'

/** A customer's action: opening the chat, a text, a picture, or an event that the platform reports. */
export type CustomerAction = {
  type: 'start' | 'event' | 'text' | 'image'
  content: string
  phone?: string
  wechat?: string
  /** It is the customer's first action in the conversation. */
  isFirst?: boolean
}

/** What a staff member remembers in a conversation. */
export type Memory = {
  /** The customer's answers by field key; "target" tells whether they belong to the target group. */
  fields: Record<string, string>
  /** The field that the last question was about. */
  asked?: string
}
export type StaffMessage = { content: string; label: string; message_type?: string; asset_id?: string }
export type Answer = {
  says: StaffMessage[]
  memory: Memory
  /** The conversation is handed to people. */
  leaves?: boolean
}

/** A staff member with everything that answers are made from. */
export type Staff = {
  data: StaffData
  /** `cards` are the names of the cards that the task sends. */
  tasks: (Partial<SmartTaskData> & { name: string; cards: string[] })[]
  /** The passages of each knowledge space's documents. */
  spaces: Record<string, Passage[]>
  /** The name of the card that asks for contact details; empty without one. */
  card: string
  /** Absent in a preview, where tasks of all accounts apply. */
  channelId?: string
}

const CONTACT = 'contact'
const ADVERT = '广告推销'
const UNKNOWN = '这个我得先问一下店里，问到了马上回复您。'
const isGreeting = (text: string) => /^(?:你好|您好|在吗|hi|hello)[\p{P}\s]*$/iu.test(text)
const isThanks = (text: string) => /^(?:好的?|好嘞|嗯+|收到|谢谢|多谢|辛苦)/.test(text) && text.length < 10
const isQuestion = (text: string) => /[?？吗呢]|多少|什么|怎么|哪|几点|价|(\p{L})[不没]\1/u.test(text)
const isAdvert = (text: string) => /推广|引流|代运营|广告投放|寻求合作|招商加盟/.test(text)
const hasContact = ({ fields }: Memory) => Boolean(fields.phone || fields.wechat)

const isOn = ({ skills }: StaffData, skill: StaffSkillId) => skills?.[skill]?.enabled !== false
/** The skill that is next: qualifying, then getting contact details, then service, as far as they are enabled. */
function turnOf(data: StaffData, memory: Memory): 'filter' | 'lead' | 'service' | undefined {
  if (isOn(data, 'filter') && !memory.fields.target) return 'filter'
  if (isOn(data, 'lead') && !hasContact(memory) && memory.fields.target !== ADVERT) return 'lead'
  return isOn(data, 'service') ? 'service' : undefined
}
const names = { filter: '筛选', lead: '获线', service: '服务' }

/** The customer fields that the staff member asks for, beside contact details. */
export function fieldsToAsk({ fields, skills }: StaffData): StaffField[] {
  const collected = skills?.service?.mode === 'collect' ? (skills.service.fields ?? []) : []
  return [...fields, ...(skills?.lead?.fields ?? []), ...collected].filter(({ key, mode }) => key && mode === 'active')
}

function learn(
  data: StaffData,
  { fields, asked = '' }: Memory,
  { type, content, phone, wechat }: CustomerAction,
): Memory {
  const told: Memory['fields'] = { ...fields, ...(phone && { phone }), ...(wechat && { wechat }) }
  if (type !== 'text') return { fields: told, asked }
  const isAnswer = content && !phone && !wechat && !isQuestion(content)
  if (isAnswer && fieldsToAsk(data).some(({ key }) => key === asked)) told[asked] = content
  if (isOn(data, 'filter') && !fields.target) {
    if (data.skills?.filter?.exclude_ads && isAdvert(content)) told.target = ADVERT
    else if (asked === 'target') told.target = '符合目标'
  }
  return { fields: told, asked }
}

function fits(task: Staff['tasks'][number], staff: Staff, memory: Memory, { type, content }: CustomerAction): boolean {
  const { enabled, scope, channel_ids, lead_scope, trigger, keywords, intent_description = '' } = task
  if (enabled === false) return false
  if (scope === 'partial' && staff.channelId && !channel_ids?.includes(staff.channelId)) return false
  if ((lead_scope === 'known' && !hasContact(memory)) || (lead_scope === 'unknown' && hasContact(memory))) return false
  if (type === 'image') return trigger === 'image'
  if (trigger === 'keyword') return keywords?.some(keyword => keyword !== '' && content.includes(keyword)) ?? false
  return (
    trigger === 'intent' && intent_description.split('\n').some(line => isLike(content, line.replace(/^.*说[:：]/, '')))
  )
}

const cardMessage = (name: string) => ({ content: `[卡片] ${name}`, message_type: 'card' })

function sentBy({
  name,
  message_type,
  text = '',
  asset_id,
  advice_text,
  cards,
}: Staff['tasks'][number]): StaffMessage[] {
  const messages: Omit<StaffMessage, 'label'>[] = cards.map(cardMessage)
  if (message_type === 'image') messages.push({ content: '', message_type, asset_id })
  if (message_type === 'text') messages.push({ content: text })
  if (advice_text) messages.push({ content: advice_text })
  return messages.map(message => ({ ...message, label: name }))
}

/** The next question, never the same twice in a row; in the merchant's own words where they are given. */
function question({ data, card }: Staff, memory: Memory): { asked?: string; says: StaffMessage[] } {
  const turn = turnOf(data, memory) ?? 'service'
  const ask = (asked: string | undefined, ...messages: Omit<StaffMessage, 'label'>[]) => ({
    asked,
    says: messages.map(message => ({ ...message, label: names[turn] })),
  })
  const phrase = (wanted: RegExp) => phrasesOf(data.skills?.[turn]?.scripts).find(line => wanted.test(line))
  if (turn === 'filter') return ask('target', { content: phrase(/[？?]/) ?? '您今天主要想了解什么？' })

  const open = fieldsToAsk(data).filter(({ key }) => !memory.fields[key])
  if (turn === 'lead' && memory.asked !== CONTACT) {
    if (['send_card', 'push_card'].includes(data.lead_method))
      return ask(CONTACT, { content: '您可以加我，我把详细的发给您。' }, cardMessage('名片'))
    const content = phrase(/留.{0,6}(?:联系方式|电话|号码|手机|微信)/) ?? '方便留个电话或微信吗？我让同事跟您细说。'
    return ask(CONTACT, { content }, ...(card ? [cardMessage(card)] : []))
  }
  const field = open.find(({ key }) => key !== memory.asked)
  return field ? ask(field.key, { content: `方便说一下${field.name}吗？` }) : ask(undefined)
}

/** A staff member's answer, from nothing but the saved settings and the conversation's memory. */
export function respond(staff: Staff, before: Memory, heard: CustomerAction): Answer {
  const { data, spaces } = staff
  const { type, content, isFirst = false } = heard
  const begins = type === 'start' || type === 'event'
  const opening = (type === 'start' || isFirst) && data.opening ? [{ content: data.opening, label: '开场白' }] : []
  if (begins || (opening.length > 0 && isGreeting(content))) return { says: opening, memory: before }

  const memory = learn(data, before, heard)
  const task = staff.tasks.find(each => fits(each, staff, memory, heard))
  if (task)
    return task.action === 'pause'
      ? { says: [], memory, leaves: true }
      : { says: [...opening, ...sentBy(task)], memory }

  const isNewLead = hasContact(memory) && !hasContact(before)
  const turn = turnOf(data, memory)
  const ends = (text: string, skill: keyof typeof names): Answer => ({
    says: [...opening, { content: text, label: names[skill] }],
    memory,
    leaves: true,
  })
  if (memory.fields.target === ADVERT && data.skills?.filter?.reject_action !== 'service')
    return ends('不好意思，这里只接待顾客，合作的事帮不上您。', 'filter')
  if (isNewLead && data.after_lead === 'stop') return ends('好的，已经记下了，稍后联系您。', 'lead')
  if (!turn) return { says: opening, memory, leaves: true }

  const known = data.skills?.[turn]?.knowledge_ids ?? data.knowledge_ids
  const passages = [data.company, data.product, data.terminology]
    .flatMap(passagesOf)
    .concat(known.flatMap(id => spaces[id] ?? []))
  const answer = () => {
    if (heard.phone || heard.wechat) return '好的，已经记下了，店里会尽快跟您联系。'
    if (!content) return '收到了，我看一下。'
    if (isGreeting(content)) return '您好，请问有什么可以帮您？'
    if (isThanks(content)) return '不客气，有需要随时说。'
    if (fieldsToAsk(data).some(({ key }) => memory.fields[key] !== before.fields[key])) return '好的，记下了。'
    return bestPassage(passages, content) ?? (isQuestion(content) ? UNKNOWN : '好的，明白了。')
  }
  const answered = { content: answer(), label: names[isNewLead ? 'lead' : turn] }
  const { asked, says } = question(staff, memory)
  return { says: [...opening, answered, ...says], memory: { ...memory, asked } }
}
