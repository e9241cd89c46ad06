/*
 * Lets an agent choose a picture, video or other file for a conversation and look at it in a
 * dialog before it is sent. A chosen or pasted file is checked first, and a failed check ends in a
 * toast instead of the preview. Sending goes through `useMediaSend`, whose `sending` and `unclear`
 * flags are combined as `held`, which locks the dialog and the choice of another file. `send` and
 * `resume` resolve to true only once the message was sent; that empties the choice and closes the
 * dialog. After any other outcome the file stays chosen for another attempt or a query.
 */
import { File as FileIcon, Image, Paperclip, Video } from 'lucide-react'
import { type ReactNode, type Ref, useImperativeHandle, useRef, useState } from 'react'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Dialog, DialogContent, DialogTitle, Tool } from '#ui/kit/parts/index.ts'
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { useGuardedEditor } from '../../shared/editors/editor-guard.tsx'
import { uploadName, useObjectUrl } from '../../shared/files/local-files.ts'
import { formatBytes } from '../../shared/thread/attachments.tsx'
import {
  type AttachmentKind,
  attachmentAccept,
  attachmentTrouble,
  imageAccept,
  imageTrouble,
  type MediaComposerProps,
  useMediaSend,
} from './media-send.ts'

type MediaDialogProps = {
  title: string
  /** The title is only for screen readers, since the picture is visible. */
  spokenTitle?: boolean
  open: boolean
  /** Sending is under way or its outcome is unclear: the dialog can't be closed. */
  held: boolean
  onClose(): void
  children: ReactNode
}

/** A preview of the file that is about to be sent. */
const MediaDialog = ({ title, spokenTitle, open, held, onClose, children }: MediaDialogProps) => (
  <Dialog open={open} onOpenChange={next => !next && !held && onClose()}>
    <DialogContent closeDisabled={held} aria-describedby={undefined}>
      <DialogTitle className={spokenTitle ? 'only-spoken' : undefined}>{title}</DialogTitle>
      {children}
    </DialogContent>
  </Dialog>
)

/**
 * Both composers share this footer. `blocked` is the reason why nothing can be sent right now, and
 * an empty string means that sending is possible.
 */
type SendFootProps = Pick<MediaComposerProps, 'blocked'> & {
  media: ReturnType<typeof useMediaSend>
  label: string
  /** Queries a request whose outcome is unclear. */
  resume: ReactNode
  onCancel(): void
  onSend(): void
}

function SendFoot({ media: { sending, unclear }, blocked, label, resume, onCancel, onSend }: SendFootProps) {
  // While the outcome is unclear both buttons are locked, which leaves `resume` as the only way
  // on: a second send could reach the customer twice.
  const held = sending || unclear
  return (
    <footer className="actions">
      {!held && blocked && (
        <p className="note small" role="status">
          {blocked}
        </p>
      )}
      {unclear && resume}
      <Button variant="outline" disabled={held} onClick={onCancel}>
        取消
      </Button>
      {/* After pasting a picture users press Enter to send it, so a blocked button keeps the focus. */}
      <Button
        autoFocus
        disabled={held}
        aria-disabled={blocked !== '' || undefined}
        onClick={() => blocked === '' && onSend()}
      >
        {sending ? '发送中...' : label}
      </Button>
    </footer>
  )
}

/** Leaving the screen never sends a file, so saving it on the way out only tells what is left to do. */
function tellUnsent(what: string, { sending, unclear }: ReturnType<typeof useMediaSend>): false {
  // `unclear` is tested first, so it wins if both flags are set: the user then has a request to
  // query, not just a file to wait for.
  if (unclear) toast.warning('提交结果尚未确认', { description: '请关闭提示后查询原请求' })
  else toast.warning(sending ? `${what}还在发送` : `${what}还没有发送`)
  // False in every case, because the file has not been saved anywhere.
  return false
}

export type ImageComposerHandle = { paste(file: File): void }

type ImageComposerProps = MediaComposerProps & { canImage: boolean; ref?: Ref<ImageComposerHandle> }

/**
 * Pasting works even while `blocked` has a reason, unlike the tool button: the preview opens and
 * its send button waits until the reason is gone.
 */
export function ImageComposer({ ref, canImage, ...props }: ImageComposerProps) {
  const { platform, blocked, onChosen } = props
  const [chosen, setChosen] = useState<File | null>(null)
  const url = useObjectUrl(chosen)
  const picker = useRef<HTMLInputElement>(null)
  const media = useMediaSend('image', props)
  const { sending, unclear } = media
  const held = sending || unclear

  /** True if the picture can be sent; otherwise a toast says why not. */
  function check(file: File): boolean {
    // Runs when the picture is taken and again on sending, since `canImage` or `platform` may have
    // changed while the preview was open.
    const trouble = canImage ? imageTrouble(file, platform) : '该渠道图片发送服务尚未配置'
    if (trouble) toast.error(trouble)
    return !trouble
  }
  // The parent has to hear of every change, so the state is set only through here.
  function choose(file: File | null) {
    setChosen(file)
    onChosen(file !== null)
  }
  // A picture that arrives during a send or an unclear outcome is dropped without a toast, so it
  // can't replace the one that the request belongs to.
  const take = (file: File | undefined) => file && !held && check(file) && choose(file)
  // Without a dependency list the handle is renewed on every render, so a paste sees the current
  // `held`, `canImage` and `platform`.
  useImperativeHandle(ref, () => ({ paste: take }))
  // A picture that is merely chosen doesn't count as dirty; only a running or unclear request
  // does.
  useGuardedEditor({ dirty: held, save: async () => tellUnsent('图片', media), discard: () => {} })

  const finish = (done: boolean) => done && choose(null)
  const resume = (
    <Button variant="outline" size="sm" disabled={sending} onClick={async () => finish(await media.resume())}>
      查询原图片请求
    </Button>
  )
  return (
    <>
      <Tool label="上传图片" disabled={!canImage || blocked !== '' || held} onClick={() => picker.current?.click()}>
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
          // The browser fires no change event if the same file is picked twice in a row, so the
          // field is emptied after each choice.
          target.value = ''
        }}
      />
      {unclear && resume}
      <MediaDialog title="发送图片" spokenTitle open={chosen !== null} held={held} onClose={() => choose(null)}>
        <img className="chosen-picture" src={url} alt="粘贴的图片" />
        <SendFoot
          media={media}
          blocked={blocked}
          label="发送图片"
          resume={resume}
          onCancel={() => choose(null)}
          onSend={async () => chosen && check(chosen) && finish(await media.send(chosen))}
        />
      </MediaDialog>
    </>
  )
}

type AttachmentComposerProps = MediaComposerProps & { canFile: boolean; canVideo: boolean }

const tools = [
  { kind: 'video', label: '上传视频', Icon: Video },
  { kind: 'file', label: '上传文件', Icon: Paperclip },
] as const

export function AttachmentComposer(props: AttachmentComposerProps) {
  const { platform, blocked, canFile, canVideo, onChosen } = props
  // File and kind share one state, so that the preview never shows a file under the wrong kind.
  const [chosen, setChosen] = useState<{ file: File; kind: AttachmentKind } | null>(null)
  // Only a video is played in the preview; other files show just their name and size.
  const url = useObjectUrl(chosen?.kind === 'video' ? chosen.file : null)
  const media = useMediaSend('attachment', props)
  const pickers = useRef<Partial<Record<AttachmentKind, HTMLInputElement | null>>>({})
  const { sending, unclear } = media
  const held = sending || unclear
  // A held request turns off both kinds, otherwise each depends on its own flag: with `canFile`
  // true and `canVideo` false, only the video tool is off.
  const isOff = (kind: AttachmentKind) => held || !(kind === 'video' ? canVideo : canFile)

  function choose(next: typeof chosen) {
    setChosen(next)
    onChosen(next !== null)
  }
  function take(file: File | undefined, kind: AttachmentKind) {
    // The system's file picker may have been open when the kind was turned off, so the disabled
    // button alone isn't enough.
    if (!file || isOff(kind)) return
    // The limit depends on kind and platform: a 15 MB MP4 is refused on `wechat_kf`, where videos
    // end at 10 MB, but passes elsewhere, where the limit is 20 MB. An empty file is refused, too.
    const trouble = attachmentTrouble(file, kind, platform)
    if (trouble) toast.error(trouble)
    else choose({ file, kind })
  }
  // Also serves the editor guard as `discard`, which can come while a request is held; the file
  // then has to stay.
  const clear = () => {
    if (!held) choose(null)
  }
  const isVideo = chosen?.kind === 'video'
  useGuardedEditor({
    dirty: held || chosen !== null,
    save: async () => tellUnsent(isVideo ? '视频' : '文件', media),
    discard: clear,
  })

  // Calls `choose` rather than `clear`: the `held` that a resumed request closed over is still
  // true, so `clear` would leave the dialog open.
  const finish = (done: boolean) => done && choose(null)
  const resume = (
    <Button variant="outline" size="sm" disabled={sending} onClick={async () => finish(await media.resume())}>
      查询原附件请求
    </Button>
  )
  return (
    <>
      {tools.map(({ kind, label, Icon }) => (
        <span key={kind}>
          <Tool label={label} disabled={blocked !== '' || isOff(kind)} onClick={() => pickers.current[kind]?.click()}>
            <Icon className="icon" />
          </Tool>
          <input
            ref={element => {
              pickers.current[kind] = element
            }}
            type="file"
            hidden
            aria-label={kind === 'video' ? '选择视频' : '选择文件'}
            accept={attachmentAccept[kind]}
            onChange={({ target }) => {
              take(target.files?.[0], kind)
              target.value = ''
            }}
          />
        </span>
      ))}
      {unclear && resume}
      <MediaDialog
        title={isVideo ? '发送视频' : '发送文件'}
        spokenTitle={isVideo}
        open={chosen !== null}
        held={held}
        onClose={clear}
      >
        {isVideo ? (
          <div className="chosen-film">
            <VideoPlayer src={url} label={uploadName(chosen.file)} />
          </div>
        ) : (
          <p className="beside chosen-file">
            <FileIcon className="icon" />
            <span className="cut">{chosen && uploadName(chosen.file)}</span>
            <small className="small quiet">{formatBytes(chosen?.file.size ?? 0)}</small>
          </p>
        )}
        {unclear && <p role="status">提交结果尚未确认。</p>}
        <SendFoot
          media={media}
          blocked={blocked}
          label={isVideo ? '发送视频' : '发送'}
          resume={resume}
          onCancel={clear}
          onSend={async () => chosen && finish(await media.send(chosen.file, { media_type: chosen.kind }))}
        />
      </MediaDialog>
    </>
  )
}
