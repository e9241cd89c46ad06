/*
 * Runs the timed side of the inbox. settleTalks picks the conversations whose due time has come,
 * marks their queued messages as sent and clears the due time, then lets the AI staff member
 * answer if the conversation is open and in AI mode. The answer joins all unanswered messages into
 * one text, hands it to respond with what is known of the customer, and stores the fields, memory
 * and replies that come back. A pause keyword, or a response that asks to leave, passes the
 * conversation to people.
 */
import type { StaffData } from '#common/staff/records.ts'
import type { Files } from '../files.ts'
import type { Row, Session } from '../records.ts'
import { type CustomerAction, fieldsToAsk, type Memory, respond } from '../staff/respond.ts'
import { staffAt } from '../staff/staff-records.ts'
import { contactsIn, learnFields } from './contacts.ts'
import { addMessage, isOpen, waitForPeople, waitingIn } from './talks.ts'

type Talk = Row<'conversation'>
type Inbox = Pick<Session, 'records' | 'workspace' | 'now'>

/** What is known from the customer's card, without the contact details that this very message brings. */
function knownOf({ data }: Row<'customer'>, memory: Memory | undefined, { phone, wechat }: CustomerAction): Memory {
  // Later spreads win: memory over the card, contacts over both. receiveMessage has already put a
  // new number on the card, so it is blanked here for respond to see it as news.
  const card = Object.entries(data.fields ?? {}).map(([key, value]) => [key, [value].flat().join('、')])
  const contacts = {
    phone: data.phone === phone ? '' : (data.phone ?? ''),
    wechat: data.wechat === wechat ? '' : (data.wechat ?? ''),
  }
  return { ...memory, fields: { ...Object.fromEntries(card), ...memory?.fields, ...contacts } }
}

function pausesAt({ pause_keywords, pause_keyword_enabled = true }: StaffData, text: string): boolean {
  // Empty lines must go, since every text includes the empty string and would pause.
  const keywords = pause_keywords.split('\n').filter(Boolean)
  return pause_keyword_enabled && keywords.some(keyword => text.includes(keyword))
}

/** Has the staff member answer all messages that the customer has written since the last answer. */
function answer(inbox: Inbox, files: Files, talk: Talk, staff: Row): void {
  const { records } = inbox
  const waiting = waitingIn(talk)
  const customer = records.find('customer', talk.data.customer_id)
  const channel = records.find('channel', talk.data.channel_id)
  if (!waiting.length || !customer || !channel) return
  const member = staffAt(inbox, files, staff, { channel })
  const content = waiting.flatMap(message => message.content || []).join('\n')
  if (pausesAt(member.data, content)) {
    waitForPeople(records, talk)
    return
  }
  const isPicture = !content && waiting.some(({ data }) => data.message_type === 'image')
  const heard: CustomerAction = {
    type: isPicture ? 'image' : 'text',
    content,
    ...contactsIn(records, content),
    isFirst: waiting.length === talk.messages?.length,
  }
  const { says, memory, leaves } = respond(member, knownOf(customer, talk.memory, heard), heard)
  learnFields(records, customer, fieldsToAsk(member.data), memory.fields)
  // addMessage extends the message list of the talk it is given, so each step passes on the row
  // that the last one returned.
  let answered = records.touch(talk, { memory })
  for (const { content, ...data } of says)
    answered = addMessage(inbox, answered, { role: 'assistant', content, data, status: 'sent' })
  // The replies are stored as sent, so the due time that addMessage set has nothing left to do.
  answered = records.touch(answered, { due: undefined })
  if (leaves) waitForPeople(records, answered)
}

/** Does what is due by the clock: marks messages as sent, and has staff members answer. */
export function settleTalks(inbox: Inbox, files: Files): void {
  const { records, now } = inbox
  for (const talk of records.list('conversation')) {
    if (talk.due === undefined || talk.due > now) continue
    const messages = (talk.messages ?? []).map(message =>
      message.status === 'queued' ? { ...message, status: 'sent' } : message,
    )
    const settled = records.touch(talk, { messages, due: undefined })
    const staff = talk.data.mode === 'ai' && isOpen(talk) && records.find('staff', talk.data.staff_id)
    if (staff) answer(inbox, files, settled, staff)
  }
}
