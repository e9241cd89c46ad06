/*
 * Collects a name and an audio file, lets the user hear the file, and uploads both as music. The
 * hook holds the inputs and the save, and the form receives its whole result as props, so whoever
 * calls the hook decides how long the inputs live. Saving uploads first, then refreshes the music
 * query, and clears the inputs last. The preview plays the local file through an object URL,
 * before anything is uploaded.
 */
import { FileMusic, Upload } from 'lucide-react'
import { useEffect, useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
import { DropPlace } from '#ui/creation/pieces/pictures/drop-place.tsx'
import { useWork } from '#ui/creation/workspace/use-work.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, DialogBody, DialogFooter, Failure, Field, Input } from '#ui/kit/parts/index.ts'
import { MusicPlayer } from '../player.tsx'

/** What has been entered for an upload. The dialog holds it, so that a look at the list doesn't take it away. */
export function useMusicUpload() {
  const { refresh } = useCloudAssets('music')
  const work = useWork()
  const [name, setName] = useState('')
  const [file, setFile] = useState<File>()
  const [saving, setSaving] = useState(false)

  async function save() {
    // The button is disabled without a file; this check also narrows the type for the upload.
    if (!file) return
    setSaving(true)
    // The error handler belongs to the upload alone; the refresh inside is run without one. The
    // name is trimmed as in the form's check, so ' a ' is sent as 'a'.
    await work.run(
      cloudApi.upload('music', name.trim(), file),
      () =>
        work.run(refresh(), () => {
          setFile(undefined)
          setName('')
          toast.success('BGM已保存')
        }),
      error => toast.error(cleanBridgeError(error, '上传失败')),
    )
    setSaving(false)
  }
  return { name, setName, file, setFile, saving, save }
}

const required = (label: string) => (
  <>
    {label}
    <span className="trouble" aria-hidden="true">
      *
    </span>
  </>
)

export function MusicUploadForm({ name, setName, file, setFile, saving, save }: ReturnType<typeof useMusicUpload>) {
  // Shared by dropping and picking: one file is kept, and an empty selection changes nothing.
  const take = ([first]: File[]) => first && setFile(first)
  // With '  ' as name the note asks for a name even if a file is there; with 'a' and no file it
  // asks for the file.
  const missing = name.trim() ? !file && '请选择音频文件' : '请填写BGM名称'
  return (
    <>
      <DialogBody className="stack">
        <Field label={required('BGM名称')} hint="用于背景音乐选择和管理">
          <Input
            required
            aria-label="BGM名称"
            maxLength={160}
            placeholder="请输入BGM名称"
            value={name}
            disabled={saving}
            onChange={event => setName(event.target.value)}
          />
        </Field>
        <Field label={required('上传BGM')} hint="支持 wav、mp3、m4a 音频文件" htmlFor="music-file">
          <DropPlace className="music-drop" disabled={saving} onFiles={take}>
            {file ? <FileMusic className="icon" /> : <Upload className="icon" />}
            <b className="cut">{file?.name ?? '将BGM拖拽到此处或点击上传'}</b>
            <span className="small quiet">支持格式：wav、mp3、m4a 音频文件</span>
            <input
              id="music-file"
              type="file"
              accept=".wav,.mp3,.m4a"
              aria-label="选择BGM文件"
              title=""
              disabled={saving}
              onChange={({ target }) => {
                // The copy has to come before the reset below, which empties the input's list; the
                // File objects themselves stay usable.
                take([...(target.files ?? [])])
                target.value = ''
              }}
            />
          </DropPlace>
        </Field>
        {file && <FilePlayer file={file} />}
      </DialogBody>
      <DialogFooter>
        {missing && <p className="note">{missing}</p>}
        <Button disabled={Boolean(missing)} busy={saving} onClick={() => void save()}>
          {saving ? '正在保存…' : '保存BGM'}
        </Button>
      </DialogFooter>
    </>
  )
}

function FilePlayer({ file }: { file: File }) {
  const [address, setAddress] = useState('')
  const [unplayable, setUnplayable] = useState('')
  // For a new file the old URL is revoked before the next one is made, and the changed address
  // then remounts the player through its key.
  useEffect(() => {
    const url = URL.createObjectURL(file)
    setAddress(url)
    return () => URL.revokeObjectURL(url)
  }, [file])
  // The effect runs after the first render, so there is no address yet at that point.
  if (!address) return null
  // Holds for this address alone: choosing another file gives a new address and with it a new
  // attempt.
  if (unplayable === address) return <Failure title="音乐无法播放，请重新选择或重试" />
  return <MusicPlayer key={address} src={address} label="BGM文件试听" onError={() => setUnplayable(address)} />
}
