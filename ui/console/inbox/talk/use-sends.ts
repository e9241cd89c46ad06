import type { ConversationDetail } from '#common/console/conversations.ts'
import type { ConsoleRecord } from '#common/console/records.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { customerRequest } from '../../shared/requests/request.ts'
import { type Settled, usePendingRequest } from '../../shared/requests/use-pending-request.ts'
import type { Inbox } from '../use-inbox.ts'
import { messageTextOf } from './text.ts'

export type QuickReply = ConsoleRecord<{ text?: string; content?: string }>

/** `draft` is the text as it was typed. */
type SentText = { id: string; text: string; draft: string }
type SentReply = { id: string; reply_id: string; reply_version: number; expected_version: number }

const tell = (outcome: Settled<unknown>, otherwise: string) => {
  if (outcome.state === 'refused' || outcome.state === 'unclear') toast.error(outcome.message || otherwise)
}

/**
 * Texts and quick replies of the open conversation. One without a known outcome stays as it was sent, and goes out
 * again under the same key: the customer gets it once.
 */
export function useSends(inbox: Inbox, { conversation, can_send }: ConversationDetail) {
  const { memory, run, refresh } = inbox
  const { id, version, status, data } = conversation
  const text = usePendingRequest<SentText, unknown>({
    rule: 'with time-out',
    slot: id,
    memory: memory.sentTexts,
    // The conversation may have moved on since the first attempt.
    send: ({ id, text }, key) =>
      customerRequest('POST', `/conversations/${id}/messages`, { text, expected_version: version }, key),
  })
  const reply = usePendingRequest<SentReply, unknown>({
    rule: 'with time-out',
    slot: id,
    memory: memory.sentReplies,
    send: ({ id, ...body }, key) => customerRequest('POST', `/conversations/${id}/quick-reply`, body, key),
  })

  /** What is typed goes with the text that was sent, and stays if it is another one by now. */
  function settleText(outcome: Settled<unknown>, draft: string) {
    tell(outcome, '提交结果待确认，请点击发送查询原请求')
    if (outcome.state === 'done' && memory.texts.read()[id] === draft) memory.texts.set({ [id]: '' })
    refresh()
  }

  return {
    /** What is typed is on its way, and stays as it is until that is settled. */
    sendingText: text.busy,
    textUnclear: text.unclear,
    /** The quick reply whose outcome nobody knows. */
    unclearReply: reply.unclear ? reply.body?.reply_id : undefined,

    sendText: (typed: string, onDone: () => void) =>
      run(async () => {
        if (!can_send || status === 'closed' || data.mode !== 'manual' || !typed.trim()) return
        const open = text.unclear ? text.body : null
        if (open && open.draft !== typed) {
          // Nobody remembers a long text to the letter.
          const query = () => void run(async () => settleText(await text.query(), open.draft))
          const action = { label: '查询原请求', run: query }
          return void toast.error('上一条消息提交结果待确认，请先查询原请求', { id: `open-text:${id}`, action })
        }
        const message = messageTextOf(typed)
        if (!open && message.isCut) toast.warning('消息内容最多 3,000 个字符')
        const outcome = await (open ? text.query() : text.send({ id, text: message.text, draft: typed }))
        settleText(outcome, typed)
        if (outcome.state === 'done') onDone()
      }),

    sendReply: ({ id: reply_id, version: reply_version }: QuickReply, onDone: () => void) =>
      run(async () => {
        if (!can_send) return
        const open = reply.unclear ? reply.body : null
        if (open && open.reply_id !== reply_id) return void toast.error('请先查询上一条快捷回复的原请求')
        const outcome = await (open
          ? reply.query()
          : reply.send({ id, reply_id, reply_version, expected_version: version }))
        tell(outcome, '提交结果待确认，请再次选择这条快捷回复查询原请求')
        if (outcome.state === 'done') onDone()
        refresh()
      }),
  }
}
