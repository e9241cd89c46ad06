/*
 * Lets the merchant write to the staff member as the customer would, with text, a picture or a
 * simulated event. The text lives in `talk`, while the chosen picture and the open state of the
 * event dialog live here. Sending goes through the methods of `talk`, which report problems as a
 * notice, so nothing here waits for a result. A picture is chosen first and shown for confirmation
 * before it is sent. After a picture or the dialog goes away, the focus returns to the text input.
 */
import { ArrowUp, CalendarCheck, ImageIcon, Plus } from 'lucide-react'
import { useRef, useState } from 'react'
import { PREVIEW_EVENTS, type PreviewEventType } from '#common/staff/preview.ts'
import { pictureTrouble, useObjectUrl } from '#ui/console/shared/files/local-files.ts'
import { Options } from '#ui/console/shared/options.tsx'
import {
  Button,
  Dialog,
  DialogContent,
  DialogFooter,
  DialogTitle,
  Field,
  Input,
  Menu,
  MenuContent,
  MenuItem,
  MenuTrigger,
  NativeSelect,
  onEnter,
  Tool,
} from '#ui/kit/parts/index.ts'
import { MutualFollowHint } from './hints.tsx'
import type { StaffPreviewTalk } from './use-staff-preview.ts'

/** The merchant's input, in the role of the customer. */
export function PreviewComposer({ talk }: { talk: StaffPreviewTalk }) {
  const [picture, setPicture] = useState<File | null>(null)
  const [naming, setNaming] = useState(false)
  const pictureUrl = useObjectUrl(picture)
  const picker = useRef<HTMLInputElement>(null)
  const input = useRef<HTMLInputElement>(null)
  const write = () => input.current?.focus()
  // Covers both a running operation and a request whose outcome is still open. The text input
  // stays usable meanwhile. Enter then sends nothing, because `talk` makes the same check itself.
  const blocked = talk.busy || talk.pending

  /** The picture's buttons disappear with it, so the focus moves to the input. */
  function dropPicture() {
    setPicture(null)
    write()
  }
  function pick(file: File | undefined) {
    // Without a chosen file there is nothing to check, and a picture chosen earlier stays.
    if (!file) return
    const trouble = pictureTrouble(file, 10)
    // Also runs for an acceptable file: the empty result then clears the notice about an earlier
    // one. A rejected file leaves the picture chosen before in place.
    talk.say(trouble)
    if (!trouble) setPicture(file)
  }
  return (
    <div className="preview-composer">
      {picture && (
        <div className="beside">
          {pictureUrl && <img src={pictureUrl} alt={picture.name} />}
          <Button variant="ghost" size="sm" onClick={dropPicture}>
            取消
          </Button>
          <Button
            variant="secondary"
            size="sm"
            disabled={blocked}
            onClick={() => {
              // The handler still holds the file in `picture` from this render, so clearing the
              // state first doesn't lose it for the next line. If sending fails, the picture has
              // to be chosen again.
              dropPicture()
              void talk.sendImage(picture)
            }}
          >
            发送图片
          </Button>
        </div>
      )}
      <div className="beside">
        <input
          ref={picker}
          type="file"
          hidden
          aria-label="上传图片"
          accept="image/jpeg,image/png"
          onChange={event => {
            pick(event.target.files?.[0])
            // Browsers report no change when the same file is chosen twice in a row. Emptying the
            // input lets a picture that was cancelled be picked again.
            event.target.value = ''
          }}
        />
        <Menu>
          <MenuTrigger asChild>
            <Tool label="更多消息类型" disabled={blocked}>
              <Plus className="icon" />
            </Tool>
          </MenuTrigger>
          <MenuContent align="start" side="top">
            <MenuItem onSelect={() => picker.current?.click()}>
              <ImageIcon className="icon" />
              图片
            </MenuItem>
            <MenuItem onSelect={() => setNaming(true)}>
              <CalendarCheck className="icon" />
              事件
            </MenuItem>
          </MenuContent>
        </Menu>
        <Input
          ref={input}
          autoFocus
          aria-label="消息"
          placeholder="请输入消息"
          maxLength={2000}
          value={talk.text}
          onChange={event => talk.type(event.target.value)}
          onKeyDown={onEnter(talk.sendText)}
        />
        <Button size="icon" aria-label="发送消息" disabled={blocked || !talk.text.trim()} onClick={talk.sendText}>
          <ArrowUp className="icon" />
        </Button>
      </div>
      <PreviewEventDialog
        open={naming}
        busy={talk.busy}
        focusNext={write}
        onClose={() => setNaming(false)}
        onSend={(type, content) => {
          // The dialog closes before the outcome is known. A failure appears as a notice in the
          // conversation, and the event has to be entered again.
          setNaming(false)
          talk.sendEvent(type, content)
        }}
      />
    </div>
  )
}

type PreviewEventDialogProps = {
  open: boolean
  busy: boolean
  onClose(): void
  onSend(type: PreviewEventType, content: string): void
  /** Moves the focus after the dialog has closed. */
  focusNext(): void
}

/** Simulates an event that the platform reports about the customer. */
export const PreviewEventDialog = ({ open, onClose, focusNext, ...rest }: PreviewEventDialogProps) => (
  <Dialog open={open} onOpenChange={next => !next && onClose()}>
    <DialogContent
      aria-describedby={undefined}
      onCloseAutoFocus={event => {
        // Keeps the dialog from placing the focus itself, which would compete with `focusNext`.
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
  const [type, setType] = useState<PreviewEventType | ''>('')
  // One value serves two fields: the note title of one event and the event name of another. Only
  // the field for the chosen type is shown.
  const [content, setContent] = useState('')
  // The enter event of Douyin needs no content, the other types do. A title of two spaces trims to
  // '' and keeps the form from being ready.
  const ready = type !== '' && !busy && (type === 'event_douyin_im_enter' || content.trim() !== '')

  const send = () => {
    // Enter in the title field gets here without the button, so its disabled state isn't enough.
    // The check also tells TypeScript that `type` isn't ''.
    if (ready) onSend(type, content.trim())
  }
  return (
    <>
      <Field label="选择事件">
        <NativeSelect
          value={type}
          onChange={event => {
            setType(event.target.value as PreviewEventType | '')
            // Without this, a title typed for one event would stay as the content of the next, and
            // the form would count as ready although no event name was chosen.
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
