/*
 * Asks for a simulated event in a dialog and hands its type and trimmed content to `onSend`. The
 * dialog handles closing and the focus, while the form inside holds the input and decides when it
 * is complete. It doesn't close itself after sending: the parent does that through `open`, and
 * `focusNext` then runs as the dialog closes.
 */
import { useState } from 'react'
import { PREVIEW_EVENTS, type PreviewEventType } from '#common/staff/preview.ts'
import { Options } from '#ui/console/shared/options.tsx'
import {
  Button,
  Dialog,
  DialogContent,
  DialogFooter,
  DialogTitle,
  Field,
  Input,
  NativeSelect,
  onEnter,
} from '#ui/kit/parts/index.ts'
import { MutualFollowHint } from './hints.tsx'

type PreviewEventDialogProps = {
  open: boolean
  /**
   * Blocks sending only: the fields can still be filled in.
   */
  busy: boolean
  onClose(): void
  onSend(type: PreviewEventType, content: string): void
  /** Where the keyboard goes on afterwards. */
  focusNext(): void
}

/** Lets the platform tell something about the customer. */
export const PreviewEventDialog = ({ open, onClose, focusNext, ...rest }: PreviewEventDialogProps) => (
  <Dialog open={open} onOpenChange={next => !next && onClose()}>
    <DialogContent
      aria-describedby={undefined}
      onCloseAutoFocus={event => {
        // The dialog's own choice of focus is cancelled first, so that the parent's choice holds.
        event.preventDefault()
        focusNext()
      }}
    >
      <DialogTitle>事件</DialogTitle>
      <EventForm {...rest} />
    </DialogContent>
  </Dialog>
)

function EventForm({ busy, onSend }: Pick<PreviewEventDialogProps, 'busy' | 'onSend'>) {
  // '' stands for no choice yet, and `ready` keeps it from being sent.
  const [type, setType] = useState<PreviewEventType | ''>('')
  const [content, setContent] = useState('')
  // 'event_douyin_im_enter' is complete once chosen. The others also need a title or an event
  // name, and spaces alone don't count.
  const ready = type !== '' && !busy && (type === 'event_douyin_im_enter' || content.trim() !== '')

  const send = () => {
    // Checked again here because the Enter key in the title field calls `send` directly, past the
    // disabled button.
    if (ready) onSend(type, content.trim())
  }
  return (
    <>
      <Field label="选择事件">
        <NativeSelect
          value={type}
          onChange={event => {
            setType(event.target.value as PreviewEventType | '')
            // The title field and the name select share `content`. A title such as 'abc' left over
            // after a switch to the platform event would match no option there and could still be
            // sent.
            setContent('')
          }}
        >
          <Options first="请选择" options={PREVIEW_EVENTS} />
        </NativeSelect>
      </Field>
      {type === 'event_redbook_im_enter' && (
        <Field label="笔记标题">
          <Input
            placeholder="输入具体笔记标题"
            maxLength={2000}
            value={content}
            onChange={event => setContent(event.target.value)}
            onKeyDown={onEnter(send)}
          />
        </Field>
      )}
      {type === 'event_redbook_platform_event' && (
        <Field
          label={
            <>
              事件名称
              <MutualFollowHint />
            </>
          }
        >
          <NativeSelect aria-label="事件名称" value={content} onChange={event => setContent(event.target.value)}>
            <Options first="请选择事件名称" options={[['mutual_follow', '互相关注']]} />
          </NativeSelect>
        </Field>
      )}
      <DialogFooter>
        <Button disabled={!ready} onClick={send}>
          发送
        </Button>
      </DialogFooter>
    </>
  )
}
