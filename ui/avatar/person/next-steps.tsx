/*
 * Forms the footer that orders the avatar video, explains what is still missing and offers the
 * ways onward. NextSteps derives its notes, labels and button states from the workflow, the open
 * project, the generation and the photo service. GoOn checks that the video can still be fetched
 * before it leads to editing, and Finish ends the project with the video as it is. Both wait for
 * the cloud before they navigate, and on failure they leave the user here with a notice.
 */
import { Link, useRouter } from '@tanstack/react-router'
import { useState } from 'react'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { isCopyDubbed } from '#ui/creation/model/workflow/narration.ts'
import { useCloudGeneration } from '#ui/creation/orders/use-generation.ts'
import { FinishWithOriginalDialog, useWork } from '#ui/creation/pieces/index.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { CloudCallError } from '#ui/kit/cloud/request.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button, ConfirmDialog, StepFooter } from '#ui/kit/parts/index.ts'
import { notOffered, type useImageService } from './image-service.ts'
import { canGenerate, editingBlockedReason, generateLabel, isProjectSource, missingForVideo } from './rules.ts'

type NextStepsProps = ReturnType<typeof useImageService> & {
  /** The video was loaded, but can't be played. */
  playbackError: boolean
  /** The user has no avatar yet: adding one comes first. */
  libraryEmpty: boolean
  /**
   * The page is saving the video; finishing the project has to wait for it.
   */
  downloading: boolean
}

/** The footer: orders the video, then leads on to editing. */
export function NextSteps({ service, checkAgain, playbackError, libraryEmpty, downloading }: NextStepsProps) {
  const { state, hydrated } = useWorkflow()
  const { active, loading } = useCreationWorkspace()
  const { generate, busy, status, pendingOriginal } = useCloudGeneration('avatar')
  const { avatarMode: mode, artifacts, pendingJobs } = state
  const { avatar: video, audio } = artifacts
  const pending = Boolean(pendingJobs.avatar)
  const missing = missingForVideo(state)
  // Compared with false on purpose: any other answer, such as undefined, isn't taken as proof that
  // the copy has changed.
  const saysOldCopy = isCopyDubbed(state) === false
  const [asking, setAsking] = useState(false)
  // An unresolved order comes first, even if there is a video: the button then asks for that
  // result. Without one, an existing video makes it a repeat, and otherwise the mode gives the
  // words.
  const label = pendingOriginal ? '查询本次结果' : video ? '重新生成' : generateLabel(mode)
  // Handed to GoOn, whose button stays clickable, so that a click can say why editing has to wait.
  const blockedReason = editingBlockedReason({
    busy,
    pending,
    artifact: video,
    playbackError,
    mode,
    audioReady: audio?.downloadable === true,
  })

  const reason = (
    <div className="beside next-notes">
      {hydrated && missing && <span className="badge">{missing}</span>}
      {hydrated && saysOldCopy && <span className="badge danger">配音说的还是修改前的文案</span>}
      {hydrated && !video && !busy && <p className="small">请先生成数字人视频，完成后才能前往剪辑</p>}
      {mode === 'image' && <ServiceNote service={service} checkAgain={checkAgain} />}
    </div>
  )

  // A click on the main button asks first if the voice still speaks the old copy, but not while an
  // earlier order is pending. That button steps back to an outline when the video is there and
  // settled, as GoOn is then the next step, or when the library is empty.
  return (
    <StepFooter reason={reason}>
      {isProjectSource(active, video) && <Finish held={downloading || busy} />}
      <Button
        size="lg"
        variant={(video && !pendingOriginal) || libraryEmpty ? 'outline' : 'default'}
        busy={busy}
        disabled={loading || !canGenerate(state, active, service)}
        onClick={() => (saysOldCopy && !pendingOriginal ? setAsking(true) : void generate())}
      >
        {busy ? status || '正在生成…' : label}
      </Button>
      <ConfirmDialog
        open={asking}
        title={label}
        text="现在生成，视频里说的仍是修改前的文案。要用现在的文案，请先完成新的配音。"
        confirmLabel="仍然生成"
        onCancel={() => setAsking(false)}
        onConfirm={() => {
          setAsking(false)
          void generate()
        }}
      />
      <GoOn blockedReason={blockedReason} isMaking={busy} isNext={video !== undefined && !pendingOriginal} />
      {hydrated && !video && !busy && state.avatarId && missing && (
        <Button size="lg" asChild>
          <Link to="/voice">前往配音</Link>
        </Button>
      )}
    </StepFooter>
  )
}

/** Why photos can't be animated now; nothing while they can. */
function ServiceNote({ service, checkAgain }: ReturnType<typeof useImageService>) {
  const { avatarResolution } = useWorkflow().state
  // Undefined means no answer yet, unlike false, which means the service is off.
  if (service.enabled === undefined)
    return (
      <p className="small checking" role="status">
        正在检查图片数字人服务…
      </p>
    )
  // This covers the disabled service too, as its list of resolutions is empty. If it is enabled
  // with only '720p' and '1080p' is chosen, the message is empty and notOffered supplies the text.
  if (service.resolutions.includes(avatarResolution)) return null
  return (
    <p className="beside small" role="alert">
      <span className="trouble">{service.message || notOffered(avatarResolution)}</span>
      <Button variant="link" onClick={checkAgain}>
        重新检查
      </Button>
    </p>
  )
}

type GoOnProps = { blockedReason: string | undefined; isMaking: boolean; isNext: boolean }

function GoOn({ blockedReason, isMaking, isNext }: GoOnProps) {
  const { avatar: video } = useWorkflow().state.artifacts
  const { isStill } = useWork()
  const router = useRouter()
  const [checking, setChecking] = useState(false)

  async function goOn() {
    // An error only if a video exists and none is being made, for then the video itself stands in
    // the way. Otherwise the user just has to make one or wait, which is information.
    if (blockedReason) return void toast[video && !isMaking ? 'error' : 'info'](blockedReason)
    setChecking(true)
    try {
      // The address is fetched only to learn whether there is one; it isn't kept. A demo video
      // skips the check. Throwing here sends a missing address down the same path as a failed
      // call.
      if (video && !video.demo && !(await cloudApi.media(video.id)).url) throw new Error('No address')
      if (isStill()) await router.navigate({ to: '/effects' })
    } catch (error) {
      // HTTP 410 means gone for good, so the advice is to generate again; other failures may pass,
      // so retrying is offered as well.
      const isOver = error instanceof CloudCallError && error.status === 410
      if (isStill())
        toast.error(
          isOver ? '数字人视频已过期，请重新生成后再前往剪辑' : '数字人视频暂时无法读取，请稍后重试或重新生成',
        )
    }
    setChecking(false)
  }
  return (
    <Button size="lg" variant={isNext ? 'default' : 'outline'} busy={checking} onClick={() => void goOn()}>
      {checking ? '正在检查视频…' : '满意，前往剪辑'}
    </Button>
  )
}

/** Ends the project with the video as it is, without packaging. */
function Finish({ held }: { held: boolean }) {
  const { busy, complete } = useCreationWorkspace()
  const router = useRouter()
  const [asking, setAsking] = useState(false)
  const [finishing, setFinishing] = useState(false)
  // Combines the page's reasons to wait, a download or a generation, with the workspace's own
  // work.
  const disabled = held || busy

  async function finish() {
    // Checked again because the dialog may already be open when one of these begins; disabling the
    // button that opens it doesn't stop a confirmation.
    if (disabled || finishing) return
    setFinishing(true)
    try {
      // Opens the next project, which remounts this page.
      await complete()
      // Only after complete has succeeded: on failure the dialog stays open and the user can try
      // again.
      setAsking(false)
      toast.success('项目已完成，可在我的作品下载原视频')
      await router.navigate({ to: '/my-videos' })
    } catch (error) {
      toastFailure(error, '项目结束失败，请重试')
    }
    setFinishing(false)
  }
  return (
    <>
      <Button size="lg" variant="ghost" disabled={disabled || finishing} onClick={() => setAsking(true)}>
        不用包装与封面
      </Button>
      <FinishWithOriginalDialog
        open={asking}
        preserveProject
        busy={finishing}
        onOpenChange={setAsking}
        onConfirm={() => void finish()}
      />
    </>
  )
}
