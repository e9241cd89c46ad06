/*
 * Takes a picture from the file chooser or from a paste, previews it and sends it. Both ways lead
 * through take(), so they meet the same checks, and the stored picture opens the dialog. While a
 * send is running or its outcome is unclear, no new picture is accepted and the dialog can't be
 * dismissed. A result of true from send() or resume() clears the picture.
 */
import { Image } from 'lucide-react'
import { type Ref, useImperativeHandle, useRef, useState } from 'react'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Tool } from '#ui/kit/parts/index.ts'
import { useGuardedEditor } from '../../shared/editors/editor-guard.tsx'
import { useObjectUrl } from '../../shared/files/local-files.ts'
import { MediaDialog } from './media-dialog.tsx'
import { imageAccept, imageTrouble } from './rules.ts'
import { type MediaComposerProps, useMediaSend } from './use-media-send.ts'

export type ImageComposerHandle = { paste(file: File): void }

export function ImageComposer({ ref, ...props }: MediaComposerProps & { ref?: Ref<ImageComposerHandle> }) {
  const { platform, disabled } = props
  const [chosen, setChosen] = useState<File | null>(null)
  const url = useObjectUrl(chosen)
  const picker = useRef<HTMLInputElement>(null)
  const media = useMediaSend('image', props)
  const { sending, unclear } = media
  const held = sending || unclear

  function take(file: File | undefined) {
    // A paste doesn't go through the disabled button, so the state has to be checked here as well.
    if (!file || disabled || held) return
    const trouble = imageTrouble(file, platform)
    if (trouble) toast.error(trouble)
    else setChosen(file)
  }
  // Without a dependency list the handle is renewed after each render, so paste() works with the
  // current platform, `disabled` and `held`. An empty list would freeze the values of the first
  // render.
  useImperativeHandle(ref, () => ({ paste: take }))
  // Guards only a send that is running or unclear; a picture merely chosen doesn't count as dirty.
  // discard() does nothing, so the picture stays.
  useGuardedEditor({ dirty: held, save: async () => false, discard: () => {} })

  // On false the picture is kept, so it can be sent again or its request queried.
  const finish = (done: boolean) => done && setChosen(null)
  const resume = (
    <Button variant="outline" size="sm" disabled={sending} onClick={async () => finish(await media.resume())}>
      查询原图片请求
    </Button>
  )
  return (
    <>
      <Tool label="上传图片" disabled={disabled || held} onClick={() => picker.current?.click()}>
        <Image className="icon" />
      </Tool>
      <input
        ref={picker}
        type="file"
        hidden
        aria-label="选择图片"
        accept={imageAccept(platform)}
        onChange={({ target }) => {
          take(target.files?.[0])
          // Emptied so that picking the same picture twice fires a change event both times; take()
          // has to read the file first.
          target.value = ''
        }}
      />
      {unclear && resume}
      <MediaDialog title="发送图片" spokenTitle open={chosen !== null} held={held} onClose={() => setChosen(null)}>
        <img className="chosen-picture" src={url} alt="粘贴的图片" />
        <footer className="actions">
          {unclear && resume}
          <Button variant="outline" disabled={held} onClick={() => setChosen(null)}>
            取消
          </Button>
          {/* Whoever has pasted a picture presses Enter to send it. */}
          <Button
            autoFocus
            disabled={held}
            onClick={async () => {
              // The button is disabled by `held` only, so a press while `disabled` is set ends
              // here without sending.
              if (!chosen || disabled) return
              // Checked again because the platform prop may have changed since the picture was
              // chosen, and the limits depend on it.
              const trouble = imageTrouble(chosen, platform)
              if (trouble) toast.error(trouble)
              else finish(await media.send(chosen))
            }}
          >
            {sending ? '发送中...' : '发送图片'}
          </Button>
        </footer>
      </MediaDialog>
    </>
  )
}
