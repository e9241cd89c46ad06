/*
 * Shows a dialog with up to three tabs: the account's music, a form to upload more, and the
 * built-in tracks. The dialog component owns the tab, the upload inputs and the busy flags, and
 * passes them down, so the tab bodies can be unmounted freely. A finished upload refreshes the
 * music query, from which the list is drawn. While an upload or a preparation runs, closing and
 * switching tabs are blocked.
 */
import { FileMusic, Music, RefreshCw, Upload } from 'lucide-react'
import { useEffect, useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
import { DropPlace } from '#ui/creation/pieces/pictures/drop-place.tsx'
import { useWork } from '#ui/creation/workspace/workflow.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  EmptyFace,
  Failure,
  Field,
  Input,
  LoadingFace,
  Segments,
} from '#ui/kit/parts/index.ts'
import { BuiltinMusicPicker } from './builtin-picker.tsx'
import { MusicListFailure } from './pieces.tsx'
import { MusicPlayer } from './player.tsx'
import { musicOrder } from './tracks.ts'

/**
 * The keys define MusicLibraryTab. A new tab needs an entry here, a place in `offered` and a
 * branch in the dialog's body.
 */
const tabs = {
  upload: { label: '上传BGM', title: '上传背景音乐' },
  list: { label: 'BGM列表', title: '背景音乐素材' },
  builtin: { label: '内置音乐', title: '选择内置音乐' },
}
export type MusicLibraryTab = keyof typeof tabs

type MusicLibraryDialogProps = {
  open: boolean
  onClose(): void
  initialTab?: MusicLibraryTab
  /** The id of the built-in track that is selected at first. */
  initialTrack?: string
}

/** The account's music: its list, the upload, and the built-in tracks when that tab was asked for. */
export function MusicLibraryDialog({ open, onClose, initialTab = 'list', initialTrack }: MusicLibraryDialogProps) {
  const { refresh } = useCloudAssets('music')
  // Called before the early return for a closed dialog, so the inputs also survive closing as long
  // as this component stays mounted.
  const upload = useMusicUpload()
  const [preparing, setPreparing] = useState(false)
  const [refreshing, setRefreshing] = useState(false)
  const [tab, setTab] = useState(initialTab)
  // Undefined while closed, so each opening counts as a new request. Opening on 'upload' changes
  // it from undefined to 'upload', and the block below sets that tab; a tab the user picks later
  // doesn't change it and therefore stays.
  const asked = open ? initialTab : undefined
  const [answered, setAnswered] = useState(asked)
  if (asked !== answered) {
    setAnswered(asked)
    // The picker is unmounted on closing and doesn't report the end of its work after that. A
    // leftover true would keep the dialog locked at the next opening.
    setPreparing(false)
    if (asked) setTab(asked)
  }
  const busy = upload.saving || preparing
  // Depends on the current tab: once the user leaves the built-in tracks, their segment is gone
  // until the dialog is opened on them again.
  const offered: MusicLibraryTab[] = tab === 'builtin' ? ['upload', 'list', 'builtin'] : ['upload', 'list']

  function reload() {
    setRefreshing(true)
    // The flag is cleared whether the refresh succeeds or fails, so the button doesn't stay busy.
    void refresh().finally(() => setRefreshing(false))
  }

  // Unmounted without an exit animation: nothing in it may go on playing or working.
  if (!open) return null
  // The dialog is rendered open or not at all, so a change request means closing; it is ignored
  // while busy. The parent has to answer onClose by passing `open` as false.
  return (
    <Dialog open onOpenChange={() => !busy && onClose()}>
      <DialogContent className="music-library" closeLabel="关闭" closeDisabled={busy} onOpenAutoFocus={focusWork}>
        <DialogHeader>
          <DialogTitle>{tabs[tab].title}</DialogTitle>
        </DialogHeader>
        <div className="beside">
          <div className="heading">
            <h3>BGM素材管理</h3>
            <DialogDescription className="small">上传背景音乐，管理已创建的BGM素材</DialogDescription>
          </div>
          {tab === 'list' && (
            <Button variant="ghost" size="sm" busy={refreshing} onClick={reload}>
              <RefreshCw className="icon" />
              刷新
            </Button>
          )}
          <Segments<MusicLibraryTab>
            label="音乐素材"
            value={tab}
            options={offered.map(value => ({ value, label: tabs[value].label, disabled: busy }))}
            onChange={setTab}
          />
        </div>
        {tab === 'list' && <MusicList />}
        {tab === 'upload' && <MusicUploadForm {...upload} />}
        {tab === 'builtin' && (
          <BuiltinMusicPicker initialTrack={initialTrack} onClose={onClose} onBusyChange={setPreparing} />
        )}
      </DialogContent>
    </Dialog>
  )
}

/** Focuses the name field or the chosen track instead of the tabs above them. */
function focusWork(event: Event) {
  // Takes the first match in document order: the name field on the upload tab, the checked radio
  // on the built-in tab. The file input isn't marked as required, so it doesn't match.
  const first = event.target instanceof Element && event.target.querySelector('input:required:enabled, input:checked')
  // Without a match, as on the list tab, the dialog's default focus applies.
  if (!(first instanceof HTMLElement)) return
  event.preventDefault()
  first.focus()
}

function MusicList() {
  // The empty face waits until loading has ended without an error, so a failed query isn't shown
  // as an empty library. Assets that are present stay listed during loading or beside an error.
  const { assets, error, loading } = useCloudAssets('music')
  return (
    <>
      <MusicListFailure />
      <DialogBody className="music-list">
        {loading && <LoadingFace />}
        {!loading && !error && assets.length === 0 && <EmptyFace title="暂无BGM素材" />}
        {assets.length > 0 && (
          <ul aria-label="BGM列表">
            {assets.toSorted(musicOrder).map(({ id, name }) => (
              <li key={id} className="beside" title={name}>
                <Music className="icon quiet" />
                <span className="cut">{name}</span>
              </li>
            ))}
          </ul>
        )}
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" disabled title="暂不支持删除背景音乐">
          删除
        </Button>
      </DialogFooter>
    </>
  )
}

/** The inputs of an upload. The dialog holds them, so that switching tabs doesn't clear them. */
function useMusicUpload() {
  const { refresh } = useCloudAssets('music')
  const work = useWork()
  const [name, setName] = useState('')
  const [file, setFile] = useState<File>()
  const [saving, setSaving] = useState(false)

  async function save() {
    if (!file) return
    setSaving(true)
    // The refresh is nested so that the form is cleared and success announced after the list has
    // been reloaded. A failed upload shows its toast and keeps name and file for another try.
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

function MusicUploadForm({ name, setName, file, setFile, saving, save }: ReturnType<typeof useMusicUpload>) {
  // Takes the first of several files; an empty list keeps the current one.
  const take = ([first]: File[]) => first && setFile(first)
  // The name is asked for first, then the file. Blanks alone count as no name; with both present
  // the value is false, which hides the note and enables the button.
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
                take([...(target.files ?? [])])
                // Without the reset, picking the same file again would fire no change event. It
                // also empties the input's file list, so the files are copied into an array first.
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
  // The object URL lives as long as its file is shown. The cleanup revokes it; otherwise the
  // browser would keep the file's data reachable until the page is left.
  useEffect(() => {
    const url = URL.createObjectURL(file)
    setAddress(url)
    return () => URL.revokeObjectURL(url)
  }, [file])
  if (!address) return null
  // The failed address is remembered instead of a flag, so a failure of the former file doesn't
  // carry over to the next one.
  if (unplayable === address) return <Failure title="音乐无法播放，请重新选择或重试" />
  return <MusicPlayer key={address} src={address} label="BGM文件试听" onError={() => setUnplayable(address)} />
}
