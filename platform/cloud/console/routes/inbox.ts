/*
 * Serves the inbox: finding and reading conversations, taking control of them, sending into them,
 * and their settings. Every route that sends passes through one check of the conversation's state
 * before it adds a message, and the detail view draws on the same rules, so what the page offers
 * matches what the server accepts. Files are uploaded first and sent by a second request that
 * names the stored asset. Conversations, quick replies and settings carry version numbers, which
 * clients send back to show what they were looking at.
 */
import type { PlainRecord } from '#common/checks.ts'
import type {
  ConversationDetail,
  ConversationFilter,
  ConversationSetting,
  Exclusions,
  MessageData,
  Thresholds,
} from '#common/console/conversations.ts'
import type { Core } from '../../core/core.ts'
import { checkVersion, type Route, refusal } from '../../core/route.ts'
import { type OnRequest, pageOf, storedUnder } from '../console-route.ts'
import type { Files } from '../files.ts'
import {
  addMessage,
  control,
  conversationView,
  groups,
  isOpen,
  lastAt,
  settingDefaults,
  settingOf,
} from '../inbox/talks.ts'
import { inOrder, recordView } from '../kinds.ts'
import type { Records, Row, Session } from '../records.ts'

type Talk = Row<'conversation'>

/** The message types that a platform accepts beside text; by default pictures. */
const sendable: Record<string, readonly string[]> = {
  wecom: ['image', 'file', 'video'],
  wechat_kf: ['image', 'file', 'video'],
  douyin: ['image', 'video'],
}

function detailOf(session: Session, talk: Talk): ConversationDetail {
  const { records } = session
  const customer = records.get('customer', talk.data.customer_id)
  const channel = records.get('channel', talk.data.channel_id)
  const platform = String(channel.data.platform)
  // An empty reason means that sending is possible. A block comes first, so a blocked customer on
  // an account that isn't authorized is reported as blocked.
  const reason = customer.data.is_blocked
    ? '该顾客已被屏蔽，不能发送消息'
    : channel.status === 'authorized'
      ? ''
      : '该账号的授权已失效，请重新授权后发送'
  // A reason rules out every type at once. Otherwise the platform decides: douyin gets pictures
  // and videos but no files, and a platform missing from the table gets pictures only.
  const can = (type: string) => !reason && (sendable[platform] ?? ['image']).includes(type)
  return {
    conversation: conversationView(session, talk),
    customer: recordView(records, customer),
    channel: { id: channel.id, name: channel.name, data: { platform } },
    can_send: !reason,
    can_send_image: can('image'),
    can_send_file: can('file'),
    can_send_video: can('video'),
    send_unavailable_reason: reason,
  }
}

/** The conversation to send into. Fails when it can't take messages now. */
function sendingIn(session: Session, id: string, expected: unknown): Talk {
  const talk = session.records.get('conversation', id)
  // The checks go from the conversation to its surroundings. 409 tells the client that its picture
  // of the conversation is out of date; 422 below means that the customer or the account prevents
  // sending.
  if (!isOpen(talk)) throw refusal(409, '对话已结束')
  // Only a conversation in manual mode takes messages from here. The version is compared strictly,
  // so a string "3" doesn't match the number 3.
  if (talk.data.mode !== 'manual' || talk.version !== expected) throw refusal(409, '对话状态已改变，请刷新后重试')
  const { can_send, send_unavailable_reason } = detailOf(session, talk)
  if (!can_send) throw refusal(422, send_unavailable_reason ?? '')
  return talk
}

/**
 * A missing filter lets everything through, "yes" wants the property, and any other value wants
 * its absence.
 */
const yesNo = (wanted: string | null, is: boolean) => !wanted || (wanted === 'yes') === is

function listOf(session: Session, query: URLSearchParams) {
  const { records, userId } = session
  const all = records.list('conversation')
  const open = all.filter(isOpen)
  const inGroup = (group: ConversationFilter) => open.filter(talk => groups[group](talk, userId))
  // Counted over all open conversations before search and the other filters, so the numbers on the
  // groups stay put while someone narrows the list.
  const counts = Object.fromEntries(Object.keys(groups).map(name => [name, inGroup(name as ConversationFilter).length]))
  const ask = (name: string) => query.get(name) ?? ''
  const q = ask('q').toLowerCase()
  // The query names a member, but conversations store the user they are assigned to, so the id is
  // translated first.
  const member = ask('member_id') && records.get('member', ask('member_id')).data.user_id
  // The conditions below add up: a row must meet each one that was asked for. For ai_status,
  // "active" means mode "ai", and any other value means every other mode.
  const filter = (ask('filter') || 'all') as ConversationFilter
  // A search by name also finds ended conversations.
  const rows = (q && filter === 'all' ? all : inGroup(filter)).filter(
    ({ name, data, messages = [] }) =>
      name.toLowerCase().includes(q) &&
      (!ask('channel_id') || data.channel_id === ask('channel_id')) &&
      (!member || data.assigned_to === member) &&
      yesNo(
        query.get('spoken'),
        messages.some(({ role }) => role === 'user'),
      ) &&
      yesNo(query.get('with_ai'), Boolean(data.staff_id)) &&
      (!ask('ai_status') || (ask('ai_status') === 'active') === (data.mode === 'ai')),
  )
  // Pinned conversations come first, and the latest activity decides within both halves. Sorting
  // in place is fine because the filter above has made a new array.
  rows.sort(
    (one, other) =>
      Number(other.data.pinned ?? false) - Number(one.data.pinned ?? false) || lastAt(other) - lastAt(one),
  )
  // Only the rows of the requested page are turned into views.
  const page = pageOf(rows, query)
  return { ...page, items: page.items.map(talk => conversationView(session, talk)), counts }
}

export const inboxRoutes = (on: OnRequest): Route[] => [
  on('GET', '/conversations', (session, { query }) => listOf(session, query)),
  on('GET', '/conversations/<id>', (session, { params }) =>
    detailOf(session, session.records.get('conversation', params.id)),
  ),
  on('GET', '/conversations/<id>/messages', ({ records }, { params, query }) => {
    const { messages = [] } = records.get('conversation', params.id)
    // Messages are numbered from 1, so number n sits at index n - 1. With before_sequence 51 and
    // limit 20, end is 50 and start is 30: the slice holds messages 31 to 50, and the answer gives
    // 31 as the next before_sequence. Without parameters it is the last 100 messages.
    const end = Number(query.get('before_sequence') ?? messages.length + 1) - 1
    const start = Math.max(0, end - Number(query.get('limit') ?? 100))
    return { items: messages.slice(start, end), has_more: start > 0, before_sequence: start + 1 }
  }),
  on('PUT', '/conversations/<id>/control', (session, { params, body }) =>
    conversationView(session, control(session, session.records.get('conversation', params.id), body)),
  ),
  on(
    'POST',
    '/conversations/<id>/messages',
    (session, { params, body }) => {
      const talk = sendingIn(session, params.id, body.expected_version)
      const data = { actor_name: session.me.name }
      // addMessage hands back the updated conversation, whose last message is the one just sent.
      return addMessage(session, talk, { role: 'agent', content: String(body.text), data }).messages?.at(-1)
    },
    { create: true },
  ),
  on('GET', '/conversation-resources/<kind>', (session, { params }) => ({
    items: inOrder(session, params.kind).map(row => recordView(session.records, row)),
  })),
]

/** The plain text of a formatted message, for lists. */
const plainText = (html: string) =>
  html
    .replace(/<(?:br|\/p|\/div)\b[^>]*>/gi, ' ')
    .replace(/<[^>]*>/g, '')
    .replace(/&nbsp;/g, ' ')
    .replace(/&lt;/g, '<')
    .replace(/&gt;/g, '>')
    .replace(/&quot;/g, '"')
    .replace(/&amp;/g, '&')
    .trim()

type MessageContent = { content: string; data: MessageData }

/** One message of a quick reply as the customer gets it. */
function contentOf(
  { records }: Session,
  { type, text = '', asset_id, card_id, channel_id }: PlainRecord,
): MessageContent {
  if (type === 'image') return { content: '', data: { message_type: 'image', asset_id: String(asset_id) } }
  if (type === 'rich_text') {
    const html = String(text)
    // Lists show the plain text while the HTML travels along in data. Tags are removed before
    // entities are decoded, so an escaped `&lt;b&gt;` survives as visible text; `&amp;` is decoded
    // last, so `&amp;lt;` becomes `&lt;` and not `<`.
    return { content: plainText(html), data: { message_type: 'rich_text', html } }
  }
  // A part without a type counts as text, which is what a reply with a single text relies on.
  if (type === 'text' || type === undefined) return { content: String(text), data: {} }
  // A card is looked up first and the channel second; when neither is found, only the label
  // remains.
  const card = records.find('card', card_id) ?? records.find('channel', channel_id)
  return { content: `[卡片] ${card?.name ?? ''}`, data: { message_type: 'card' } }
}

/** Sending quick replies, pictures and files. */
export const sendingRoutes = (on: OnRequest, { ledger }: Pick<Core, 'ledger'>, files: Files): Route[] => {
  const create = { create: true }
  // Both paths behave alike: the type of the message comes from the stored file and not from the
  // path.
  const sends = (path: '/conversations/<id>/image-messages' | '/conversations/<id>/attachment-messages') =>
    on(
      'POST',
      path,
      (session, { params, body }) => {
        // Checked before the file is fetched, so a closed or changed conversation is reported
        // first.
        const talk = sendingIn(session, params.id, body.expected_version)
        const { id, name, size, media_type } = files.get(session.workspace, body.asset_id)
        const data = { message_type: String(media_type), asset_id: id, filename: name, bytes: size }
        return addMessage(session, talk, {
          role: 'agent',
          data: { ...data, actor_name: session.me.name },
        }).messages?.at(-1)
      },
      create,
    )
  return [
    on(
      'POST',
      '/conversations/<id>/quick-reply',
      (session, { params, body }) => {
        const reply = session.records.get('quick_reply', body.reply_id)
        // Keeps the customer from getting a text that differs from the one the agent picked.
        if (reply.version !== body.reply_version) throw refusal(409, '快捷回复已更新，请重新选择')
        const { messages, content, text } = reply.data
        // A reply holds either a list of messages or one text, which is wrapped so that the loop
        // below handles both.
        const parts = (Array.isArray(messages) ? messages : [{ text: content || text }]) as PlainRecord[]
        // The client's version is checked once, before the first part. Checking it for each part
        // would fail if sending changes the version.
        let talk = sendingIn(session, params.id, body.expected_version)
        for (const part of parts) {
          const { content, data } = contentOf(session, part)
          // Each part is added to the conversation returned for the previous one, so that the
          // parts build on each other and keep their order.
          talk = addMessage(session, talk, { role: 'agent', content, data: { ...data, actor_name: session.me.name } })
        }
        return { items: talk.messages?.slice(-parts.length) }
      },
      create,
    ),
    on(
      'POST',
      '/conversations/<id>/image-uploads',
      async ({ workspace, records }, { params, body }) => {
        records.get('conversation', params.id)
        // The picture is stored for the workspace, not in the conversation; a message refers to it
        // later by its asset_id.
        return files.view(await files.picture(workspace, body))
      },
      create,
    ),
    on(
      'POST',
      '/conversations/<id>/attachment-uploads',
      ({ workspace, records }, { params, body }) => {
        records.get('conversation', params.id)
        return files.view(files.file(workspace, body))
      },
      create,
    ),
    storedUnder(on, ledger, '/conversations/<id>/image-uploads'),
    storedUnder(on, ledger, '/conversations/<id>/attachment-uploads'),
    sends('/conversations/<id>/image-messages'),
    sends('/conversations/<id>/attachment-messages'),
    on('GET', '/conversations/<id>/images/<asset>', ({ workspace }, { params }) =>
      files.whole(workspace, params.asset),
    ),
    on('GET', '/conversations/<id>/attachments/<asset>', ({ workspace }, { params }) =>
      files.whole(workspace, params.asset),
    ),
  ]
}

const sections = ['conversation_rules', 'clue_identify'] as const

/** The settings for conversations. Users' regular expressions are stored, never run. */
export const settingRoutes = (on: OnRequest): Route[] => {
  // Shared by reading and writing. Until a section is first saved, its view shows the defaults
  // with version 0, and that is the version a first save has to name.
  const read = (records: Records, section: (typeof sections)[number]) => {
    const row = settingOf(records, section)
    const view = { version: row?.version ?? 0, data: row?.data ?? settingDefaults[section] }
    return { row, view: view as ConversationSetting<Thresholds> | ConversationSetting<Exclusions> }
  }
  // Gives each section its own pair of routes, one to read and one to write.
  return sections.flatMap(section => [
    on('GET', `/settings/${section}`, ({ records }) => read(records, section).view),
    on('PUT', `/settings/${section}`, ({ records }, { body }) => {
      const { row, view } = read(records, section)
      const data = body.data as PlainRecord
      // Has to come before the write, as a change based on outdated settings would otherwise
      // replace newer ones.
      checkVersion(body.expected_version, view.version)
      if (row) records.save(row, row.version, { data })
      else records.add('setting', section, data)
      return read(records, section).view
    }),
  ])
}
