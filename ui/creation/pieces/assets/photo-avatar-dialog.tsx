/*
 * Shows one dialog with two views, an upload form and a searchable list, over a single query of
 * photo assets that both refresh. The upload's state sits in `PhotoAvatarDialog` and is passed to
 * the form as props, while the list view changes the workflow state directly. Saving or choosing a
 * photo sets the avatar mode to `image` and switches the avatar; deleting one removes its
 * references after the list was refreshed. Since the session or the work can change during a
 * request, results are applied through `holds` and `work.run`.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { searchedText } from '#common/checks.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { ModeDrawing } from '#ui/kit/drawings/index.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogTitle,
  Field,
  Input,
  MediaCard,
  MediaGrid,
  SearchInput,
} from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { usePicked } from '#ui/kit/store.ts'
import { cloudApi } from '../../cloud/cloud-api.ts'
import { useCloudAssets } from '../../media/queries.ts'
import { effectiveAvatarId, rebuildPhotoEditChain } from '../../model/workflow/photo-edits.ts'
import { useCreationBusy } from '../../orders/creation-busy.ts'
import { useWork, useWorkflow, useWorkflowStore } from '../../workspace/workflow.tsx'
import { normalizeAvatarPhoto } from '../pictures/normalize-photo.ts'
import { PicturePicker } from '../pictures/picture-picker.tsx'
import { PhotoAvatarImage } from './avatar-pictures.tsx'
import { removeAssetReferences, savePhotoAvatar, switchAvatar } from './avatar-rules.ts'
import { AssetDeleteDialog, ConsentNote, ListFace } from './manager-parts.tsx'
import './assets.css'

type View = 'upload' | 'list'
type PhotoAvatarDialogProps = {
  open: boolean
  onOpenChange(open: boolean): void
  /** The view that is shown when the dialog opens. */
  initialTab?: View
}

/** The manager of photo avatars: upload, choose and delete. */
export function PhotoAvatarDialog({ open, onOpenChange, initialTab = 'upload' }: PhotoAvatarDialogProps) {
  // One query serves both views, so a refresh after an upload also brings the new photo into the
  // list.
  const photos = useCloudAssets('photo')
  // Lives outside the dialog's content, so that the form survives closing it.
  const upload = usePhotoAvatarUpload(photos.refresh)
  // Kept here rather than in the list, which unmounts when the view changes, so the search text is
  // still there on return.
  const [search, setSearch] = useState('')
  const [view, setView] = useState<View>(initialTab)
  // The last `open` seen, used to notice the moment of opening during render. Setting state here
  // makes React render again before the page is painted, so the view of the previous visit doesn't
  // flash up. A change of `initialTab` while the dialog is open has no effect.
  const [wasOpen, setWasOpen] = useState(open)
  if (open !== wasOpen) {
    setWasOpen(open)
    if (open) setView(initialTab)
  }
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="avatar-manager photos" aria-describedby={undefined}>
        <header className="beside">
          <DialogTitle>{view === 'upload' ? '上传照片形象' : '你的照片形象'}</DialogTitle>
          <Button
            variant="outline"
            size="sm"
            className="push"
            onClick={() => setView(view === 'upload' ? 'list' : 'upload')}
          >
            {view === 'upload' ? '照片列表' : '上传形象'}
          </Button>
        </header>
        {view === 'upload' ? (
          <PhotoAvatarForm {...upload} />
        ) : (
          <PhotoAvatarList photos={photos} search={search} onSearch={setSearch} onChosen={() => onOpenChange(false)} />
        )}
      </DialogContent>
    </Dialog>
  )
}

/** The state of the upload form. A saved photo becomes the chosen avatar, unless the user has gone on with another. */
function usePhotoAvatarUpload(reloadPhotos: () => unknown) {
  const { user, generation } = useSession()
  const { store, operations } = useWorkflowStore()
  const { isStill: holds } = useWork()
  const [name, setName] = useState('')
  const [file, setFile] = useState<File>()
  const [saving, setSaving] = useState(false)
  // Mode and id are joined into one string, such as `image:a1`, so that a change of either one
  // counts as another person.
  const person = usePicked(store, ({ state }) => `${state.avatarMode}:${effectiveAvatarId(state)}`)
  const generating = useCreationBusy()
  /** Since the photo was sent no other person was chosen, and no video of the present one was ordered. */
  const isNewest = useRef(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: any change of these is newer than a running upload
  useLayoutEffect(() => {
    // A layout effect runs as part of the commit, so the flag is already lowered when an upload's
    // answer arrives after that commit. It also runs when the saved photo itself becomes the
    // avatar, but by then `save` has read the flag.
    isNewest.current = false
  }, [person, generating])

  async function save() {
    const wanted = name.trim()
    // A name of spaces only, a missing file, no user, or a save still running ends here before any
    // state is touched.
    if (!file || !wanted || !user || saving) return
    // Owner and generation are taken at the moment of submitting and stay the same for the whole
    // upload, even if the session changes meanwhile.
    const photo = { name: wanted, file, scope: { ownerId: user.id, generation } }
    const { assets, upload } = cloudApi
    setSaving(true)
    // Raised before the first await, so a change that comes while the photo is on its way can
    // still lower it.
    isNewest.current = true
    try {
      // The result can be empty without an error. Then the form keeps its name and file, and no
      // success is reported.
      const saved = await savePhotoAvatar(photo, { assets, normalize: normalizeAvatarPhoto, upload, holds })
      if (saved) {
        // The mode is set first because `switchAvatar` compares the id with the avatar in effect
        // in the state it receives. If the flag was lowered, the photo is still saved and listed,
        // but the present avatar stays.
        if (isNewest.current) operations.update(state => switchAvatar({ ...state, avatarMode: 'image' }, saved.id))
        setFile(undefined)
        setName('')
        toast.success('照片形象已保存')
      }
    } catch (failure) {
      // A failure that belongs to work the user has left is not shown in the present one.
      if (holds()) toast.error(cleanBridgeError(failure, '上传失败'))
    }
    // Also after a failure: the upload may have succeeded with its answer lost, and then the list must show the photo.
    if (holds()) void reloadPhotos()
    // Outside the `holds` check on purpose: this hook outlives the form, and without this line the
    // form would stay locked after a change of work.
    setSaving(false)
  }
  return { name, setName, file, setFile, saving, save }
}

/** Uploads a clear photo of a person. */
function PhotoAvatarForm({ name, setName, file, setFile, saving, save }: ReturnType<typeof usePhotoAvatarUpload>) {
  const address = useFileAddress(file)
  // Names one gap at a time, the photo before the name. The empty text means that nothing is
  // missing, and it is what enables the submit button.
  const missing = file ? (name.trim() ? '' : '请先填写形象名称') : '请先上传照片'
  return (
    <form
      onSubmit={event => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        void save()
      }}
    >
      <DialogBody className="photo-form">
        <PicturePicker
          name="上传照片"
          label={file ? '选择其他照片' : '上传清晰正面照片'}
          hint={file ? <span className="file-name">{file.name}</span> : 'JPG / PNG / WEBP · 10MB以内'}
          accept="image/png,image/jpeg,image/webp"
          wrongKind="请选择JPG、PNG或WEBP照片"
          picture={address && <img src={address} alt="待上传照片预览" draggable={false} />}
          disabled={saving}
          onFiles={([picked]) => setFile(picked)}
        />
        <div className="naming">
          <Field label="形象名称">
            <Input
              maxLength={160}
              placeholder="请输入名称"
              value={name}
              disabled={saving}
              onChange={event => setName(event.target.value)}
            />
          </Field>
          <div className="advice">
            <ModeDrawing name="avatar" />
            <p className="quiet phrases">正面平视、光线均匀、五官无遮挡，避免滤镜和多人合照。</p>
          </div>
        </div>
      </DialogBody>
      <DialogFooter>
        <ConsentNote to="photo" status={missing} />
        <Button type="submit" busy={saving} disabled={missing !== ''}>
          {saving ? '正在保存…' : '保存形象'}
        </Button>
      </DialogFooter>
    </form>
  )
}

/** An object URL for the file, revoked on unmount. */
function useFileAddress(file: File | undefined): string | undefined {
  const [address, setAddress] = useState<string>()
  // The cleanup also runs when another file is picked, so at most one address per form is held.
  useEffect(() => {
    if (!file) return
    const own = URL.createObjectURL(file)
    setAddress(own)
    return () => {
      URL.revokeObjectURL(own)
      // With no new file the effect returns early, so the revoked address has to be cleared here
      // or the preview would still point to it.
      setAddress(undefined)
    }
  }, [file])
  return address
}

type PhotoAvatarListProps = {
  photos: ReturnType<typeof useCloudAssets>
  search: string
  onSearch(text: string): void
  onChosen(): void
}

/** The photo avatars, to be found, chosen and deleted. */
function PhotoAvatarList({ photos, search, onSearch, onChosen }: PhotoAvatarListProps) {
  const { assets, refresh } = photos
  const { state, update } = useWorkflow()
  const work = useWork()
  // The asset the user asked to delete, with the work scope of that moment. The confirmation is
  // open only while the scope is still the same, so a question asked in one work can't be
  // confirmed in another.
  const [leaving, setLeaving] = useState<{ asset: LibraryAsset; scope: string }>()
  // The avatar in effect, which marks the chosen card and tells the delete dialog whether the
  // photo is in use.
  const current = effectiveAvatarId(state)
  const shown = assets.filter(({ name }) => name.includes(searchedText(search)))

  function choose({ id }: LibraryAsset) {
    // The update works on the state at that time, not on the one rendered. The switch comes first,
    // so the chain is rebuilt for the new photo; choosing the present one again still rebuilds it.
    update(now => rebuildPhotoEditChain(switchAvatar({ ...now, avatarMode: 'image' }, id), assets))
    onChosen()
  }
  // The promise goes back to `AssetDeleteDialog`, which stays busy until it settles and shows the
  // error if it rejects.
  const remove = ({ id }: LibraryAsset) =>
    // The list is refreshed first: `rebuildPhotoEditChain` would still find the deleted photo in the old one.
    work.run(cloudApi.deleteAsset(id), () =>
      work.run(refresh(), () => {
        // References go last, after the refresh, and are removed from the state as it is then, so
        // changes made during the two requests are kept.
        update(now => removeAssetReferences(now, id))
        toast.success('照片形象已删除')
      }),
    )
  return (
    <>
      <div className="beside manager-search">
        <SearchInput
          aria-label="搜索照片形象"
          placeholder="搜索照片形象"
          value={search}
          onChange={event => onSearch(event.target.value)}
        />
        <span className="quiet">{assets.length} 个</span>
      </div>
      <DialogBody>
        {shown.length === 0 ? (
          <ListFace list={photos} none="暂无照片形象" noMatch="没有找到匹配的照片形象" />
        ) : (
          <MediaGrid label="照片形象" least={120}>
            {shown.map(asset => (
              <MediaCard
                key={asset.id}
                picture={<PhotoAvatarImage id={asset.id} name={asset.name} />}
                title={asset.name}
                chosen={asset.id === current}
                onClick={() => choose(asset)}
                tools={
                  <Button
                    variant="outline"
                    size="sm"
                    aria-label={`删除照片形象${asset.name}`}
                    onClick={() => setLeaving({ asset, scope: work.scope })}
                  >
                    删除
                  </Button>
                }
              />
            ))}
          </MediaGrid>
        )}
      </DialogBody>
      <AssetDeleteDialog
        asset={leaving?.scope === work.scope ? leaving.asset : undefined}
        linked={leaving?.asset.id === current}
        onClose={() => setLeaving(undefined)}
        onDelete={remove}
      />
    </>
  )
}
