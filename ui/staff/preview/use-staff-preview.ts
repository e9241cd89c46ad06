import { useEffect, useRef, useState } from 'react'
import { cleanBridgeError, statusOf } from '#common/failure.ts'
import type {
  PreviewCard,
  PreviewChange,
  PreviewEventType,
  StaffPreview,
  StaffPreviewSent,
} from '#common/staff/preview.ts'
import { afterPaint, base64Of, uploadName } from '#ui/console/shared/files/local-files.ts'
import { CustomerRequestError, customerRequest } from '#ui/console/shared/requests/request.ts'
import { usePendingRequest } from '#ui/console/shared/requests/use-pending-request.ts'

type Sending =
  | { kind: 'text'; text: string }
  | { kind: 'image'; filename: string }
  | { kind: 'event'; event_type: PreviewEventType; content: string }

const unconfirmed = {
  text: '测试结果未确认，请查询原请求',
  image: '图片结果未确认，请查询原请求',
  event: '事件结果未确认，请查询原请求',
}

/** The notices for final states of a request. Any other state means that it is still running. */
const settled: Readonly<Record<string, string>> = {
  succeeded: '',
  failed: '本次测试失败，可修改输入后重新测试',
  unknown: '本次回复状态无法确认，未自动重发；如需继续，请主动输入新的测试消息',
}
const stillOpen = (status: string | undefined) =>
  status === undefined
    ? '原请求尚未登记，未自动重传；可重置对话后重新选择图片或输入消息'
    : '本次测试仍在处理中，请稍后查询'

export const hasStarted = ({ data }: StaffPreview) => data.started ?? (data.messages?.length ?? 0) > 0

/**
 * The state of a test conversation. It is created when the component mounts, and runs one operation at a time. A
 * request with an unclear outcome is looked up by its key, and never sent again.
 */
export function useStaffPreview(staffId: string) {
  const [preview, setPreview] = useState<StaffPreview | null>(null)
  const [cardType, setCardType] = useState<PreviewCard>('')
  const [text, setText] = useState('')
  const [notice, setNotice] = useState('')
  const [busy, setBusy] = useState(false)
  const [opening, setOpening] = useState(0)
  const [sending, setSending] = useState<Sending | null>(null)
  const running = useRef(false)
  /** The picture as base64, kept apart from the request's stored body because of its size. */
  const picture = useRef('')

  const follow = (next: StaffPreview) => {
    setPreview(next)
    setCardType(next.data.card_type ?? '')
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: another try opens another conversation
  useEffect(() => {
    let isCurrent = true
    setNotice('')
    customerRequest('POST', '/previews', { staff_id: staffId }).then(
      next => isCurrent && follow(next),
      error => isCurrent && setNotice(cleanBridgeError(error, '预览没有打开')),
    )
    return () => {
      isCurrent = false
    }
  }, [staffId, opening])

  const path = `/previews/${preview?.id}` as const
  const read = () => customerRequest('GET', path)
  function post(sending: Sending, key: string) {
    const expected_version = preview?.version ?? 0
    switch (sending.kind) {
      case 'text':
        return customerRequest('POST', `${path}/messages`, { text: sending.text }, key)
      case 'image': {
        const { filename } = sending
        return customerRequest(
          'POST',
          `${path}/images`,
          { filename, content_base64: picture.current, expected_version },
          key,
        )
      }
      case 'event': {
        const { event_type, content } = sending
        return customerRequest('POST', `${path}/events`, { event_type, content, expected_version }, key)
      }
    }
  }

  const request = usePendingRequest<Sending, StaffPreviewSent>({
    rule: 'upload',
    async send(sending, key) {
      const { kind } = sending
      const sent = await post(sending, key).catch(error => {
        // Errors never settle a text message. Its outcome is read from the conversation.
        const status = kind === 'text' ? 0 : statusOf(error)
        throw new CustomerRequestError(cleanBridgeError(error, unconfirmed[kind]), status)
      })
      setPreview(sent.preview)
      // The answer isn't ready yet. That is no error, so there is no message.
      if (sent.status !== 'succeeded') throw new Error('')
      return sent
    },
    async find(key) {
      const next = await read().catch(error => {
        // A failed look-up leaves the request's outcome open, even if the conversation no longer exists.
        throw new Error(cleanBridgeError(error, '查询失败'))
      })
      follow(next)
      const status = next.data.requests?.[key]?.status
      if (status === undefined || !(status in settled)) throw new Error(stillOpen(status))
      return { preview: next, status }
    },
  })
  const pending = request.busy || request.unclear
  const canSend = preview !== null && hasStarted(preview) && !busy && !pending

  /** Runs one operation at a time. Resolves to true if it succeeded. */
  async function alone(failure: string, work: () => Promise<void>): Promise<boolean> {
    if (running.current) return false
    running.current = true
    setBusy(true)
    try {
      await work()
      return true
    } catch (error) {
      setNotice(cleanBridgeError(error, failure))
      return false
    } finally {
      running.current = false
      setBusy(false)
    }
  }
  async function send(sending: Sending, prepare?: () => Promise<void>) {
    if (!canSend || running.current) return
    setSending(sending)
    if (sending.kind === 'text') setText('')
    let isDone = false
    await alone(unconfirmed[sending.kind], async () => {
      setNotice('')
      await prepare?.()
      const outcome = await request.send(sending)
      isDone = outcome.state === 'done'
      if (outcome.state === 'refused' || outcome.state === 'unclear') setNotice(outcome.message)
    })
    // Returns the text to the input, before anything that was typed meanwhile.
    if (!isDone && sending.kind === 'text') setText(typed => (typed ? `${sending.text} ${typed}` : sending.text))
    setSending(null)
  }

  return {
    preview,
    cardType,
    chooseCard: setCardType,
    text,
    type: setText,
    notice,
    busy,
    /** A request's outcome is unclear or still awaited. */
    pending,
    /** The request that is being sent. */
    sending,
    say: setNotice,
    reopen: () => setOpening(opening + 1),

    act: (wanted: PreviewChange) =>
      alone('操作未确认，请查询当前状态', async () => {
        if (!preview) return
        setNotice('')
        const { action } = wanted
        const change = (expected_version: number) =>
          customerRequest('PUT', path, { ...wanted, expected_version, card_type: cardType })
        const next = await change(preview.version).catch(async error => {
          if (statusOf(error) !== 409) throw error
          // No other client changes this conversation, so a newer version comes from an earlier request whose answer was
          // lost.
          const current = await read()
          if (action !== 'delete_message') return change(current.version)
          // That request may have been this very deletion, so it isn't repeated.
          follow(current)
          throw error
        })
        follow(next)
        if (action !== 'reset') return
        setText('')
        request.forget()
      }),

    sendText() {
      const words = text.trim()
      if (words) void send({ kind: 'text', text: words })
    },
    sendEvent(event_type: PreviewEventType, content: string) {
      void send({ kind: 'event', event_type, content })
    },
    /** The file is read before sending: if that fails, no request remains open. */
    async sendImage(file: File) {
      await send({ kind: 'image', filename: uploadName(file) }, async () => {
        await afterPaint()
        picture.current = await base64Of(file, '图片读取失败')
      })
      picture.current = ''
    },

    query: () =>
      alone('查询失败', async () => {
        if (!preview) return
        const { body } = request
        if (!pending || !body) {
          follow(await read())
          setNotice('')
          return
        }
        const outcome = await request.query()
        if (outcome.state === 'unclear' || outcome.state === 'refused') setNotice(outcome.message)
        if (outcome.state !== 'done') return
        const { status } = outcome.value
        setNotice(settled[status] ?? '')
        if (status === 'succeeded' && body.kind === 'text')
          setText(typed => (typed.startsWith(body.text) ? typed.slice(body.text.length).trimStart() : typed))
      }),
  }
}

export type StaffPreviewTalk = ReturnType<typeof useStaffPreview>
