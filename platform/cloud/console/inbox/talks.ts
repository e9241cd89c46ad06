/*
 * Holds the life of a conversation: messages come in and are added, waiting customers are found,
 * and members take over, pause, resume or end it. receiveMessage finds or opens the conversation,
 * learns contact details, stores the message and pushes the events, while control applies what a
 * member does. Both leave timed work as a due time on the conversation, in milliseconds, which
 * settleTalks later acts on; message times are in seconds. Background changes go through touch and
 * keep the version, whereas members' edits are saved against the version they expect.
 */
import type { CommentData } from '#common/channels/comments.ts'
import type {
  Conversation,
  ConversationFilter,
  ConversationMessage,
  MessageData,
  ResponseReminder,
} from '#common/console/conversations.ts'
import { staffDataOf } from '#common/staff/stored.ts'
import { refusal } from '../../core/route.ts'
import { newId } from '../../core/secrets.ts'
import { publicRecord, type Records, type Row, type Session } from '../records.ts'
import { contactsIn, learnContacts } from './contacts.ts'
import { push } from './pushes.ts'

type Talk = Row<'conversation'>
type Inbox = Pick<Session, 'records' | 'now'>

const SENDING_MS = 1200
/**
 * Each new customer message moves the due time on, so messages in quick succession get one answer:
 * with messages at 0 and 1000 ms, the answer is due at 2500 ms and covers both.
 */
const ANSWERING_MS = 1500

const previews: Record<string, string> = { image: '[图片]', file: '[文件]', video: '[视频]' }
const previewOf = ({ content, data }: Pick<ConversationMessage, 'content' | 'data'>) =>
  content || previews[data.message_type ?? ''] || ''

export const isOpen = ({ status }: Pick<Talk, 'status'>) => status !== 'closed'
export const lastAt = ({ messages = [], created_at }: Talk) => messages.at(-1)?.created_at ?? created_at

/** Adds a message to a conversation. The version stays, so an edit that is under way causes no conflict. */
export function addMessage(
  { records, now }: Inbox,
  talk: Talk,
  message: Pick<ConversationMessage, 'role'> & { content?: string; data?: MessageData; status?: string },
): Talk {
  // The role decides three things: a customer's message is received, raises the unread count and
  // is due for an answer, while any other is queued, resets the count to 0 and is due to be marked
  // as sent.
  const fromCustomer = message.role === 'user'
  // A status from the caller replaces the default, which is how AI replies skip the queue. The
  // data comes last, so that a message without a type counts as text.
  const said: ConversationMessage = {
    id: newId(),
    content: '',
    status: fromCustomer ? 'received' : 'queued',
    created_at: Math.floor(now / 1000),
    ...message,
    data: { message_type: 'text', ...message.data },
  }
  const unread = fromCustomer ? (talk.data.unread_count ?? 0) + 1 : 0
  return records.touch(talk, {
    data: { ...talk.data, last_message: previewOf(said), unread_count: unread },
    messages: [...(talk.messages ?? []), said],
    due: now + (fromCustomer ? ANSWERING_MS : SENDING_MS),
  })
}

/** Puts a conversation on the waiting list for people. */
export const waitForPeople = (records: Records, talk: Talk): Talk =>
  records.touch(talk, { data: { ...talk.data, mode: 'waiting', pause_reason: 'paused' } })

/** Adds a customer's message to the open conversation on the account, or to a new one. Ignores blocked customers. */
export function receiveMessage(
  inbox: Inbox,
  {
    customer,
    channelId,
    content,
    data,
  }: { customer: Row<'customer'>; channelId: string; content?: string; data?: MessageData },
): void {
  const { records } = inbox
  // Reads the stored customer again, as the row passed in may be older than the block.
  if (records.get('customer', customer.id).data.is_blocked) return
  const open = records
    .list('conversation')
    .find(talk => isOpen(talk) && talk.data.customer_id === customer.id && talk.data.channel_id === channelId)
  const working = records.list('staff').flatMap(row => {
    const { enabled, channel_ids } = staffDataOf(row)
    return enabled ? { id: row.id, channel_ids } : []
  })
  // Only an explicit false stops reception, so an account without the setting still gets an AI
  // answer.
  const isReceiving = records.find('channel', channelId)?.data.reception_enabled !== false
  // Of several staff members on an account the newest answers.
  const staff = isReceiving && working.findLast(({ channel_ids }) => channel_ids.includes(channelId))
  // True when the staff member in charge has been switched off or removed. The conversation then
  // goes to people, even if another staff member covers the account.
  const isLeft = open?.data.mode === 'ai' && !working.some(({ id }) => id === open.data.staff_id)
  const talk =
    (open && isLeft ? waitForPeople(records, open) : open) ??
    records.add(
      'conversation',
      customer.name,
      {
        mode: staff ? 'ai' : 'waiting',
        staff_id: staff ? staff.id : '',
        customer_id: customer.id,
        channel_id: channelId,
      },
      { status: 'open', messages: [] },
    )
  // Read ahead of learnContacts, so that the state before and after this message can be compared
  // below.
  const before = records.get('customer', customer.id)
  learnContacts(records, customer, contactsIn(records, content ?? ''), Math.floor(inbox.now / 1000))
  addMessage(inbox, talk, { role: 'user', content, data })
  const known = records.get('customer', customer.id)
  push(inbox, { event: 'client_send_msg', customer: known, message: content ?? '' })
  // At most one of these two follows the message event. A first phone number makes the customer a
  // lead and pushes only that; a second number later raises the version and pushes an attribute
  // change.
  if (known.data.is_lead && !before.data.is_lead) push(inbox, { event: 'client_become_resource', customer: known })
  else if (known.version > before.version) push(inbox, { event: 'update_client_attr', customer: known })
}

/** `last` is the key of the last action that was asked for on the comment. */
export type StoredComment = CommentData & { customer_id: string; last?: string }

/** A customer comments below a note or video. */
export function writeComment(
  records: Records,
  customer: Row<'customer'>,
  comment: Pick<CommentData, 'channel_id' | 'text' | 'source_title' | 'comment_at'> & Partial<CommentData>,
): void {
  // The given comment is spread last, so a caller can store one that already has another reply
  // state.
  const data: StoredComment = {
    customer_name: customer.name,
    customer_id: customer.id,
    reply_state: 'unreplied',
    ...comment,
  }
  records.add('comment', customer.name, data)
}

/** The customer's messages since the last answer. */
export function waitingIn({ messages = [] }: Talk): ConversationMessage[] {
  // Any role but the customer's counts as an answer. If there is none the index is -1, and the
  // slice from 0 returns all messages.
  const answered = messages.findLastIndex(({ role }) => role !== 'user')
  return messages.slice(answered + 1)
}

export const settingDefaults = {
  conversation_rules: { first_response_seconds: 20, subsequent_response_seconds: 20 },
  clue_identify: { text_list: [], regex_list: [] },
}
export const settingOf = (records: Records, name: keyof typeof settingDefaults) =>
  records.list('setting').find(row => row.name === name)

function reminderOf({ records, now }: Inbox, talk: Talk): ResponseReminder | null {
  // The reminder runs from the oldest unanswered message, so further messages from the customer
  // don't restart it.
  const [first] = waitingIn(talk)
  if (!first || talk.data.mode !== 'manual' || !isOpen(talk)) return null
  // Compares the objects themselves, which works because waitingIn slices the same array without
  // copying its messages.
  const isFirst = talk.messages?.[0] === first
  const rules = { ...settingDefaults.conversation_rules, ...settingOf(records, 'conversation_rules')?.data }
  const threshold = isFirst ? rules.first_response_seconds : rules.subsequent_response_seconds
  // Milliseconds become seconds here. At now = 100000 and a message from second 75, 25 seconds
  // have passed, which is overdue against the default of 20. A message dated ahead of now counts
  // as 0.
  const elapsed = Math.max(0, now / 1000 - first.created_at)
  return {
    phase: isFirst ? 'first' : 'subsequent',
    elapsed_seconds: elapsed,
    threshold_seconds: threshold,
    overdue: elapsed >= threshold,
  }
}

export const conversationView = (inbox: Inbox, talk: Talk): Conversation => ({
  ...publicRecord(talk),
  response_reminder: reminderOf(inbox, talk),
})

/**
 * Differs from the 'paused' that a pause sets: it marks conversations where a member switched the
 * AI off, and byStaff keeps those in the AI group.
 */
const PAUSED = 'disabled'
const byStaff = ({ data }: Talk) => data.mode === 'ai' || (Boolean(data.staff_id) && data.pause_reason === PAUSED)

/** The filters of the inbox's groups, which hold open conversations only. */
export const groups: Record<ConversationFilter, (talk: Talk, userId: string) => boolean> = {
  // None of these filters tests whether the conversation is open, so the caller has to do that
  // first.
  all: () => true,
  ai: byStaff,
  waiting: ({ data }) => data.mode === 'waiting',
  unassigned: ({ data }) => !data.assigned_to && data.mode !== 'ai',
  unreplied: talk => talk.data.mode !== 'ai' && waitingIn(talk).length > 0,
  mine: ({ data }, me) => data.assigned_to === me && data.mode === 'manual',
  my_ai: ({ data }, me) => data.assigned_to === me && data.mode === 'ai',
  my_waiting: ({ data }, me) => data.assigned_to === me && data.mode === 'waiting',
}

type Control = { action?: unknown; expected_version?: unknown; staff_id?: unknown; member_id?: unknown }

/** Assigns, pauses, pins or ends a conversation, or hands it to a staff member. */
export function control(
  session: Session,
  talk: Talk,
  { action, expected_version, staff_id, member_id }: Control,
): Talk {
  const { records, userId, now } = session
  const { data } = talk
  // Marking as read keeps the version: it can't conflict with an edit.
  if (action === 'read') return records.touch(talk, { data: { ...data, unread_count: 0 } })
  // Every edit below is saved against the version that the member last saw, unlike the touch
  // above.
  const change = (changes: Talk['data'], more: Partial<Talk> = {}) =>
    records.save(talk, expected_version, { data: { ...data, ...changes }, ...more })

  // Stands ahead of the check for closed conversations, so those can still be pinned and unpinned.
  if (action === 'pin' || action === 'unpin') return change({ pinned: action === 'pin' })
  if (!isOpen(talk)) throw refusal(409, '对话已结束')
  switch (action) {
    // Taking over from the AI sets the reason to 'typing'; a conversation that was already with
    // people keeps its reason.
    case 'takeover':
      return change({
        mode: 'manual',
        assigned_to: userId,
        pause_reason: data.mode === 'ai' ? 'typing' : data.pause_reason,
      })
    case 'disable_ai':
      return change({ mode: 'manual', assigned_to: userId, pause_reason: PAUSED })
    case 'pause':
      return change({ mode: 'waiting', pause_reason: 'paused' })
    case 'resume': {
      const staff = records.find('staff', staff_id || data.staff_id)
      if (!staff) throw refusal(422, 'AI员工不存在，请重新选择')
      // The due time makes the AI answer what is already waiting; without it, nothing would happen
      // until the customer writes again.
      return change({ mode: 'ai', staff_id: staff.id, pause_reason: '' }, { due: now + ANSWERING_MS })
    }
    case 'assign':
      // Takes the id of a member record but stores that member's user id, which is what the groups
      // compare with.
      return change({ assigned_to: String(records.get('member', member_id).data.user_id) })
    // Every action not named above ends the conversation, so a new one needs its own case. The
    // save comes before the push, so a refused edit announces nothing.
    default: {
      const ended = change({ unread_count: 0 }, { status: 'closed' })
      const customer = records.find('customer', data.customer_id)
      if (customer) push(session, { event: 'event_type_common_end_chat_session', customer })
      return ended
    }
  }
}
