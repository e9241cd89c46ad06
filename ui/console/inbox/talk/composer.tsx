import { type ClipboardEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react'
import type { ConversationDetail } from '#common/console/conversations.ts'
import { copyText } from '#ui/kit/notices/copy-text.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Textarea } from '#ui/kit/parts/index.ts'
import { usePicked } from '#ui/kit/store.ts'
import { AttachmentComposer } from '../media/attachment-composer.tsx'
import { ImageComposer, type ImageComposerHandle } from '../media/image-composer.tsx'
import type { InboxMemory } from '../memory.ts'
import type { Inbox } from '../use-inbox.ts'
import { QuickReplies } from './quick-replies.tsx'
import type { Control } from './use-control.ts'
import { useSends } from './use-sends.ts'

export type ComposerProps = { inbox: Inbox; detail: ConversationDetail; control: Control }

/** Where a person of the shop writes, or takes over from the one who answers by itself. */
export function Composer({ inbox, detail, control }: ComposerProps) {
  const { id, status, data } = detail.conversation
  const { busy } = inbox
  /** The press that took over was meant for the box that now appears. */
  const [entered, setEntered] = useState(false)

  if (status === 'closed') return <Ended id={id} memory={inbox.memory} />
  if (data.mode === 'ai')
    return (
      <footer className="talk-composer">
        <div className="beside small quiet">
          <span>AI 员工正在回复</span>
          <Button variant="link" className="small" disabled={busy} onClick={() => void control('disable_ai')}>
            暂停AI
          </Button>
        </div>
        <button
          type="button"
          className="input cover"
          disabled={busy}
          onClick={async () => setEntered(await control('takeover'))}
        >
          激活输入框，AI 员工自动暂停
        </button>
      </footer>
    )
  return (
    <footer className="talk-composer">
      {data.staff_id && (
        <div className="beside small quiet">
          <span>{data.pause_reason === 'typing' ? '您正在输入，AI员工已自动暂停' : 'AI接待已暂停'}</span>
          <Button
            variant="link"
            className="small"
            disabled={busy}
            onClick={() => {
              setEntered(false)
              void control('resume', { staff_id: data.staff_id })
            }}
          >
            重新开启
          </Button>
        </div>
      )}
      <Writing {...{ inbox, detail, control, entered }} />
    </footer>
  )
}

/** A colleague may end the conversation in the middle of a long answer: its text is still the writer's. */
function Ended({ id, memory }: { id: string; memory: InboxMemory }) {
  const text = usePicked(memory.texts, texts => texts[id] ?? '')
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

function Writing({ inbox, detail, control, entered }: ComposerProps & { entered: boolean }) {
  const { busy, memory, hold, refresh } = inbox
  const { conversation, channel, can_send, can_send_image, can_send_file, can_send_video } = detail
  const { id, version, data } = conversation
  const isManual = data.mode === 'manual'
  const text = usePicked(memory.texts, texts => texts[id] ?? '')
  const sends = useSends(inbox, detail)
  const [listOpen, setListOpen] = useState(false)
  const box = useRef<HTMLTextAreaElement>(null)
  const images = useRef<ImageComposerHandle>(null)
  const isListOpen = listOpen && !busy && can_send

  useEffect(() => {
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

  const send = () => void sends.sendText(text, () => setListOpen(false))
  function press(event: KeyboardEvent) {
    if (isListOpen && event.key === 'ArrowDown') {
      event.preventDefault()
      document.querySelector<HTMLElement>('.quick-replies button')?.focus()
    }
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing || isListOpen) return
    event.preventDefault()
    // Whoever looked after the conversation has let go of it meanwhile, or the first try was refused.
    if (isManual) send()
    else void control('takeover')
  }
  function paste(event: ClipboardEvent) {
    const image = pastedImage(event)
    if (!image) return
    event.preventDefault()
    if (can_send_image) images.current?.paste(image)
    else toast.error('该渠道图片发送服务尚未配置')
  }

  const media = { conversationId: id, version, platform: channel.data.platform, onSent: refresh }
  return (
    <>
      {/* Only its own sending locks it, and the caret stays: whoever takes over types on without losing a word. */}
      <textarea
        ref={box}
        className="input"
        rows={3}
        aria-label="输入消息"
        placeholder="输入消息..."
        value={text}
        disabled={!can_send && !text}
        readOnly={sends.sendingText || !can_send}
        aria-disabled={sends.sendingText || undefined}
        onFocus={() => {
          if (!isManual && can_send) void control('takeover')
        }}
        onChange={({ target }) => {
          memory.texts.set({ [id]: target.value })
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
        <Button className="push" disabled={busy || !text.trim() || !can_send || !isManual} onClick={send}>
          {busy ? '提交中…' : sends.textUnclear ? '查询原请求' : '发送'}
        </Button>
      </div>
    </>
  )
}
