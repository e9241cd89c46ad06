import type { ConversationDetail } from '#common/console/conversations.ts'
import type { ConsoleRecord } from '#common/console/records.ts'
import { dismissToast, toast } from '#ui/kit/notices/toasts.ts'
import { usePicked } from '#ui/kit/store.ts'
import { tellWhenBack } from '../../shared/requests/account-memory.ts'
import { customerRequest, workspaceScopeKey } from '../../shared/requests/request.ts'
import { type Settled, usePendingRequest } from '../../shared/requests/use-pending-request.ts'
import { useDetailNow } from '../queries.ts'
import type { Inbox } from '../use-inbox.ts'
import { messageTextOf } from './text.ts'

export type QuickReply = ConsoleRecord<{ text?: string; content?: string }>

/** `draft` is the text as it was typed. */
type SentText = { id: string; text: string; draft: string }
type SentReply = { id: string; reply_id: string; reply_version: number; expected_version: number }

/**
 * Texts and quick replies of the open conversation. One without a known outcome stays as it was sent, and goes out
 * again under the same key: the customer gets it once. `beManual` has a person in charge of the conversation.
 */
export function useSends(inbox: Inbox, detail: ConversationDetail, beManual: () => Promise<boolean>) {
  const { memory, run, inTurn, refresh, userId } = inbox
  const { id, name } = detail.conversation
  const now = useDetailNow(detail, userId)
  const text = usePendingRequest<SentText, unknown>({
    rule: 'with time-out',
    slot: id,
    memory: memory.sentTexts,
    // The conversation may have moved on since the first attempt.
    send: ({ id, text }, key) =>
      customerRequest(
        'POST',
        `/conversations/${id}/messages`,
        { text, expected_version: now().conversation.version },
        key,
      ),
  })
  const reply = usePendingRequest<SentReply, unknown>({
    rule: 'with time-out',
    slot: id,
    memory: memory.sentReplies,
    send: ({ id, ...body }, key) => customerRequest('POST', `/conversations/${id}/quick-reply`, body, key),
  })

  /** Another conversation, or another account, may be on the screen by now. */
  function tell(outcome: Settled<unknown>, otherwise: string, query: () => void) {
    const notice = `left-open:${id}`
    if (outcome.state === 'done') dismissToast(notice)
    if (outcome.state === 'refused' || outcome.state === 'unclear')
      toast.error(outcome.message || otherwise, { description: `发给${name}` })
    if (outcome.state === 'changed')
      tellWhenBack(memory.scope, () =>
        toast.warning(`退出登录时，发给${name}的消息还在发送`, {
          id: notice,
          description: '请查询原请求，确认顾客是否收到',
          duration: Number.POSITIVE_INFINITY,
          action: { label: '查询原请求', run: query },
        }),
      )
  }
  /** What is typed goes with the text that was sent, and stays if it is another one by now. */
  function settleText(outcome: Settled<unknown>, draft: string) {
    tell(outcome, '提交结果待确认，请点击发送查询原请求', queryText)
    if (outcome.state === 'done' && memory.texts.read()[id] === draft) memory.texts.set({ [id]: '' })
    refresh()
  }
  /** From a notice: the conversation needn't be on the screen. */
  const tellSent = ({ state }: Settled<unknown>) => {
    if (state === 'done') toast.success('消息已发送', { description: `发给${name}` })
  }
  const queryText = () =>
    void inTurn(async () => {
      const open = text.open()
      if (!open) return
      const outcome = await text.query()
      settleText(outcome, open.draft)
      tellSent(outcome)
    })
  const settleReply = (outcome: Settled<unknown>) => {
    tell(outcome, '提交结果待确认，请再次选择这条快捷回复查询原请求', queryReply)
    refresh()
  }
  const queryReply = () =>
    void inTurn(async () => {
      if (!reply.open()) return
      const outcome = await reply.query()
      settleReply(outcome)
      tellSent(outcome)
    })

  const tellUnsent = () =>
    tellWhenBack(memory.scope, () =>
      toast.warning(`退出登录时，发给${name}的消息还没有发出`, {
        description: '文字还在输入框里',
        duration: Number.POSITIVE_INFINITY,
      }),
    )

  async function sendInTurn(typed: string, onDone: () => void) {
    const { conversation, can_send } = now()
    if (!can_send || conversation.status === 'closed') return
    const open = text.open()
    if (open && open.draft !== typed) {
      // Nobody remembers a long text to the letter.
      const action = { label: '查询原请求', run: queryText }
      return void toast.error('上一条消息提交结果待确认，请先查询原请求', { id: `open-text:${id}`, action })
    }
    if (!(await beManual())) {
      if (workspaceScopeKey() !== memory.scope) tellUnsent()
      return
    }
    const message = messageTextOf(typed)
    if (!open && message.isCut) toast.warning('消息内容最多 3,000 个字符')
    const outcome = await (open ? text.query() : text.send({ id, text: message.text, draft: typed }))
    settleText(outcome, typed)
    if (outcome.state === 'done') onDone()
  }

  return {
    /** What is typed is on its way, and stays as it is until that is settled. */
    sendingText: usePicked(memory.leaving, leaving => leaving[id] ?? false),
    textUnclear: text.unclear,
    /** The quick reply whose outcome nobody knows. */
    unclearReply: reply.unclear ? reply.body?.reply_id : undefined,

    /** The press counts also while the conversation is still being taken over: the text follows. */
    async sendText(typed: string, onDone: () => void) {
      if (!typed.trim() || memory.leaving.read()[id]) return
      memory.leaving.set({ [id]: true })
      try {
        if (!(await inTurn(() => sendInTurn(typed, onDone)))) tellUnsent()
      } finally {
        memory.leaving.set({ [id]: false })
      }
    },

    sendReply: ({ id: reply_id, version: reply_version }: QuickReply, onDone: () => void) =>
      run(async () => {
        const { conversation, can_send } = now()
        if (!can_send) return
        const open = reply.open()
        if (open && open.reply_id !== reply_id) return void toast.error('请先查询上一条快捷回复的原请求')
        const outcome = await (open
          ? reply.query()
          : reply.send({ id, reply_id, reply_version, expected_version: conversation.version }))
        settleReply(outcome)
        if (outcome.state === 'done') onDone()
      }),
  }
}
