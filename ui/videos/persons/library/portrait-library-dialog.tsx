/*
 * Shows the portrait library as a dialog and ties it to the project that is open in the workspace.
 * A hook creates one library per mounted dialog, hands it the given photos and opens or closes it
 * with the dialog. The component then draws from the library's store: the list of people, or one
 * person once a group is shown. Presses go to the library's methods, and its results come back
 * through the callbacks in the props.
 */
import { ArrowLeft } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { PortraitPreset } from '#common/creation/persons.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { creationApi } from '#ui/creation/cloud/creation-api.ts'
import { useWorkspaceStore, useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { newHexId } from '#ui/kit/cloud/hex.ts'
import {
  Button,
  ChoiceDialog,
  FailedFace,
  Failure,
  LazyPicture,
  LoadingFace,
  NativeSelect,
  Spinner,
} from '#ui/kit/parts/index.ts'
import { useStore } from '#ui/kit/store.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { isPortraitVerified, type PortraitPhoto } from '../rules.ts'
import { createPortraitLibrary, FIRST_READ_FAILED, type PortraitLibraryNeeds } from './portrait-library.ts'
import { type GivenPhotos, photoInQuestion, shownGroup } from './state.ts'
import { GroupView, LibraryView, NewPerson } from './views.tsx'
import './library.css'
import { useFreshUrl } from '#ui/creation/media/media-url.ts'

type PortraitLibraryDialogProps = {
  open: boolean
  onOpenChange(open: boolean): void
  /** The photo that is to be authorised and kept. */
  photo?: PortraitPhoto
  /** The photos to choose from when `authorizationOnly` is set. */
  photos?: readonly PortraitPhoto[]
  /** For a generation that failed because an authorisation was missing: no other person can be chosen. */
  authorizationOnly?: boolean
  /** Gets a photo whose person has given the authorisation. */
  onSelect(photo: PortraitPhoto): void
  /**
   * Without this callback choosing a preset merely closes the dialog.
   */
  onPreset?(preset: PortraitPreset): void
  /** Called when the user wants to pick a new photo. */
  onUpload?(): void
}

/** Chooses or authorises a person for a video. */
export function PortraitLibraryDialog(props: PortraitLibraryDialogProps) {
  // The default for `photos` is a new array on every render, so it is used for drawing alone. The
  // hook gets the untouched `props`: with this array among its dependencies, its `take` effect
  // would run after every render.
  const { open, onOpenChange, authorizationOnly = false, photos = [] } = props
  const library = usePortraitLibrary(open, props, {
    onSelect: props.onSelect,
    onPreset: preset => props.onPreset?.(preset),
    onUpload: () => props.onUpload?.(),
    // The library asks to be closed here; the parent then sets `open` to false, and that ends the
    // library in the effect of `usePortraitLibrary`.
    close: () => onOpenChange(false),
  })
  const state = useStore(library.store)
  // `error` has two places: before the first catalogue it fills the dialog together with a retry,
  // afterwards it is a notice beside content that stays usable.
  const { catalog, error, busy } = state
  // Taken from the library's state instead of `props.photo`, because a choice among the asked
  // photos is stored there by `choosePhoto`.
  const photo = photoInQuestion(state)
  const group = shownGroup(state)
  const view = { library, state, photo, authorizationOnly }

  return (
    <ChoiceDialog
      open={open}
      className="portrait-library"
      title={photo ? '人物照片与形象授权' : '选择数字人形象'}
      text="同一人物只需授权一次。新增素材通过同人校验并入库后，可重复使用。"
      view={`${state.groupId}:${state.presetKey}`}
      toolbar={
        (photo || group) && (
          <div className="beside library-bar">
            {group && (
              <>
                <Button variant="outline" size="sm" disabled={busy} onClick={() => library.show(null)}>
                  <ArrowLeft className="icon" />
                  全部形象
                </Button>
                <b className="cut">{group.name}</b>
              </>
            )}
            {photo && <Steps agreed={group?.status === 'active'} />}
          </div>
        )
      }
      aside={photo && <PhotoInQuestion {...photo} />}
      failure={error && catalog && <Failure title={error} />}
      note={
        <>
          {catalog && !group && !state.presetKey && <NewPerson {...view} />}
          {busy && (
            <small className="under-way beside" role="status">
              <Spinner />
              正在处理，请稍候…
            </small>
          )}
        </>
      }
      cancelLabel="关闭"
      busy={busy}
      onClose={library.leave}
    >
      <div className="stack library-parts">
        {photo && (
          <p className="small quiet">
            新人物由照片中的本人扫码授权；同一个人已授权，可在下方选择已有形象复用。授权与照片入库完成后，自动选用这张照片。
          </p>
        )}
        {authorizationOnly && (
          <AskedPhotos photos={photos} photo={photo} disabled={busy} onChange={library.choosePhoto} />
        )}
        {catalog && group && <GroupView {...view} group={group} />}
        {catalog && !group && <LibraryView {...view} catalog={catalog} />}
        {!catalog &&
          (error ? (
            <FailedFace
              title={FIRST_READ_FAILED}
              text={error !== FIRST_READ_FAILED && error}
              retryLabel="重新读取人物库"
              onRetry={library.reread}
            />
          ) : (
            <LoadingFace label="正在读取人物库…" />
          ))}
      </div>
    </ChoiceDialog>
  )
}

/** The steps from a photo to an authorised portrait. */
const Steps = ({ agreed }: { agreed: boolean }) => (
  <ol className="beside small steps-of-photo" aria-label="照片形象添加进度">
    <li>1 选择照片</li>
    <li aria-current={agreed ? undefined : 'step'}>2 本人扫码授权</li>
    <li aria-current={agreed ? 'step' : undefined}>3 添加形象</li>
  </ol>
)

type AskedPhotosProps = {
  photos: readonly PortraitPhoto[]
  /**
   * Undefined while none is chosen, which selects the empty option.
   */
  photo?: PortraitPhoto
  disabled: boolean
  /**
   * Gets an empty string when the user goes back to the empty option.
   */
  onChange(id: string): void
}

/** Asks which of a video's pictures shows a person without an authorisation. */
const AskedPhotos = ({ photos, photo, disabled, onChange }: AskedPhotosProps) => (
  <>
    <p className="small quiet">
      请选择涉及真人的照片并由本人完成授权。照片校验通过后，请返回编辑并重新生成；原失败任务不会自动重试。参考视频涉及真人时，请更换视频，或使用已授权的本人照片。
    </p>
    {photos.length > 0 && (
      <NativeSelect
        aria-label="需要授权的人物照片"
        value={photo?.id ?? ''}
        disabled={disabled}
        onChange={event => onChange(event.target.value)}
      >
        <option value="">请选择涉及真人的照片</option>
        {photos.map(({ id, name }) => (
          <option key={id} value={id}>
            {name}
          </option>
        ))}
      </NativeSelect>
    )}
  </>
)

function PhotoInQuestion(photo: PortraitPhoto) {
  // The URL may have expired since the photo was handed over, so a picture that fails to load asks
  // for a new one.
  const { url, renew } = useFreshUrl(photo)
  return (
    <figure className="photo-in-question">
      <LazyPicture src={url || undefined} alt="待授权人物照片" ratio="3 / 4" onError={() => void renew()} />
      <figcaption>
        <span className="cut" title={photo.name}>
          {photo.name}
        </span>
        {isPortraitVerified(photo) && <small className="agreed">✓ 本人已授权</small>}
      </figcaption>
    </figure>
  )
}

/**
 * The needs that the dialog's parent answers; the remaining ones come from the workspace and the
 * cloud.
 */
type Callers = Pick<PortraitLibraryNeeds, 'onSelect' | 'onPreset' | 'onUpload' | 'close'>

/** The portrait library of a dialog, for the project that is open below it. */
function usePortraitLibrary(open: boolean, { photo, photos }: GivenPhotos, callers: Callers) {
  const { store, operations } = useWorkspaceStore()
  // The library outlives many renders, while the parent may pass new functions with each. Without
  // this indirection it would go on calling those of the first render.
  const latest = useLatest(callers)
  // Created once in the initialiser: a second library would lose the store, the running operation
  // and the requests already sent, which must be repeated with the same id.
  const [library] = useState(() =>
    createPortraitLibrary({
      api: creationApi,
      media: cloudApi.media,
      // Read at each call, because the library compares the project before and after waiting to
      // notice that another one was opened.
      project: () => store.read().active,
      patchDraft: operations.patchDraft,
      flush: operations.flush,
      newId: newHexId,
      now: Date.now,
      onSelect: chosen => latest.current.onSelect(chosen),
      onPreset: preset => latest.current.onPreset(preset),
      onUpload: () => latest.current.onUpload(),
      close: () => latest.current.close(),
    }),
  )
  // Stands before the effect that opens the library: effects run in this order, so the photo is
  // already in the store when the catalogue is first read.
  useEffect(() => library.take({ photo, photos }), [library, photo, photos])
  // Just the id, so that edits to the same project's draft don't open the library anew.
  const projectId = useWorkspaceValue('active')?.id
  // biome-ignore lint/correctness/useExhaustiveDependencies: another project starts anew
  useEffect(() => {
    if (!open) return
    library.open()
    // This is the library's own `close`, not the callback above. It runs when `open` becomes
    // false, when the project changes and on unmounting, and it makes answers still under way
    // count as outdated.
    return library.close
  }, [library, open, projectId])
  return library
}
