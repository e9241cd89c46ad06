import type { ConversationDetail, ConversationFilter } from '#common/console/conversations.ts'
import { type Route, refusal } from '../../core/route.ts'
import { type On, pageOf } from '../console-route.ts'
import { control, conversationView, groups, isOpen, lastAt, say } from '../inbox/talks.ts'
import { inOrder, recordView } from '../store/kinds.ts'
import type { Desk, Row } from '../store/records.ts'

type Talk = Row<'conversation'>

/** What can be sent on a platform beside text. */
const sendable: Record<string, readonly string[]> = {
  wecom: ['image', 'file', 'video'],
  wechat_kf: ['image', 'file', 'video'],
  douyin: ['image', 'video'],
}

function detailOf(desk: Desk, talk: Talk): ConversationDetail {
  const { records } = desk
  const customer = records.get('customer', talk.data.customer_id)
  const channel = records.get('channel', talk.data.channel_id)
  const platform = String(channel.data.platform)
  const reason = customer.data.is_blocked
    ? '该顾客已被屏蔽，不能发送消息'
    : channel.status === 'authorized'
      ? ''
      : '该账号的授权已失效，请重新授权后发送'
  const can = (type: string) => !reason && (sendable[platform] ?? ['image']).includes(type)
  return {
    conversation: conversationView(desk, talk),
    customer: recordView(records, customer),
    channel: { id: channel.id, name: channel.name, data: { platform } },
    can_send: !reason,
    can_send_image: can('image'),
    can_send_file: can('file'),
    can_send_video: can('video'),
    send_unavailable_reason: reason,
  }
}

/** Fails when nothing can be sent in the conversation now. */
export function sendingIn(desk: Desk, id: string, expected: unknown): Talk {
  const talk = desk.records.get('conversation', id)
  if (!isOpen(talk)) throw refusal(409, '对话已结束')
  if (talk.data.mode !== 'manual' || talk.version !== expected) throw refusal(409, '对话状态已改变，请刷新后重试')
  const { can_send, send_unavailable_reason } = detailOf(desk, talk)
  if (!can_send) throw refusal(422, send_unavailable_reason ?? '')
  return talk
}

const yesNo = (wanted: string | null, is: boolean) => !wanted || (wanted === 'yes') === is

function listOf(desk: Desk, query: URLSearchParams) {
  const { records, userId } = desk
  const all = records.list('conversation')
  const open = all.filter(isOpen)
  const inGroup = (group: ConversationFilter) => open.filter(talk => groups[group](talk, userId))
  const counts = Object.fromEntries(Object.keys(groups).map(name => [name, inGroup(name as ConversationFilter).length]))
  const ask = (name: string) => query.get(name) ?? ''
  const q = ask('q').toLowerCase()
  const member = ask('member_id') && records.get('member', ask('member_id')).data.user_id
  const filter = (ask('filter') || 'all') as ConversationFilter
  // Whoever looks for somebody also finds what has ended.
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
  rows.sort(
    (one, other) =>
      Number(other.data.pinned ?? false) - Number(one.data.pinned ?? false) || lastAt(other) - lastAt(one),
  )
  const page = pageOf(rows, query)
  return { ...page, items: page.items.map(talk => conversationView(desk, talk)), counts }
}

export const inboxRoutes = (on: On): Route[] => [
  on('GET', '/conversations', (desk, { query }) => listOf(desk, query)),
  on('GET', '/conversations/<id>', (desk, { params }) => detailOf(desk, desk.records.get('conversation', params.id))),
  on('GET', '/conversations/<id>/messages', ({ records }, { params, query }) => {
    const { messages = [] } = records.get('conversation', params.id)
    const end = Number(query.get('before_sequence') ?? messages.length + 1) - 1
    const start = Math.max(0, end - Number(query.get('limit') ?? 100))
    return { items: messages.slice(start, end), has_more: start > 0, before_sequence: start + 1 }
  }),
  on('PUT', '/conversations/<id>/control', (desk, { params, body }) =>
    conversationView(desk, control(desk, desk.records.get('conversation', params.id), body)),
  ),
  on(
    'POST',
    '/conversations/<id>/messages',
    (desk, { params, body }) => {
      const talk = sendingIn(desk, params.id, body.expected_version)
      const data = { actor_name: desk.me.name }
      return say(desk, talk, { role: 'agent', content: String(body.text), data }).messages?.at(-1)
    },
    { create: true },
  ),
  on('GET', '/conversation-resources/<kind>', (desk, { params }) => ({
    items: inOrder(desk, params.kind).map(row => recordView(desk.records, row)),
  })),
]
