/*
 * Lets an agent pick a video or a file, shows it in a dialog and sends it. A pick passes through
 * take(), which checks it and stores it in `chosen`; that state alone opens the dialog.
 * useMediaSend does the sending and reports `sending` and `unclear`, and while either is true the
 * choice can be neither replaced nor dropped. A send or a resumed request that ends with true
 * clears the choice and so closes the dialog.
 */
import { File as FileIcon, Paperclip, Video } from 'lucide-react'
import { useRef, useState } from 'react'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Tool } from '#ui/kit/parts/index.ts'
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { useGuardedEditor } from '../../shared/editors/editor-guard.tsx'
import { useObjectUrl } from '../../shared/files/local-files.ts'
import { formatBytes } from '../../shared/thread/attachments.tsx'
import { MediaDialog } from './media-dialog.tsx'
import { type AttachmentKind, attachmentAccept, attachmentTrouble } from './rules.ts'
import { type MediaComposerProps, useMediaSend } from './use-media-send.ts'

export type AttachmentComposerProps = MediaComposerProps & { canFile: boolean; canVideo: boolean }

const tools = [
  { kind: 'video', label: '上传视频', Icon: Video },
  { kind: 'file', label: '上传文件', Icon: Paperclip },
] as const

export function AttachmentComposer(props: AttachmentComposerProps) {
  const { platform, disabled, canFile, canVideo } = props
  const [chosen, setChosen] = useState<{ file: File; kind: AttachmentKind } | null>(null)
  // Only a video needs an address, for the player; a file is shown by name and size.
  const url = useObjectUrl(chosen?.kind === 'video' ? chosen.file : null)
  const media = useMediaSend('attachment', props)
  const pickers = useRef<Partial<Record<AttachmentKind, HTMLInputElement | null>>>({})
  const { sending, unclear } = media
  // An unclear result blocks as much as a running one: a second send could deliver the same
  // attachment twice.
  const held = sending || unclear
  // Used both for the buttons and in take(), because the system's file chooser may stay open while
  // sending begins or a permission changes.
  const isOff = (kind: AttachmentKind) => disabled || held || !(kind === 'video' ? canVideo : canFile)

  function take(file: File | undefined, kind: AttachmentKind) {
    if (!file || isOff(kind)) return
    const trouble = attachmentTrouble(file, kind, platform)
    // A refused file leaves the earlier choice as it was.
    if (trouble) toast.error(trouble)
    else setChosen({ file, kind })
  }
  // Cancel, closing the dialog and the guard's discard all come through here, so none of them can
  // drop a file whose outcome is open.
  const clear = () => {
    if (!held) setChosen(null)
  }
  // A chosen file counts as unsaved work even before it is sent. There is nowhere to save it, so
  // save() answers false.
  useGuardedEditor({ dirty: held || chosen !== null, save: async () => false, discard: clear })

  // When `done` is false the file stays chosen, and the dialog stays open for another try or a
  // query.
  const finish = (done: boolean) => done && setChosen(null)
  // Placed both beside the tools and in the dialog, so the query can be reached even when no file
  // is chosen. It is disabled during sending only, since `held` would also block it in the unclear
  // state it exists for.
  const resume = (
    <Button variant="outline" size="sm" disabled={sending} onClick={async () => finish(await media.resume())}>
      查询原附件请求
    </Button>
  )
  // Also tells TypeScript that `chosen` isn't null in the video branch. With nothing chosen it is
  // false, so the file branch must cope with null.
  const isVideo = chosen?.kind === 'video'
  return (
    <>
      {tools.map(({ kind, label, Icon }) => (
        <span key={kind}>
          <Tool label={label} disabled={isOff(kind)} onClick={() => pickers.current[kind]?.click()}>
            <Icon className="icon" />
          </Tool>
          <input
            ref={element => {
              // Kept by kind, so each button opens its own hidden input.
              pickers.current[kind] = element
            }}
            type="file"
            hidden
            aria-label={kind === 'video' ? '选择视频' : '选择文件'}
            accept={attachmentAccept[kind]}
            onChange={({ target }) => {
              take(target.files?.[0], kind)
              // Browsers fire no change event when the same file is picked again, so the value is
              // emptied after each pick. This must follow take(), because it empties target.files
              // too.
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
            <VideoPlayer src={url} label={chosen.file.name} />
          </div>
        ) : (
          <p className="beside chosen-file">
            <FileIcon className="icon" />
            <span className="cut">{chosen?.file.name}</span>
            <small className="small quiet">{formatBytes(chosen?.file.size ?? 0)}</small>
          </p>
        )}
        {unclear && <p role="status">提交结果尚未确认。</p>}
        <footer className="actions">
          {unclear && resume}
          <Button variant="outline" disabled={held} onClick={clear}>
            取消
          </Button>
          <Button
            autoFocus
            disabled={disabled || held}
            onClick={async () => chosen && finish(await media.send(chosen.file, { media_type: chosen.kind }))}
          >
            {sending ? '发送中...' : isVideo ? '发送视频' : '发送'}
          </Button>
        </footer>
      </MediaDialog>
    </>
  )
}
