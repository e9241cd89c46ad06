/*
 * Lets the user upload one filmed video, name it, choose whether its sound is kept, and hand it to
 * `takeToPackaging`. The video lies in the form of `useCreationGeneration`, the sound choice in
 * the active project's draft, so each is written through its own call. While the hand-over runs, a
 * local flag and the workspace's busy flag are both up, and they hold back the controls that would
 * start a new project or change the editor.
 */
import { Film, Plus } from 'lucide-react'
import { useState } from 'react'
import { AspectFitFrame } from '#ui/creation/media/aspect-fit-frame.tsx'
import type { ReferenceVideo } from '#ui/creation/model/form/form.ts'
import {
  CreationHeading,
  EditModeTabs,
  LabelledSwitch,
  READING,
  ReferenceVideoInput,
  shownAsset,
  useReading,
  useWork,
  WorkflowPage,
} from '#ui/creation/pieces/index.ts'
import { takeToPackaging } from '#ui/creation/switching/take-to-packaging.ts'
import { UnfinishedProjects } from '#ui/creation/switching/unfinished-projects.tsx'
import { leavingProject } from '#ui/creation/switching/way-back.ts'
import { useCreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button, StepFooter } from '#ui/kit/parts/index.ts'
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { WorkName } from './work-name.tsx'
import './single.css'
import { useAssetMediaUrl } from '#ui/creation/media/media-url.ts'

/** "单条剪辑": one video that the user has filmed goes on to packaging as it is. */
export function LiveSingleEditPage({ onRemix }: { onRemix(): void }) {
  const { active, busy, loading, selectMode, patchDraft, setBusy } = useCreationWorkspace()
  const { form, update, upload } = useCreationGeneration()
  const work = useWork()
  // `beginReading` goes to the video input. While `reading` is set, the confirm button is disabled
  // and shows READING, unless a confirmation is already running.
  const { reading, beginReading } = useReading()
  const [confirming, setConfirming] = useState(false)
  const { video } = form
  // Only a stored false turns the sound off: a draft without keepSound, or no active project,
  // counts as true.
  const keepSound = active?.draft.keepSound !== false
  // Holds the new-project button and the mode tabs. The confirm button has a condition of its own,
  // since it shows `confirming` as busy and also has to wait for `reading` and for an active
  // project.
  const held = busy || loading || confirming

  async function confirm() {
    // The confirm button stays enabled without a video, in its outline look, so a click can get
    // here. Both flags are still down at this point and need no reset.
    if (!video) return toast.error('请先选择拍好的视频')
    setConfirming(true)
    // Blocks leaving the page: `takeToPackaging` would fetch the user back from elsewhere.
    setBusy(true)
    // Awaited so that both flags stay up until the hand-over has settled; otherwise the controls
    // would open again at once.
    await work.run(takeToPackaging({ asset: video, copy: '' }), () => {}, toastFailure)
    setBusy(false)
    setConfirming(false)
  }

  return (
    <WorkflowPage spacious>
      <CreationHeading
        title="实拍剪辑"
        description="上传实拍视频，继续完成特效包装、封面设计和发布。"
        actions={
          <>
            <UnfinishedProjects />
            <Button
              variant="outline"
              disabled={held}
              onClick={() => void leavingProject(() => selectMode('live', true)).catch(toastFailure)}
            >
              <Plus className="icon" />
              新建项目
            </Button>
          </>
        }
      />
      <div className="footage-bar">
        <EditModeTabs value="single" disabled={held} onChange={mode => mode === 'remix' && onRemix()} />
      </div>
      <div className="single-edit">
        <section className="sheet stack" aria-label="实拍素材">
          <ReferenceVideoInput
            title="实拍视频"
            required
            // The video plays in the preview beside it, as large as there is room.
            value={video && { ...video, url: undefined }}
            upload={file => upload('live_video', file)}
            beginReading={beginReading}
            onChange={next => update({ video: next })}
          />
          <WorkName fieldName="实拍作品名称" />
          <LabelledSwitch
            label="保留原片声音"
            description="保留说话声与现场声音，背景音乐可在包装时添加。"
            checked={keepSound}
            onCheckedChange={next => patchDraft({ keepSound: next }, active?.id)}
          />
          <p className="small quiet">有口播的视频可生成字幕；无口播视频可完成调色、背景音乐和封面。</p>
        </section>
        <section className="sheet" aria-label="预览">
          {video ? <Preview key={video.id} video={video} /> : <NoVideo />}
        </section>
      </div>
      <StepFooter>
        <Button
          size="lg"
          variant={video ? 'default' : 'outline'}
          busy={confirming}
          disabled={busy || !active || reading}
          onClick={() => void confirm()}
        >
          {confirming ? '正在上传…' : reading ? READING : '确认视频，前往特效包装'}
        </Button>
      </StepFooter>
    </WorkflowPage>
  )
}

const NoVideo = () => (
  <p className="no-video">
    <Film className="icon" />
    实拍视频预览
  </p>
)

/**
 * The parent keys this by the video's id, so a replaced video starts with no measured size and not
 * with that of the one before.
 */
function Preview({ video }: { video: ReferenceVideo }) {
  const { id, name, expires_at, width = 9, height = 16 } = video
  const [own, setOwn] = useState<{ width: number; height: number }>()
  const url = useAssetMediaUrl(shownAsset({ id, name, kind: 'live_video', created_at: 0, expires_at }))
  // The player's measured size wins over the stored one. A video without stored sizes is framed 9
  // by 16 at first; when `onSize` reports 1920 by 1080, the frame turns to landscape.
  return (
    <AspectFitFrame dimensions={own ?? { width, height }}>
      <VideoPlayer label="实拍视频预览" src={url} times onSize={setOwn} />
    </AspectFitFrame>
  )
}
