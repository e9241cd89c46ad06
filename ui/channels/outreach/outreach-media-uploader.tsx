/*
 * Lets the user pick or drop pictures and videos for a task, keeps them in a local queue, and
 * uploads them one by one on request. An uploaded file leaves the queue and its id joins the list
 * owned by the parent, so a file is in one of two places: waiting here or stored there. If an
 * upload's outcome is unclear, everything is blocked until the original request has been queried,
 * and that answer goes through the same handler as a direct one. The parent hears through onBusy
 * whenever work is pending.
 */
import { ImagePlus } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { massLimits } from '#common/channels/outreach.ts'
import { uploadName, useKeyedUpload, useObjectUrl } from '#ui/console/shared/files/local-files.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { useAlone } from '#ui/kit/use-alone.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { useShown } from '#ui/kit/use-shown.ts'
import { OutreachMediaPreview } from './outreach-detail-dialog.tsx'

/**
 * The limits count in binary units: 10 of these are 10,485,760 bytes, and a picture of exactly
 * that size is still accepted.
 */
const MEBIBYTE = 2 ** 20

/** Whether the cloud accepts the file: pictures up to 10 MiB, videos up to 25 MiB. */
const isAcceptedMedia = ({ name, size }: Pick<File, 'name' | 'size'>): boolean =>
  /\.(png|jpe?g|gif|mp4)$/i.test(name) && size > 0 && size <= (/\.mp4$/i.test(name) ? 25 : 10) * MEBIBYTE

type OutreachMediaUploaderProps = {
  ids: readonly string[]
  disabled: boolean
  /** An updater function avoids a stale list, because an upload may finish after other changes. */
  onChange(next: (ids: string[]) => string[]): void
  /** True while files are waiting or uploading. The task can't be saved or closed then. */
  onBusy(busy: boolean): void
}

export function OutreachMediaUploader({ ids, disabled, onChange, onBusy }: OutreachMediaUploaderProps) {
  // Files that are chosen but not uploaded. They exist only in this component's state and are lost
  // when it unmounts.
  const [queue, setQueue] = useState<readonly File[]>([])
  const picker = useRef<HTMLInputElement>(null)
  const run = useAlone()
  // Each upload is sent with a key, and find asks for the result by key. That makes it possible to
  // learn what became of a request whose answer was lost, without sending the file again.
  const upload = useKeyedUpload<{ filename: string }, { id: string }>({
    rule: 'upload',
    unreadable: '素材读取失败',
    send: (body, key) => customerRequest('POST', '/outreach/media', body, key),
    find: key => customerRequest('GET', `/outreach/media/uploads/${key}`),
  })
  const { unclear } = upload
  const busy = run.busy || upload.busy
  // An unclear upload blocks choosing, removing and saving. Only the query button stays usable, as
  // it depends on busy alone.
  const blocked = disabled || busy || unclear
  const shown = useShown()
  /** The file whose upload has an unclear outcome. */
  const open = useRef<File>(undefined)

  const report = useLatest(onBusy)
  // Waiting files count as busy even when nothing is being sent, because they aren't part of the
  // task until they are uploaded.
  const isBusy = queue.length > 0 || busy || unclear
  // The effect depends on isBusy alone; the ref supplies the newest callback, so a parent that
  // passes a new function on each render doesn't trigger another report.
  useEffect(() => {
    report.current(isBusy)
    // Without this, a parent could stay blocked after the uploader unmounts with files still
    // waiting.
    return () => report.current(false)
  }, [isBusy])

  function choose(files: FileList | null) {
    if (blocked || !files?.length) return
    // Copies the live FileList, because the picker's input is cleared right after this call.
    const picked = [...files]
    // A choice is taken whole or not at all. With a limit of 9, 5 stored, 3 waiting and 2 picked
    // make 10, so neither of the two is added.
    if (ids.length + queue.length + picked.length > massLimits.media) toast.error('最多添加9份素材')
    else if (!picked.every(isAcceptedMedia)) toast.error('素材格式或大小不符合限制')
    else setQueue([...queue, ...picked])
  }
  // Works on the current queue, because save runs across several renders and its own copy of the
  // queue is out of date after the first file.
  const drop = (file: File | undefined) => setQueue(files => files.filter(each => each !== file))

  /** Handles an upload's outcome. Returns whether to continue with the next file. */
  function take(file: File | undefined, outcome: Awaited<ReturnType<typeof upload.upload>>): boolean {
    // After unmounting, or when the outcome is 'changed', nothing is reported and the loop ends.
    if (!shown.current || outcome.state === 'changed') return false
    // The request never took effect. The file is still in the queue, so the user can save it
    // again.
    if (outcome.state === 'missing') {
      toast.info('原上传请求尚未保存，请重新保存素材')
      return false
    }
    if (outcome.state === 'done') onChange(current => [...current, outcome.value.id])
    else toast.error(outcome.message)
    // A file that the cloud has refused is removed. One that couldn't be read stays for another attempt.
    if (outcome.state === 'done' || (outcome.state === 'refused' && outcome.status > 0)) {
      drop(file)
      return true
    }
    return false
  }
  const save = () =>
    run.alone(async () => {
      // Taken once, from the ids at the moment of the click. With a limit of 9 and 7 stored ids, 2
      // files are uploaded and later ones stay in the queue.
      const free = massLimits.media - ids.length
      if (queue.length > free) toast.info(`最多还能添加 ${free} 个，超出部分已忽略`)
      for (const file of queue.slice(0, free)) {
        // A skipped file isn't dropped, so it stays visible until the user removes it.
        if (!isAcceptedMedia(file)) {
          toast.error(`${uploadName(file)} 格式或大小不符合限制，已跳过`)
          continue
        }
        // Remembered before sending, so that a later query of an unclear upload knows which file
        // to drop.
        open.current = file
        // Files go up strictly in turn, which keeps the ids in queue order. The first outcome that
        // take doesn't accept ends the run, and the remaining files wait.
        if (!take(file, await upload.upload(file, { filename: uploadName(file) }))) return
      }
    })

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button below does the same
    <div
      className="stack media-uploader"
      onDragOver={event => event.preventDefault()}
      onDrop={event => {
        // Keeps the browser from opening the dropped file. Drops bypass the input's accept list,
        // so choose has to check them itself.
        event.preventDefault()
        choose(event.dataTransfer.files)
      }}
    >
      {(ids.length > 0 || queue.length > 0) && (
        <div className="media-grid">
          {ids.map((id, place) => (
            <figure key={id}>
              <OutreachMediaPreview id={id} />
              <Button
                variant="ghost"
                size="sm"
                aria-label={`移除素材${place + 1}`}
                disabled={blocked}
                onClick={() => onChange(current => current.filter(each => each !== id))}
              >
                移除
              </Button>
            </figure>
          ))}
          {queue.map((file, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: one file may wait twice
            <figure key={`${file.name} ${place}`}>
              <Waiting file={file} />
              <Button variant="ghost" size="sm" disabled={blocked} onClick={() => drop(file)}>
                移除
              </Button>
            </figure>
          ))}
        </div>
      )}
      <div className="beside">
        <Button
          variant="outline"
          disabled={blocked || ids.length + queue.length >= massLimits.media}
          onClick={() => picker.current?.click()}
        >
          <ImagePlus className="icon" />
          {busy ? '正在保存…' : '选择图片或视频'}
        </Button>
        {queue.length > 0 && (
          // The task can't be saved before its media.
          <Button disabled={blocked} onClick={() => void save()}>
            保存素材
          </Button>
        )}
      </div>
      <p className="small quiet">支持 JPG、PNG、GIF（图片每张≤10MB）；MP4 视频每个≤25MB</p>
      {unclear && (
        <p className="beside" role="status">
          上传结果待确认。
          <Button
            variant="secondary"
            size="sm"
            disabled={busy}
            onClick={async () => void take(open.current, await upload.query())}
          >
            查询原上传结果
          </Button>
        </p>
      )}
      <input
        ref={picker}
        type="file"
        hidden
        multiple
        accept="image/jpeg,image/png,image/gif,video/mp4"
        onChange={event => {
          choose(event.target.files)
          // Cleared so that picking the same file again still fires a change event.
          event.target.value = ''
        }}
      />
    </div>
  )
}

/** A file that isn't uploaded yet. */
function Waiting({ file }: { file: File }) {
  const url = useObjectUrl(file)
  if (!url) return null
  // The preview goes by the MIME type the browser reports, unlike the acceptance check, which goes
  // by the file name.
  return file.type.startsWith('video/') ? (
    <video className="waiting-media" src={url} muted aria-label={file.name} />
  ) : (
    <img className="waiting-media" src={url} alt={file.name} />
  )
}
