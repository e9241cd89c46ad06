import { type ClipboardEvent, type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { ConversationDetail } from '#common/console/conversations.ts'
import { copyText } from '#ui/kit/notices/copy-text.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Textarea } from '#ui/kit/parts/index.ts'
import { usePicked } from '#ui/kit/store.ts'
import type { Inbox, InboxMemory } from '../use-inbox.ts'
import type { useControl } from './conversation-actions.ts'
import { useSends } from './conversation-actions.ts'
import { AttachmentComposer, ImageComposer, type ImageComposerHandle } from './media-composers.tsx'
import { QuickReplies } from './quick-replies.tsx'

export type ComposerProps = { inbox: Inbox; detail: ConversationDetail } & ReturnType<typeof useControl>

/** Where a person of the shop writes, or takes over from the one who answers by itself. */
export function Composer(props: ComposerProps) {
  const { inbox, detail, control, takeOver } = props
  const { id, status, data } = detail.conversation
  const { busy } = inbox
  /** The box was asked for in place of the cover: it takes the keys while the cloud still hears of it. */
  const [entered, setEntered] = useState(false)
  /** What was typed and not sent is never out of sight behind the cover. */
  const isWritten = usePicked(inbox.memory.typed.texts, texts => Boolean(texts[id]))

  if (status === 'closed') return <Ended id={id} memory={inbox.memory} />
  const isAi = data.mode === 'ai'
  return (
    <footer className="talk-composer">
      {(isAi || data.staff_id) && (
        <div className="beside small quiet">
          <span>
            {isAi
              ? 'AI 员工正在回复'
              : data.pause_reason === 'typing'
                ? '您正在输入，AI员工已自动暂停'
                : 'AI接待已暂停'}
          </span>
          <Button
            variant="link"
            className="small"
            disabled={busy}
            onClick={() => {
              if (isAi) return void control('disable_ai')
              setEntered(false)
              void control('resume', { staff_id: data.staff_id })
            }}
          >
            {isAi ? '暂停AI' : '重新开启'}
          </Button>
        </div>
      )}
      {isAi && !entered && !isWritten ? (
        <button
          type="button"
          className="input cover"
          onClick={() => {
            setEntered(true)
            void takeOver()
          }}
        >
          激活输入框，AI 员工自动暂停
        </button>
      ) : (
        <Writing {...props} entered={entered} onEntered={setEntered} />
      )}
    </footer>
  )
}

/** A colleague may end the conversation in the middle of a long answer: its text is still the writer's. */
function Ended({ id, memory }: { id: string; memory: InboxMemory }) {
  const text = usePicked(memory.typed.texts, texts => texts[id] ?? '')
  async function copy() {
    try {
      await copyText(text)
      toast.success('已复制')
    } catch {
      toast.error('复制失败，请重试')
    }
  }
  return (
    <footer className="talk-composer quiet">
      <span>对话已结束</span>
      {text.trim() && (
        <>
          <Textarea aria-label="留下的文字" rows={3} readOnly value={text} />
          <div className="beside tools">
            <span className="small">输入框里留下的文字</span>
            <Button variant="outline" size="sm" className="push" onClick={copy}>
              复制
            </Button>
          </div>
        </>
      )}
    </footer>
  )
}

/** The picture of a paste as a file with a name that says its type. */
function pastedImage({ clipboardData }: ClipboardEvent): File | null {
  const item = [...clipboardData.items].find(({ type }) => type.startsWith('image/'))
  const file = item?.getAsFile()
  if (!item || !file) return null
  const ending = item.type === 'image/jpeg' ? 'jpg' : 'png'
  return new File([file], `pasted-image-${Date.now()}.${ending}`, { type: item.type })
}

type WritingProps = Omit<ComposerProps, 'control'> & {
  /** The press that asked for the box was meant for writing. */
  entered: boolean
  /** False once the focus has gone, and nothing stands in the box. */
  onEntered(entered: boolean): void
}

function Writing({ inbox, detail, takeOver, beManual, entered, onEntered }: WritingProps) {
  const { busy, memory, hold, refresh } = inbox
  const { conversation, channel, can_send, can_send_image, can_send_file, can_send_video } = detail
  const { id, version, data } = conversation
  const isManual = data.mode === 'manual'
  const { typed } = memory
  const text = usePicked(typed.texts, texts => texts[id] ?? '')
  const sends = useSends(inbox, detail, beManual)
  const [listOpen, setListOpen] = useState(false)
  const box = useRef<HTMLTextAreaElement>(null)
  const images = useRef<ImageComposerHandle>(null)
  const isListOpen = listOpen && !busy && can_send

  // Before the next key arrives.
  useLayoutEffect(() => {
    if (entered) box.current?.focus()
  }, [entered])
  // What these composers hold ends with them, and must not keep the inbox busy.
  useEffect(
    () => () => {
      hold('image', false)
      hold('attachment', false)
    },
    [hold],
  )

  // A box that is removed in the middle of a word doesn't tell its end.
  useEffect(() => () => typed.compose(false), [typed])

  function send() {
    setListOpen(false)
    // The button has nothing to send now: the next keys are for the box.
    onEntered(true)
    box.current?.focus()
    void sends.sendText()
  }
  function press(event: KeyboardEvent) {
    if (isListOpen && event.key === 'ArrowDown') {
      event.preventDefault()
      document.querySelector<HTMLElement>('.quick-replies button')?.focus()
    }
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    // What is searched for is no message, also while the list waits for another text's answer.
    if (!listOpen) send()
  }
  function paste(event: ClipboardEvent) {
    const image = pastedImage(event)
    if (!image) return
    event.preventDefault()
    if (can_send_image) images.current?.paste(image)
    else toast.error('该渠道图片发送服务尚未配置')
  }

  const media = {
    conversationId: id,
    customer: conversation.name,
    version,
    platform: channel.data.platform,
    onSent: refresh,
  }
  return (
    <>
      {/* Nothing that runs locks it: whoever takes over, or has just sent something, types on without losing a word. */}
      <textarea
        ref={box}
        className="input"
        rows={3}
        aria-label="输入消息"
        placeholder={sends.sendingText ? `正在发送：${sends.sendingText}` : '输入消息...'}
        value={text}
        disabled={!can_send && !text}
        readOnly={!can_send}
        onFocus={() => {
          onEntered(true)
          if (!isManual && can_send) void takeOver()
        }}
        onBlur={() => {
          if (!text && !sends.sendingText) onEntered(false)
        }}
        onCompositionStart={() => typed.compose(true)}
        onCompositionEnd={() => typed.compose(false)}
        onChange={({ target }) => {
          typed.texts.set({ [id]: target.value })
          setListOpen(target.value.startsWith('/'))
        }}
        onKeyDown={press}
        onPaste={paste}
      />
      {!can_send && <p className="small quiet">{detail.send_unavailable_reason}</p>}
      <div className="beside tools">
        <ImageComposer
          {...media}
          ref={images}
          disabled={busy || !can_send_image || !isManual}
          onBusy={held => hold('image', held)}
        />
        <AttachmentComposer
          {...media}
          disabled={busy || !isManual}
          canFile={can_send_file}
          canVideo={can_send_video}
          onBusy={held => hold('attachment', held)}
        />
        <QuickReplies
          open={isListOpen}
          onOpen={setListOpen}
          disabled={busy || !can_send || !isManual}
          search={text.startsWith('/') ? text.slice(1) : ''}
          unclear={sends.unclearReply}
          onChoose={reply => void sends.sendReply(reply, () => setListOpen(false))}
          box={box}
        />
        <Button className="push" disabled={!text.trim() || !can_send} onClick={send}>
          {sends.sendingText && !text ? '提交中…' : sends.textUnclear ? '查询原请求' : '发送'}
        </Button>
      </div>
    </>
  )
}
