import type { StaffData } from '#common/staff/records.ts'
import { type Heard, type Memory, respond } from '../staff/respond.ts'
import { staffAt } from '../staff/staff-at.ts'
import type { Files } from '../store/files.ts'
import type { Desk, Records, Row } from '../store/records.ts'
import { contactsIn, learnFields } from './contacts.ts'
import { isOpen, say } from './talks.ts'

type Talk = Row<'conversation'>
type Place = Pick<Desk, 'records' | 'workspace' | 'now'>

/** What the name card tells, but for what the customer is just saying. */
function knownOf({ data }: Row<'customer'>, memory: Memory | undefined, { phone, wechat }: Heard): Memory {
  const card = Object.entries(data.fields ?? {}).map(([key, value]) => [key, [value].flat().join('、')])
  const contacts = {
    phone: data.phone === phone ? '' : (data.phone ?? ''),
    wechat: data.wechat === wechat ? '' : (data.wechat ?? ''),
  }
  return { ...memory, fields: { ...Object.fromEntries(card), ...memory?.fields, ...contacts } }
}

function pausesAt({ pause_keywords, pause_keyword_enabled = true }: StaffData, text: string): boolean {
  const keywords = pause_keywords.split('\n').filter(Boolean)
  return pause_keyword_enabled && keywords.some(keyword => text.includes(keyword))
}

/** Leaves a conversation to whoever of the shop takes it. */
const leave = (records: Records, talk: Talk) =>
  records.touch(talk, { data: { ...talk.data, mode: 'waiting', pause_reason: 'paused' } })

/** The staff member's part after the customer's last message. */
function answer(place: Place, files: Files, talk: Talk, staff: Row): void {
  const { records, now } = place
  const messages = talk.messages ?? []
  const last = messages.at(-1)
  if (last?.role !== 'user') return
  const customer = records.get('customer', talk.data.customer_id)
  const channel = records.get('channel', talk.data.channel_id)
  const type = last.data.asset_id ? 'image' : 'text'
  const isFirst = messages.every(({ role }) => role === 'user')
  const heard: Heard = { type, content: last.content, isFirst, ...contactsIn(records, last.content) }
  const member = staffAt(place, files, staff, { channel })
  if (!member.data.enabled || pausesAt(member.data, last.content)) {
    leave(records, talk)
    return
  }
  const before = knownOf(customer, talk.memory, heard)
  const { says, memory, leaves } = respond(member, before, heard)
  const learnt = Object.entries(memory.fields).filter(([key, value]) => before.fields[key] !== value)
  learnFields(records, customer, Object.fromEntries(learnt), now)
  let answered = records.touch(talk, { memory })
  for (const { content, ...data } of says)
    answered = say(place, answered, { role: 'assistant', content, data, status: 'sent' })
  answered = records.touch(answered, { due: undefined })
  if (leaves) leave(records, answered)
}

/** Does what the clock has made due: messages reach the customer, and staff members answer. */
export function settleTalks(place: Place, files: Files): void {
  const { records, now } = place
  for (const talk of records.list('conversation')) {
    if (talk.due === undefined || talk.due > now) continue
    const messages = (talk.messages ?? []).map(message =>
      message.status === 'queued' ? { ...message, status: 'sent' } : message,
    )
    const settled = records.touch(talk, { messages, due: undefined })
    const staff = talk.data.mode === 'ai' && isOpen(talk) && records.find('staff', talk.data.staff_id)
    if (staff) answer(place, files, settled, staff)
  }
}
