/*
 * Lays out the page on which an avatar is chosen, its photo edited and its video made, watched and
 * downloaded. The choices and the video live in the shared workflow; the page itself holds only
 * what is open, what is to be reverted and whether the video could be played, and hands these to
 * the library, settings, preview and footer. On opening, useArrival adjusts the workflow once it
 * is hydrated. Reverting a photo edit goes through a confirmation first, while downloading goes
 * straight to the desktop bridge or to a copy already saved.
 */
import { useEffect, useRef, useState } from 'react'
import { callCloud } from '#ui/creation/cloud/call-cloud.ts'
import { COPIED_HERE, linkOrSavedCopy } from '#ui/creation/cloud/saved-copy.ts'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
import { undoPhotoEdit } from '#ui/creation/model/workflow/photo-edits.ts'
import type { PhotoEditTarget } from '#ui/creation/model/workflow/state.ts'
import { useCloudGeneration } from '#ui/creation/orders/use-generation.ts'
import { PhotoAvatarDialog, VideoAvatarDialog, WorkflowPage, WorkflowPageHeader } from '#ui/creation/pieces/index.ts'
import { untilSaved } from '#ui/creation/works/downloads/downloads.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { ConfirmDialog, useLastShown } from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { useImageService } from './image-service.ts'
import { AvatarKindSwitch } from './kind-switch.tsx'
import { AvatarLibrary } from './library.tsx'
import { NextSteps } from './next-steps.tsx'
import { PhotoEditDialog } from './photo-edit-dialog.tsx'
import { AvatarPreview } from './preview.tsx'
import { canBorrowVideo, isProjectSource, latestAvatarVideo, withEditChain } from './rules.ts'
import { AvatarSettings, type Revert } from './settings.tsx'
import './person.css'

const revertTitles: Record<Revert, string> = { original: '返回原图', previous: '返回上一步' }

/** The digital-human step: who speaks, how they look and behave, and the video in which they do. */
export function AvatarPage() {
  const { state, update } = useWorkflow()
  const { avatarMode, avatarId, artifacts } = state
  const isPhoto = avatarMode === 'image'
  // The kind of avatar decides which assets are loaded, and below also which of the two manager
  // dialogs can open.
  const library = useCloudAssets(isPhoto ? 'photo' : 'avatar')
  const image = useImageService(isPhoto)
  const { busy, failure } = useCloudGeneration('avatar')
  const { downloading, download } = useVideoDownload()
  // One state serves both manager dialogs. The value is also the photo dialog's first tab; the
  // video dialog only needs to know that it is set.
  const [manager, setManager] = useState<'upload' | 'list'>()
  const [editing, setEditing] = useState(false)
  const [revert, setRevert] = useState<Revert>()
  // Used only for the dialog's title, which still needs words once revert is undefined. Whether
  // the dialog is open and what it does depend on revert itself.
  const shownRevert = useLastShown(revert)
  const [playback, setPlayback] = useState<{ id?: string; state: 'ready' | 'error' }>()
  useArrival(library)

  const { avatar: video } = artifacts
  // The id ties a playback failure to its video. With a failure stored for video a and video b now
  // in the workflow, this is false, so a new video doesn't inherit the error of the one before.
  const playbackError = video !== undefined && playback?.id === video.id && playback.state === 'error'
  const closeManager = (open: boolean) => !open && setManager(undefined)
  function edit(target: PhotoEditTarget) {
    // The dialog reads its target from the workflow, not from a prop, so the target is set
    // together with the opening.
    update({ photoEditTarget: target })
    setEditing(true)
  }

  return (
    <WorkflowPage spacious>
      <WorkflowPageHeader title="用你的形象，帮你出镜做视频。" action={<AvatarKindSwitch />} />
      <div className="avatar-step" data-mode={avatarMode}>
        <AvatarLibrary library={library} onUpload={() => setManager('upload')} onManage={() => setManager('list')} />
        <AvatarSettings service={image.service} busy={busy} onEdit={edit} onRevert={setRevert} />
        <AvatarPreview
          name={library.assets.find(({ id }) => id === avatarId)?.name}
          busy={busy}
          failure={failure}
          playbackError={playbackError}
          onPlaybackState={next => setPlayback({ id: video?.id, state: next })}
          onRevert={setRevert}
          downloading={downloading}
          onDownload={() => video && void download(video.id)}
        />
      </div>
      <NextSteps
        {...image}
        playbackError={playbackError}
        libraryEmpty={!library.loading && library.assets.length === 0}
        downloading={downloading}
      />

      <PhotoAvatarDialog open={isPhoto && manager !== undefined} initialTab={manager} onOpenChange={closeManager} />
      <VideoAvatarDialog open={!isPhoto && manager !== undefined} onOpenChange={closeManager} />
      <PhotoEditDialog open={editing} onOpenChange={setEditing} />
      <ConfirmDialog
        open={revert !== undefined}
        title={revertTitles[shownRevert ?? 'original']}
        text="当前编辑效果及由此生成的数字人视频将从草稿中移除。已完成作品记录保留。"
        confirmLabel="确认"
        onCancel={() => setRevert(undefined)}
        onConfirm={() => {
          // The second argument is true for 'original' and false for 'previous'. A confirmation
          // that arrives after revert was cleared changes nothing.
          if (revert) update(now => undoPhotoEdit(now, revert === 'original'))
          setRevert(undefined)
        }}
      />
    </WorkflowPage>
  )
}

function useVideoDownload() {
  // Shared by the preview and the footer, where it also holds back finishing the project while a
  // file is being saved.
  const [downloading, setDownloading] = useState(false)
  async function download(artifactId: string) {
    setDownloading(true)
    try {
      // The result has one of two shapes: with a path, the file is already on this machine and
      // nothing is left to do; otherwise it is what the desktop bridge needs for the download.
      const found = await linkOrSavedCopy({ id: artifactId, kind: 'avatar' })
      if ('path' in found) toast.success(COPIED_HERE)
      else {
        const suggestedName = 'Morvia数字人.mp4'
        const wanted = { ...found, artifactId, suggestedName }
        // Cancelling comes back as a result, not as an error, so it gets a neutral notice instead
        // of the failure below.
        const { canceled } = await untilSaved(getDesktopBridge().downloadArtifact(wanted))
        if (canceled) toast.info('下载已取消')
        else toast.success('视频已保存')
      }
    } catch {
      toast.error('视频保存失败')
    }
    // Reached after success, cancelling and failure alike, since the catch doesn't throw again.
    setDownloading(false)
  }
  return { downloading, download }
}

/**
 * Prepares the workflow when the page opens: the last video as a placeholder, the chosen photo's edits, the project's
 * source.
 */
function useArrival({ assets, loading, error }: ReturnType<typeof useCloudAssets>) {
  const { state, hydrated, update, setArtifact } = useWorkflow()
  const { user } = useSession()
  const { refresh } = useCreationWorkspace()
  const { advancedAvatar, avatarMode, avatarId } = state

  // Once the flag is false the condition fails, so the update doesn't set off another one.
  useEffect(() => {
    if (hydrated && advancedAvatar) update({ advancedAvatar: false })
  }, [hydrated, advancedAvatar, update])

  // Reduced to a boolean so that the effect below runs when the answer changes, not at each edit
  // of the workflow.
  const borrows = hydrated && user !== null && canBorrowVideo(state)
  useEffect(() => {
    if (!borrows) return
    // Guards against a late answer. If the refresh brings in a video and borrowing is no longer
    // wanted, the cleanup clears this and the borrowed video is dropped. The first catch lets the
    // list be read even when the refresh failed.
    let waits = true
    // The last video may be this project's own, made elsewhere since it was read. Borrowed, it would hide its film.
    refresh()
      .catch(() => {})
      .then(() => callCloud('GET', '/v1/projects?limit=20&offset=0&status=available'))
      .then(latestAvatarVideo)
      .then(video => video && waits && setArtifact('avatar', video))
      .catch(() => {}) // The borrowed video is only a placeholder.
    return () => {
      waits = false
    }
  }, [borrows, refresh, setArtifact])

  // After a failed reload the list may still hold deleted photos.
  const isListed = hydrated && !loading && !error
  // Only a photo that came from an edit has a chain to restore; in video mode this is false
  // whatever the id.
  const isEdit = avatarMode === 'image' && assets.some(({ id, photo_edit }) => id === avatarId && photo_edit)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another edit has a chain of its own
  useEffect(() => {
    if (isListed && isEdit) update(now => withEditChain(now, assets))
  }, [isListed, isEdit, avatarId, assets, update])

  useSourceRefresh()
}

/**
 * Reloads the project when its newest video is missing from it. Once for each video: a borrowed one never gets there.
 */
function useSourceRefresh() {
  const { active, refresh } = useCreationWorkspace()
  const { projectId, artifacts } = useWorkflow().state
  const video = artifacts.avatar
  // A ref, because remembering a pair needs no new render. It outlives changes of the effect's
  // dependencies, so a pair that goes away and comes back isn't asked for again.
  const asked = useRef(new Set<string>())
  const isMissing = active !== null && active.id === projectId && video !== undefined && !isProjectSource(active, video)
  // A string compares by value: when a refresh gives a new project object with the same id,
  // 'p1:v7' stays equal and the effect doesn't run again. It is false when nothing is missing.
  const pair = isMissing && `${active.id}:${video.id}`
  useEffect(() => {
    if (!pair || asked.current.has(pair)) return
    // Noted before the call, so a refresh that fails isn't repeated for this pair either.
    asked.current.add(pair)
    refresh().catch(() => {}) // Only the button that ends the project here stays hidden.
  }, [pair, refresh])
}
