import type { ConversationDetail } from '#common/console/conversations.ts'
import type { ConsoleRecord } from '#common/console/records.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { dismissToast, toast } from '#ui/kit/notices/toasts.ts'
import { usePicked } from '#ui/kit/store.ts'
import { customerRequest, workspaceScopeKey } from '../../shared/requests/request.ts'
import { type Settled, tellWhenBack, usePendingRequest } from '../../shared/requests/use-pending-request.ts'
import { detailKey, type Inbox, type OutgoingText, useDetailNow, useSetQuery } from '../use-inbox.ts'

export type ControlAction = 'pin' | 'unpin' | 'assign' | 'end' | 'takeover' | 'disable_ai' | 'resume'
export type Control = (action: ControlAction, more?: { member_id?: string; staff_id?: string }) => Promise<boolean>

/**
 * Takes over from the AI if necessary; true once an agent is in charge. `about` is the second line of an error message.
 */
type EnsureManual = (about?: string) => Promise<boolean>

/** Assigns, pins, takes over or ends a conversation. */
export function useControl({ userId, run, inTurn, refresh }: Inbox, detail: ConversationDetail) {
  const { id, name } = detail.conversation
  const setQuery = useSetQuery()
  const now = useDetailNow(detail, userId)

  // The error message names the conversation, since another one may be open by then.
  const change = async (action: ControlAction, more?: Parameters<Control>[1], about = name) => {
    try {
      const conversation = await customerRequest('PUT', `/conversations/${id}/control`, {
        action,
        expected_version: now().conversation.version,
        ...more,
      })
      setQuery<ConversationDetail>(detailKey(id, userId), detail => ({ ...detail, conversation }))
      return true
    } catch (error) {
      toast.error(cleanBridgeError(error, '操作失败'), { description: about })
      return false
    } finally {
      refresh()
    }
  }
  const ensureManual: EnsureManual = async about =>
    now().conversation.data.mode === 'manual' || change('takeover', undefined, about)

  /** True if the cloud has done it. */
  const control: Control = async (action, more) => {
    let done = false
    await run(async () => {
      done = await change(action, more)
    })
    return done
  }
  return {
    control,
    ensureManual,
    takeOver: () =>
      inTurn(async () => {
        await ensureManual()
      }),
  }
}

const MOST = 3000

/** Trims a text and cuts it to the 3,000 characters that the cloud accepts, but never inside a surrogate pair. */
export function messageTextOf(typed: string): { text: string; isCut: boolean } {
  const whole = typed.trim()
  const text = whole.slice(0, MOST).replace(/[\uD800-\uDBFF]$/, '')
  return { text, isCut: whole.length > MOST }
}

export type QuickReply = ConsoleRecord<{ text?: string; content?: string }>

/** `draft` is the text before it was trimmed. */
type SentText = { id: string; text: string; draft: string }
/** `search` is the composer's text when the reply was chosen. */
type SentReply = {
  id: string
  title: string
  search: string
  reply_id: string
  reply_version: number
  expected_version: number
}

/**
 * Sends texts and quick replies of the open conversation. One with an unclear outcome is kept and sent again under the
 * same idempotency key, so the customer gets it once. `ensureManual` takes over from the AI first.
 */
export function useSends(inbox: Inbox, detail: ConversationDetail, ensureManual: EnsureManual) {
  const { memory, run, inTurn, refresh, userId } = inbox
  const { typed } = memory
  const { id, name } = detail.conversation
  const now = useDetailNow(detail, userId)
  const text = usePendingRequest<SentText, unknown>({
    rule: 'with time-out',
    slot: id,
    memory: memory.sentTexts,
    // The conversation's newest version, which may have changed since the first attempt.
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
    send: ({ id, reply_id, reply_version, expected_version }, key) =>
      customerRequest('POST', `/conversations/${id}/quick-reply`, { reply_id, reply_version, expected_version }, key),
  })

  const sendingText = usePicked(typed.outgoing, outgoing => outgoing[id]?.[0]?.typed ?? '')
  const unsent = `发给${name}的消息没有发出`
  /** Reports the outcome by a toast, since another conversation or account may be on the screen by now. */
  function tell(outcome: Settled<unknown>, otherwise: string, query: () => void) {
    const notice = `left-open:${id}`
    if (outcome.state === 'done') dismissToast(notice)
    if (outcome.state === 'refused') toast.error(outcome.message || '操作失败', { description: unsent })
    if (outcome.state === 'unclear') toast.error(outcome.message || otherwise, { description: `发给${name}` })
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
  function settleText(outcome: Settled<unknown>, draft: string) {
    tell(outcome, '提交结果待确认，请点击发送查询原请求', queryText)
    if (outcome.state === 'done') typed.arrived(id, draft)
    refresh()
  }
  /** Reports success, too, for a query from a toast: its conversation may not be open. */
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
  /** Sends or queries a quick reply. */
  async function settleReply(search: string, ask: () => Promise<Settled<unknown>>) {
    const putBack = typed.takeSearch(id, search)
    const outcome = await ask()
    tell(outcome, '提交结果待确认，请再次选择这条快捷回复查询原请求', queryReply)
    if (outcome.state !== 'done') putBack()
    refresh()
    return outcome
  }
  const queryReply = () =>
    void inTurn(async () => {
      const open = reply.open()
      if (!open) return
      tellSent(await settleReply(open.search, reply.query))
    })

  const tellUnsent = () =>
    tellWhenBack(memory.scope, () =>
      toast.warning(`退出登录时，发给${name}的消息还没有发出`, {
        description: '文字还在输入框里',
        duration: Number.POSITIVE_INFINITY,
      }),
    )

  async function sendInTurn(outgoing: OutgoingText) {
    const { conversation, can_send, send_unavailable_reason } = now()
    const isClosed = conversation.status === 'closed'
    if (isClosed || !can_send)
      return void toast.error(isClosed ? '对话已结束' : send_unavailable_reason || '操作失败', { description: unsent })
    const open = text.open()
    if (open && !typed.holds(outgoing, open.draft)) {
      // Repeating the text would query the pending one, too, but only if it is exactly the same.
      const action = { label: '查询原请求', run: queryText }
      return void toast.error('上一条消息提交结果待确认，请先查询原请求', { id: `open-text:${id}`, action })
    }
    if (!(await ensureManual(unsent))) {
      if (workspaceScopeKey() !== memory.scope) tellUnsent()
      return
    }
    const draft = open?.draft ?? outgoing.typed
    const message = messageTextOf(draft)
    if (!open && message.isCut) toast.warning('消息内容最多 3,000 个字符')
    const outcome = await (open ? text.query() : text.send({ id, text: message.text, draft }))
    settleText(outcome, draft)
  }

  return {
    /** What is being sent: the text as it was typed, or the title of a quick reply. */
    sendingText: (reply.busy && reply.body?.title) || sendingText,
    textUnclear: text.unclear,
    /** The quick reply whose outcome is unclear. */
    unclearReply: reply.unclear ? reply.body?.reply_id : undefined,

    /** Sends what was typed, after a running takeover or an earlier text if necessary. */
    async sendText() {
      if (!typed.texts.read()[id]?.trim()) return
      const outgoing = typed.take(id)
      const isOurs = await inTurn(async () => {
        if (!typed.isOutgoing(id, outgoing)) return
        try {
          await sendInTurn(outgoing)
        } finally {
          // Before the next operation in the queue starts.
          typed.settle(id, outgoing)
        }
      })
      // Nothing is left of a text that has arrived after all.
      if (isOurs || !outgoing.typed) return
      typed.settle(id, outgoing)
      tellUnsent()
    },

    sendReply({ id: reply_id, name: title, version: reply_version }: QuickReply, onDone: () => void) {
      const search = typed.texts.read()[id] ?? ''
      return run(async () => {
        const { conversation, can_send } = now()
        if (!can_send) return
        const open = reply.open()
        if (open && open.reply_id !== reply_id) return void toast.error('请先查询上一条快捷回复的原请求')
        const body = { id, title, search, reply_id, reply_version, expected_version: conversation.version }
        const { state } = await settleReply(search, () => (open ? reply.query() : reply.send(body)))
        if (state === 'done') onDone()
      })
    },
  }
}
