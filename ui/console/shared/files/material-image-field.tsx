/*
 * Lets a form hold one picture by its id. A picked or dropped file is checked and previewed
 * locally, and is uploaded only when the user presses save. A successful upload passes the new id
 * to the form and drops the local file, so the stored picture takes the place of the preview.
 * Throughout, the form is told whether a picture is still open.
 */
import { ImagePlus } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { MaterialAsset, MaterialScope } from '#common/console/materials.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { useShown } from '#ui/kit/use-shown.ts'
import { consoleKey } from '../requests/catalog.ts'
import { customerRequest } from '../requests/request.ts'
import { AssetImage } from './asset-image.tsx'
import { pictureTrouble, uploadName, useKeyedUpload, useObjectUrl } from './local-files.ts'

type MaterialImageFieldProps = {
  /** The id of the chosen picture; may be empty. */
  id: string
  scope: MaterialScope
  disabled?: boolean
  onChange(id: string): void
  /** True while a picture is chosen but not uploaded, or its upload is running or unclear: the form can't be saved. */
  onBusy(busy: boolean): void
  uploadLabel?: string
}

/** Uploads a picture to the shared materials. The form only gets its id. */
export function MaterialImageField(props: MaterialImageFieldProps) {
  const { id, scope, disabled = false, onChange, onBusy, uploadLabel } = props
  const [file, setFile] = useState<File | null>(null)
  const preview = useObjectUrl(file)
  const picker = useRef<HTMLInputElement>(null)
  const upload = useKeyedUpload<{ filename: string; scope: MaterialScope }, MaterialAsset>({
    rule: 'upload',
    unreadable: '图片读取失败',
    send: (body, key) => customerRequest('POST', '/material-assets', body, key),
    // Asks for the result of the original upload by its key, without sending the bytes again.
    find: key => customerRequest('GET', `/material-assets/uploads/${key}`),
  })
  const { busy, unclear } = upload
  // An unclear outcome locks choosing and saving too, since a new upload could store the picture
  // twice. Only the query button stays usable.
  const held = disabled || busy || unclear

  const report = useLatest(onBusy)
  const isBusy = file !== null || busy || unclear
  // The callback is read through a ref, so a parent that passes a new function on each render
  // causes no further reports.
  useEffect(() => {
    report.current(isBusy)
    // Unmounting releases the form, which would otherwise stay blocked by a field that is gone.
    // The cleanup also runs when the flag changes, so the parent gets false just before the new
    // value.
    return () => report.current(false)
  }, [isBusy])
  /** Results that arrive after unmounting are dropped. */
  const shown = useShown()

  function choose(picked: File | undefined) {
    // A drop bypasses the disabled button, so the lock has to be checked here as well.
    if (!picked || held) return
    // Dropped files bypass the picker's filter, too. The limit is 5 × 1,048,576 = 5,242,880 bytes.
    const trouble = pictureTrouble(picked, 5)
    if (trouble) toast.error(trouble)
    else setFile(picked)
  }
  // Serves both the upload and the later query. Unless the outcome is done, the file stays chosen
  // and the form stays blocked until the user saves again or cancels.
  function take(outcome: Awaited<ReturnType<typeof upload.upload>>) {
    if (!shown.current) return
    if (outcome.state === 'done') {
      onChange(outcome.value.id)
      setFile(null)
    } else if (outcome.state === 'missing') toast.info('原上传请求尚未保存，请重新选择图片')
    else if (outcome.state !== 'changed') toast.error(outcome.message)
  }
  async function save() {
    if (!file || held) return
    take(await upload.upload(file, { filename: uploadName(file), scope }))
  }

  const usual = id || file ? '更换图片' : '选择图片'
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button below does the same
    <div
      className="material-image stack"
      onDragOver={event => event.preventDefault()}
      onDrop={event => {
        // Without this the browser would open the dropped file itself.
        event.preventDefault()
        choose(event.dataTransfer.files[0])
      }}
    >
      {file && preview ? (
        <img className="asset-image" src={preview} alt={file.name} />
      ) : (
        id && (
          <AssetImage key={id} captioned queryKey={consoleKey('material-image', id)} path={`/material-assets/${id}`} />
        )
      )}
      <div className="beside">
        <Button variant="outline" disabled={held} onClick={() => picker.current?.click()}>
          <ImagePlus className="icon" />
          {busy ? '正在保存…' : (uploadLabel ?? usual)}
        </Button>
        {file && (
          <>
            <Button disabled={held} onClick={save}>
              保存图片
            </Button>
            <Button variant="ghost" disabled={busy || unclear} onClick={() => setFile(null)}>
              取消
            </Button>
          </>
        )}
      </div>
      <p className="small quiet">支持 JPG、PNG 格式，最大 5MB</p>
      {unclear && (
        <p className="beside" role="status">
          上传结果尚未确认。
          <Button variant="secondary" size="sm" disabled={busy} onClick={async () => take(await upload.query())}>
            查询原上传结果
          </Button>
        </p>
      )}
      <input
        ref={picker}
        type="file"
        hidden
        accept="image/jpeg,image/png"
        onChange={event => {
          choose(event.target.files?.[0])
          // Picking the same file twice fires no change event, so without the reset a canceled
          // picture couldn't be chosen again.
          event.target.value = ''
        }}
      />
    </div>
  )
}
