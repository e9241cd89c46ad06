import { type ClipboardEvent, type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { ConversationDetail } from '#common/console/conversations.ts'
import { copyText } from '#ui/kit/notices/copy-text.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Textarea } from '#ui/kit/parts/index.ts'
import { pastedFiles } from '#ui/kit/pasted-files.ts'
import { usePicked } from '#ui/kit/store.ts'
import { type Inbox, type InboxMemory, isReplySearch } from '../use-inbox.ts'
import { type QuickReply, type useControl, useSends } from './conversation-actions.ts'
import { AttachmentComposer, ImageComposer, type ImageComposerHandle } from './media-composers.tsx'
import { QuickReplies } from './quick-replies.tsx'

export type ComposerProps = { inbox: Inbox; detail: ConversationDetail } & ReturnType<typeof useControl>

/** The message composer, or the button with which an agent takes over from the AI. */
export function Composer(props: ComposerProps) {
  const { inbox, detail, control, takeOver } = props
  const { id, status, data } = detail.conversation
  const { busy } = inbox
  /**
   * True once the user has pressed the takeover button, which lies over the text field. The field appears at once, while
   * the takeover is still being requested.
   */
  const [entered, setEntered] = useState(false)
  /** A chosen file, whose preview would vanish with the text field. */
  const [hasFile, setHasFile] = useState(false)
  /** A draft is always visible, never hidden behind the takeover button. */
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
      {isAi && !entered && !isWritten && !hasFile ? (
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
        <Writing {...props} entered={entered} onEntered={setEntered} onFile={setHasFile} />
      )}
    </footer>
  )
}

/**
 * A colleague may close the conversation while a long answer is being typed: its text can still be copied, or deleted, as
 * the window asks about it before it closes.
 */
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
          <Textarea
            aria-label="留下的文字"
            rows={3}
            value={text}
            onChange={({ target }) => memory.typed.texts.set({ [id]: target.value })}
          />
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

/** The pasted picture as a file whose name has the right extension. */
function pastedImage({ clipboardData }: ClipboardEvent): File | null {
  const file = pastedFiles(clipboardData).find(({ type }) => type.startsWith('image/'))
  if (!file) return null
  const { type } = file
  return new File([file], `pasted-image-${Date.now()}.${type === 'image/jpeg' ? 'jpg' : 'png'}`, { type })
}

type WritingProps = Omit<ComposerProps, 'control'> & {
  /** The user has pressed the takeover button, so the text field takes the focus. */
  entered: boolean
  /** False when an empty text field has lost the focus. */
  onEntered(entered: boolean): void
  /** True while a chosen file is waiting to be sent. */
  onFile(chosen: boolean): void
}

function Writing({ inbox, detail, takeOver, ensureManual, entered, onEntered, onFile }: WritingProps) {
  const { busy, memory, hold, refresh } = inbox
  const { conversation, channel, can_send, can_send_image, can_send_file, can_send_video } = detail
  const { id, version, data } = conversation
  const isManual = data.mode === 'manual'
  const { typed } = memory
  const text = usePicked(typed.texts, texts => texts[id] ?? '')
  const sends = useSends(inbox, detail, ensureManual)
  const [listOpen, setListOpen] = useState(false)
  /**
   * True from choosing a quick reply by keyboard until the next key, press or change of the text: users who press Enter
   * twice mean the list both times.
   */
  const hasChosen = useRef(false)
  const box = useRef<HTMLTextAreaElement>(null)
  const images = useRef<ImageComposerHandle>(null)
  const isListOpen = listOpen && !busy && can_send

  // A layout effect, so that the next key press goes to the text field.
  useLayoutEffect(() => {
    if (entered) box.current?.focus()
  }, [entered])
  // The state of these composers ends with them, so they must no longer keep the inbox busy.
  useEffect(
    () => () => {
      hold('image', false)
      hold('attachment', false)
      onFile(false)
    },
    [hold, onFile],
  )

  // Removing the text field during a composition fires no compositionend event.
  useEffect(() => () => typed.compose(false), [typed])

  function send() {
    setListOpen(false)
    // The button is disabled now, so the focus goes back to the text field.
    onEntered(true)
    box.current?.focus()
    void sends.sendText()
  }
  function sendReply(reply: QuickReply, byKeyboard: boolean) {
    hasChosen.current = byKeyboard
    // Away from the list, where the next Enter would choose again.
    box.current?.focus()
    void sends.sendReply(reply, () => setListOpen(isReplySearch(typed.texts.read()[id] ?? '')))
  }
  function press(event: KeyboardEvent) {
    if (isListOpen && event.key === 'ArrowDown') {
      event.preventDefault()
      document.querySelector<HTMLElement>('.quick-replies button')?.focus()
    }
    const isForList = hasChosen.current
    if (!event.repeat) hasChosen.current = false
    if (event.key !== 'Enter' || event.shiftKey) return
    event.preventDefault()
    if (isListOpen || isForList || event.repeat) return
    // A search for quick replies isn't a message, also when its list was closed: only the button sends it.
    if (isReplySearch(text)) setListOpen(true)
    else send()
  }
  function paste(event: ClipboardEvent) {
    const image = pastedImage(event)
    if (!image) return
    event.preventDefault()
    images.current?.paste(image)
  }

  const media = {
    conversationId: id,
    customer: conversation.name,
    version,
    platform: channel.data.platform,
    blocked: busy ? '上一步完成后就能发送' : isManual ? '' : '还没有接管对话，请取消后重试',
    onChosen(chosen: boolean) {
      onFile(chosen)
      if (chosen && !isManual) void takeOver()
    },
    onSent: refresh,
  }
  return (
    <>
      {/* Running work never disables it: during a takeover, or right after sending, users go on typing. */}
      <textarea
        ref={box}
        className="input"
        rows={3}
        aria-label="输入消息"
        placeholder={sends.sendingText ? `正在发送：${sends.sendingText}` : '输入消息...'}
        value={text}
        // What can't be sent can still be deleted.
        disabled={!can_send && !text}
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
          hasChosen.current = false
          typed.texts.set({ [id]: target.value })
          setListOpen(isReplySearch(target.value))
        }}
        onPointerDown={() => {
          hasChosen.current = false
        }}
        onKeyDown={press}
        onPaste={paste}
      />
      {!can_send && <p className="small quiet">{detail.send_unavailable_reason}</p>}
      <div className="beside tools">
        <ImageComposer {...media} ref={images} canImage={can_send_image} onBusy={held => hold('image', held)} />
        <AttachmentComposer
          {...media}
          canFile={can_send_file}
          canVideo={can_send_video}
          onBusy={held => hold('attachment', held)}
        />
        <QuickReplies
          open={isListOpen}
          onOpen={setListOpen}
          disabled={busy || !can_send || !isManual}
          search={isReplySearch(text) ? text.slice(1) : ''}
          unclear={sends.unclearReply}
          onChoose={sendReply}
          box={box}
        />
        <Button className="push" disabled={!text.trim() || !can_send} onClick={send}>
          {sends.sendingText && !text ? '提交中…' : sends.textUnclear ? '查询原请求' : '发送'}
        </Button>
      </div>
    </>
  )
}
