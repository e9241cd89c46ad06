/*
 * Manages filmed avatars in a dialog with two tabs, one to upload and one to search and delete.
 * The upload state comes from a hook called by the dialog component itself and is spread into the
 * form as props, so changing tabs doesn't lose it. A successful save switches to the list, which
 * loads its videos on its own and deletes them after a confirmation. While an upload runs, the
 * dialog can't be dismissed and the list tab is disabled.
 */
import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { searchedText } from '#common/checks.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  ConfirmDialog,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogTitle,
  Failure,
  Field,
  Input,
  MediaGrid,
  SearchInput,
  Tab,
  TabList,
  TabPanel,
  Tabs,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { cloudApi } from '../../cloud/cloud-api.ts'
import { useCloudAssets } from '../../media/queries.ts'
import { useWork, useWorkflow } from '../../workspace/workflow.tsx'
import { RecordingGuideCard } from '../guides/recording-guide-card.tsx'
import { IconButton, SegmentedButtons } from '../layout/controls.tsx'
import { AvatarCard } from './avatar-pictures.tsx'
import { AvatarVideoPicker } from './avatar-video-picker.tsx'
import { ConsentNote, ListFace } from './manager-parts.tsx'
import './assets.css'

type VideoAvatarDialogProps = { open: boolean; onOpenChange(open: boolean): void }

/** The manager of filmed avatars: upload, search and delete. */
export function VideoAvatarDialog({ open, onOpenChange }: VideoAvatarDialogProps) {
  const [tab, setTab] = useState('upload')
  // Lives outside the dialog's content, so that search and form survive closing it.
  const [search, setSearch] = useState('')
  // Called by the hook after a successful save, while `uploading` is still true.
  const upload = useVideoAvatarUpload(isPair => {
    setTab('list')
    // Goes straight to the parent's `onOpenChange`, because the guarded handler on the dialog
    // would still see a running upload and refuse to close. The tab was set first, so the dialog
    // shows the list when it is opened again.
    if (isPair) onOpenChange(false)
  })
  return (
    <Dialog open={open} onOpenChange={next => upload.uploading || onOpenChange(next)}>
      <DialogContent className="avatar-manager" aria-describedby={undefined}>
        <DialogTitle>视频素材管理</DialogTitle>
        <Tabs className="views" value={tab} onValueChange={setTab}>
          <TabList>
            <Tab value="upload">上传视频</Tab>
            <Tab value="list" disabled={upload.uploading}>
              视频列表
            </Tab>
          </TabList>
          <TabPanel value="upload">
            <VideoAvatarForm {...upload} />
          </TabPanel>
          <TabPanel value="list">
            <VideoAvatarList search={search} onSearch={setSearch} />
          </TabPanel>
        </Tabs>
      </DialogContent>
    </Dialog>
  )
}

/**
 * The order matters: index 0 stands for one camera and index 1 for two. The form also compares the
 * chosen item with the second label, so a renamed label has to change in both places.
 */
const cameras = ['单镜头', '双镜头'] as const
/**
 * With one camera the only video is kept as `front`, and `side` stays unset.
 */
type Picked = { front?: File; side?: File }

/** The state of the upload form. `isPair`: filmed by two cameras at once. */
function useVideoAvatarUpload(onSaved: (isPair: boolean) => void) {
  const [name, setName] = useState('')
  const [isPair, setIsPair] = useState(false)
  const [picked, setPicked] = useState<Picked>({})
  const [uploading, setUploading] = useState(false)
  const [error, setError] = useState('')

  async function save() {
    const { front, side } = picked
    // Stops a second submit during an upload, and narrows `front` to a file for the calls below.
    if (uploading || !front) return
    setUploading(true)
    setError('')
    // The early return for a pair without a side video also passes through `finally`, so the form
    // doesn't stay locked.
    try {
      if (!isPair) await cloudApi.upload('avatar', name.trim(), front)
      else if (side) await cloudApi.uploadAvatarPair(name.trim(), front, side)
      else return
      // Reached only after the upload succeeded. A failure skips it and keeps the files and the
      // name, so the user can try again without picking them anew.
      setPicked({})
      // After a single video the name stays in the field.
      if (isPair) setName('')
      toast.success('视频形象已保存')
      onSaved(isPair)
    } catch (failure) {
      const sentence = cleanBridgeError(failure, '上传失败')
      // The toast passes, whereas this sentence stays in the form until the next attempt, another
      // pick or a change of cameras.
      setError(sentence)
      toast.error(sentence)
    } finally {
      setUploading(false)
    }
  }
  return {
    name,
    isPair,
    picked,
    uploading,
    error,
    missing: missingOf(name, isPair, picked),
    save,
    setName,
    setIsPair(next: boolean) {
      // Pressing the segment that is already active must not throw away the picked files.
      if (next === isPair) return
      setIsPair(next)
      // The size limits depend on the mode: `avatarVideoTrouble` accepts a 600 MB file as part of
      // a pair but refuses it as a single video, so no file is carried over.
      setPicked({})
      setError('')
    },
    pick(more: Picked) {
      // Merges into the latest picks, so `pick({ side })` keeps the front video chosen before.
      setPicked(now => ({ ...now, ...more }))
      setError('')
    },
  }
}

/** The first missing input; undefined when the avatar can be saved. */
function missingOf(name: string, isPair: boolean, { front, side }: Picked): string | undefined {
  // Checked in the order of the fields, and only the first gap is reported. With a name, two
  // cameras and just a front video, the answer is the request for the side video. The form shows
  // it as status text and disables the button with it.
  if (!name.trim()) return '请先填写形象名称'
  if (!front) return '请选择视频素材'
  return isPair && !side ? '请选择侧脸视频' : undefined
}

/** Uploads a person filmed with one camera, or with two at once. */
function VideoAvatarForm(props: ReturnType<typeof useVideoAvatarUpload>) {
  const { name, isPair, picked, uploading, error, missing, save, setName, setIsPair, pick } = props
  const picker = { paired: isPair, disabled: uploading }
  return (
    <form
      onSubmit={event => {
        event.preventDefault()
        // `save` handles upload failures itself, so its promise needs no handler here.
        if (!missing) void save()
      }}
    >
      <DialogBody className="guided-form">
        <div className="avatar-form">
          <Field
            label={
              <>
                形象名称
                <span className="trouble" aria-hidden="true">
                  *
                </span>
              </>
            }
          >
            <Input
              required
              maxLength={160}
              placeholder="请输入名称"
              value={name}
              disabled={uploading}
              onChange={event => setName(event.target.value)}
            />
          </Field>
          <SegmentedButtons
            label="拍摄方式"
            value={cameras[isPair ? 1 : 0]}
            items={cameras}
            disabled={uploading}
            onChange={camera => setIsPair(camera === '双镜头')}
          />
          <div className="video-pickers">
            <AvatarVideoPicker
              {...picker}
              label={isPair ? '正脸视频' : '视频素材'}
              file={picked.front}
              onSelect={front => pick({ front })}
            />
            {isPair && (
              <AvatarVideoPicker {...picker} label="侧脸视频" file={picked.side} onSelect={side => pick({ side })} />
            )}
          </div>
        </div>
        <RecordingGuideCard kind="avatar" paired={isPair} />
      </DialogBody>
      {error && <Failure title="形象还未保存" cause={error} />}
      <DialogFooter>
        <ConsentNote to="film" status={uploading ? '正在上传，请稍候…' : (missing ?? '点击保存数字人开始上传')} />
        <Button type="submit" busy={uploading} disabled={missing !== undefined}>
          {uploading ? '正在上传…' : '保存数字人'}
        </Button>
      </DialogFooter>
    </form>
  )
}

/** The filmed avatars, to be found and deleted. */
function VideoAvatarList({ search, onSearch }: { search: string; onSearch(text: string): void }) {
  const videos = useCloudAssets('avatar')
  const { update } = useWorkflow()
  const work = useWork()
  // Part of each card's key. Raising it from 0 to 1 turns the key "a7:0" into "a7:1", so React
  // mounts every card afresh and drops the state it held, even when the refreshed list is the
  // same.
  const [round, setRound] = useState(0)
  const [leaving, setLeaving] = useState<LibraryAsset>()
  const [deleting, setDeleting] = useState(false)
  // The title of the confirmation takes its name from here and not from `leaving`, which is
  // cleared on closing; the template would then print "undefined".
  const named = useLastShown(leaving)
  // Filters the loaded videos on each render, so typing sends no request.
  const shown = videos.assets.filter(({ name }) => name.includes(searchedText(search)))

  async function remove({ id }: LibraryAsset) {
    setDeleting(true)
    await work.run(
      cloudApi.deletePipAsset(id),
      () => {
        // Another avatar's deletion returns the same state object, so nothing changes. This comes
        // before the refresh, so the workflow lets go of the deleted avatar without waiting for
        // the new list.
        update(state => (state.avatarId === id ? { ...state, avatarId: '' } : state))
        return work.run(videos.refresh(), () => toast.success('形象素材已删除'))
      },
      failure => toast.error(cleanBridgeError(failure, '删除失败')),
    )
    // Also follows a failure reported by the handler above, so the dialog closes in that case too
    // and the toast alone tells of it.
    setDeleting(false)
    setLeaving(undefined)
  }
  return (
    <>
      <div className="beside manager-search">
        <SearchInput
          aria-label="搜索视频形象"
          placeholder="搜索视频形象"
          value={search}
          onChange={event => onSearch(event.target.value)}
        />
        <IconButton
          label="刷新视频列表"
          onClick={() => {
            void videos.refresh()
            setRound(round + 1)
          }}
        >
          <RefreshCw className="icon" />
        </IconButton>
      </div>
      <DialogBody>
        {shown.length === 0 ? (
          <ListFace list={videos} none="暂无视频形象" noMatch="没有找到匹配的视频形象" />
        ) : (
          <MediaGrid label="视频形象" least={160}>
            {shown.map(asset => (
              <AvatarCard
                key={`${asset.id}:${round}`}
                asset={asset}
                deleting={deleting}
                onDelete={() => setLeaving(asset)}
              />
            ))}
          </MediaGrid>
        )}
      </DialogBody>
      <ConfirmDialog
        open={leaving !== undefined}
        title={`确定删除“${named?.name}”吗？`}
        confirmLabel="删除"
        destructive
        busy={deleting}
        onConfirm={() => leaving && void remove(leaving)}
        onCancel={() => setLeaving(undefined)}
      />
    </>
  )
}
