/*
 * Lets the user choose a reference video from disk or, where `enableLink` is set, from a pasted
 * share link, and shows the current one with a player. Files from the chooser and from the drop
 * place all pass through `take`, which checks them, uploads them and only then calls `onChange`.
 * The link import gets the same `onChange`, so the form is the one owner of the video and nothing
 * here keeps a copy. While either way is under way `busy` is true, which is reported through
 * `beginReading` and locks the drop place.
 */
import { FileVideo, Upload } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button, Spinner } from '#ui/kit/parts/index.ts'
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { useFreshUrl } from '../../media/media-url.ts'
import type { ReferenceVideo } from '../../model/form/form.ts'
import { useWork } from '../../workspace/workflow.tsx'
import { DropPlace } from '../pictures/drop-place.tsx'
import { type BeginReading, useReportReading } from '../reading.ts'
import { LinkDialog, LinkFailureDialog, useLinkImport } from './link-import.tsx'
import { extensionOf, extensionsOf, videoFileTrouble } from './video-files.ts'
import './reference-video.css'

type ReferenceVideoInputProps = {
  value: ReferenceVideo | null | undefined
  onChange(video: ReferenceVideo): void
  upload(file: File): Promise<ReferenceVideo>
  beginReading: BeginReading
  title: string
  /** The user may also paste a share link of a published video. */
  enableLink?: boolean
  required?: boolean
  maxMB?: number
  /** Extensions, separated by "/". */
  formats?: string
}

/** The input for a reference video. The current one stays until the next one is completely loaded. */
export function ReferenceVideoInput(props: ReferenceVideoInputProps) {
  const { value, onChange, upload, beginReading, title, enableLink = false, required = true } = props
  // Both values feed the hint, the `accept` list of the chooser and the check in `take`, so what
  // the user reads and what is enforced agree.
  const { maxMB = 256, formats = 'MP4 / MOV / WEBM / AVI' } = props
  const work = useWork()
  const chooser = useRef<HTMLInputElement>(null)
  const [uploading, setUploading] = useState(false)
  const link = useLinkImport(value, onChange)
  const busy = uploading || link.importing
  // An upload and a link import count alike as reading, so the report lasts until neither is
  // running.
  useReportReading(busy, beginReading)

  async function take(file: File | undefined) {
    // No file comes when the chooser is closed without a choice. A second file is ignored during
    // an upload, so two uploads cannot race for the same form value.
    if (!file || uploading) return
    // Checked before anything is sent: with the default limit a file of 300 MB ends in a toast,
    // and the current video stays as it was. The `accept` list alone is not enough, since dropped
    // files do not go through the chooser.
    const trouble = videoFileTrouble(file, { maxMB, formats })
    if (trouble) return void toast.error(trouble)
    setUploading(true)
    const use = (video: ReferenceVideo) => {
      onChange(video)
      link.leave()
    }
    // `upload(file)` starts as soon as this line is evaluated; `work.run` receives the running
    // promise together with what to do on success and on failure. `onChange` is only called in
    // `use`, so a failed upload leaves the old video in the form.
    await work.run(upload(file), use, toastFailure)
    setUploading(false)
  }
  // The file input is hidden from view and out of the tab order, so the visible buttons open it by
  // a click through the ref.
  const choose = () => chooser.current?.click()
  const choice = uploading ? '正在读取…' : '选择视频'
  const hint = `${formats} · ≤ ${maxMB} MB`

  return (
    <div className="reference-video">
      <div className="beside">
        <b>
          {title}
          {required && ' *'}
        </b>
        {!required && <span className="small quiet">可选</span>}
      </div>
      {value && (
        <Chosen video={value} label={`${title}预览`}>
          <Button size="sm" variant="outline" busy={uploading} onClick={choose}>
            更换视频
          </Button>
          {enableLink && (
            <Button size="sm" variant="outline" disabled={busy} onClick={() => link.setOpen(true)}>
              粘贴链接替换
            </Button>
          )}
        </Chosen>
      )}
      {!value && (
        <DropPlace disabled={busy} onFiles={([file]) => void take(file)}>
          {enableLink ? (
            <>
              <b>{choice}</b>
              <span className="small quiet">{hint}</span>
              <span className="ways">
                <Button size="sm" variant="outline" disabled={busy} onClick={choose}>
                  本地上传
                </Button>
                <Button size="sm" variant="outline" disabled={busy} onClick={() => link.setOpen(true)}>
                  粘贴链接
                </Button>
              </span>
            </>
          ) : (
            <button type="button" className="whole-place" disabled={uploading} onClick={choose}>
              <Upload className="icon" />
              <b>{choice}</b>
              <span className="small quiet">{hint}</span>
            </button>
          )}
        </DropPlace>
      )}
      {link.importing && (
        <div className="importing" role="status">
          <Spinner />
          <div>
            <b>正在获取参考视频</b>
            <p className="small quiet">解析并下载后将自动加载到预览区</p>
          </div>
        </div>
      )}
      <input
        ref={chooser}
        type="file"
        className="only-spoken"
        tabIndex={-1}
        aria-label={`上传${title}`}
        accept={extensionsOf(formats)
          .map(each => `.${each}`)
          .join()}
        onChange={event => {
          // This must come before the reset, which empties `files`. The `File` handed over stays
          // readable afterwards, so the upload may go on.
          void take(event.target.files?.[0])
          // Reset, so that picking the same file again fires a change event.
          event.target.value = ''
        }}
      />
      {enableLink && <LinkDialog {...link} />}
      {enableLink && <LinkFailureDialog {...link} />}
    </div>
  )
}

type ChosenProps = { video: ReferenceVideo; label: string; children: ReactNode }

function Chosen({ video, label, children }: ChosenProps) {
  const { name, url, size = 0 } = video
  // The extension in the name wins over the stored format: "clip.mov" shows MOV. A name without a
  // dot gives an empty string and falls back to `video.format`, then to the general word for
  // video. A missing size counts as 0 and shows as "0.0 MB".
  const format = extensionOf(name).toUpperCase() || video.format || '视频'
  return (
    <div className="chosen-video">
      {url ? (
        <ReferenceVideoPlayer video={video} label={label} />
      ) : (
        <span className="no-player">
          <FileVideo className="icon" />
        </span>
      )}
      <div>
        <p className="name" title={name}>
          {name}
        </p>
        <p className="small quiet">
          {format} · {(size / 1024 ** 2).toFixed(1)} MB
        </p>
        <div className="ways">{children}</div>
      </div>
    </div>
  )
}

/** Plays a reference video, and renews its stored URL when that has expired. */
export function ReferenceVideoPlayer({ video, label }: { video: ReferenceVideo; label: string }) {
  const { url, renew } = useFreshUrl(video)
  // The key ties the player to one video: another id mounts a new player, so position and errors
  // do not carry over, while a renewed URL of the same video keeps the player that asked for it
  // through `recover`.
  return <VideoPlayer key={video.id} label={label} src={url} poster={video.poster} recover={renew} />
}
