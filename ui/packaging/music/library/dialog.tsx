/*
 * Frames the music library: it decides which tab is shown, which tabs are offered and whether the
 * user may leave. Upload inputs come from a hook called here and are spread into the form, while
 * the built-in picker reports its work back through a callback. Both feed one busy value that
 * locks the close button and the tabs. The list reads the music query itself, and the refresh
 * button reloads that query.
 */
import { Music, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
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
  LoadingFace,
  Segments,
} from '#ui/kit/parts/index.ts'
import { MusicListFailure } from '../pieces.tsx'
import { musicOrder } from '../tracks.ts'
import { BuiltinMusicPicker } from './builtin-picker.tsx'
import { MusicUploadForm, useMusicUpload } from './upload-form.tsx'

const tabs = {
  upload: { label: '上传BGM', title: '上传背景音乐' },
  list: { label: 'BGM列表', title: '背景音乐素材' },
  builtin: { label: '内置音乐', title: '选择内置音乐' },
}
export type MusicLibraryTab = keyof typeof tabs

export type MusicLibraryDialogProps = {
  open: boolean
  onClose(): void
  initialTab?: MusicLibraryTab
  /** The id of the built-in track that is chosen at first. */
  initialTrack?: string
}

/** The account's music: its list, the upload of more, and the built-in tracks for who asks for that tab. */
export function MusicLibraryDialog({ open, onClose, initialTab = 'list', initialTrack }: MusicLibraryDialogProps) {
  const { refresh } = useCloudAssets('music')
  const upload = useMusicUpload()
  const [preparing, setPreparing] = useState(false)
  const [refreshing, setRefreshing] = useState(false)
  const [tab, setTab] = useState(initialTab)
  // Reopening on the same tab still counts: 'list' becomes undefined on closing and 'list' again
  // on opening, so it differs from `answered` both times.
  const asked = open ? initialTab : undefined
  const [answered, setAnswered] = useState(asked)
  // State is adjusted during render, not in an effect, so the previous tab isn't painted first.
  // Setting `answered` ends the repetition, as the next render finds both equal.
  if (asked !== answered) {
    setAnswered(asked)
    setPreparing(false)
    // On closing there is no tab to set, and the last one is kept until the next opening.
    if (asked) setTab(asked)
  }
  // Leaving the tab would unmount the picker and dispose its uploader in the middle of a
  // preparation, hence the lock.
  const busy = upload.saving || preparing
  // Opened on 'list', the dialog offers two tabs; opened on 'builtin', three, until another one is
  // picked.
  const offered: MusicLibraryTab[] = tab === 'builtin' ? ['upload', 'list', 'builtin'] : ['upload', 'list']

  function reload() {
    setRefreshing(true)
    void refresh().finally(() => setRefreshing(false))
  }

  // Without fading out: nothing in it may sound or go on once it is closed.
  if (!open) return null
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

/** Begins at the name or at the chosen track, not at the tabs above them. */
function focusWork(event: Event) {
  // The alternatives serve different tabs: `:required:enabled` finds the name field unless a save
  // has disabled it, `:checked` finds the selected track.
  const first = event.target instanceof Element && event.target.querySelector('input:required:enabled, input:checked')
  if (!(first instanceof HTMLElement)) return
  // Keeps the dialog from moving the focus itself after this handler.
  event.preventDefault()
  first.focus()
}

function MusicList() {
  // The rows are sorted with toSorted, which returns a new array and leaves the one from the query
  // in its order.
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
