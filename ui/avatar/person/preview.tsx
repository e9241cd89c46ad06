/*
 * Puts the avatar on its stage, with a caption, the buttons that take back photo edits and the
 * download below it. What is shown is worked out from the shared workflow state at each render: a
 * video comes before an edited photo, and an edited photo before the plain chosen one. Playback
 * errors, failures and the progress of a download come in as props, and clicks go out through
 * callbacks, so nothing here changes the workflow itself.
 */
import { Download } from 'lucide-react'
import { useState } from 'react'
import { AspectFitFrame } from '#ui/creation/media/aspect-fit-frame.tsx'
import { useSignedMediaUrl } from '#ui/creation/media/media-url.ts'
import { currentOutfitArtifact } from '#ui/creation/model/workflow/photo-edits.ts'
import { ArtifactPreviewPlayer, shownAsset } from '#ui/creation/pieces/index.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, Failure, LoadingFace } from '#ui/kit/parts/index.ts'
import type { Revert } from './settings.tsx'

type PreviewProps = {
  /** The chosen photo's name. */
  name?: string
  busy: boolean
  /** Why the last order failed. */
  failure?: string
  playbackError: boolean
  /**
   * Reported by the video's player alone; the player of an edited photo isn't given it.
   */
  onPlaybackState(state: 'ready' | 'error'): void
  onRevert(to: Revert): void
  downloading: boolean
  onDownload(): void
}

/** The preview: the chosen photo, its edited version, or the finished video. */
export function AvatarPreview(props: PreviewProps) {
  const { name, busy, failure, playbackError, onPlaybackState, onRevert, downloading, onDownload } = props
  const { state } = useWorkflow()
  const { avatarMode, avatarId, artifacts, photoEditPrevious, pendingJobs } = state
  const { avatar: video } = artifacts
  const edited = currentOutfitArtifact(state)
  // A pending outfit job is looked up here, so the caller's `busy` needn't cover it for the revert
  // buttons to be locked.
  const isHeld = busy || Boolean(pendingJobs.outfit)
  // A playback error outranks the label of the video that is still on the stage. Without a video,
  // an edited photo gets its own text, so that it isn't taken for a result.
  const caption = playbackError
    ? '数字人视频无法播放，请稍后重试或重新生成'
    : (video?.label ?? (edited ? '当前为编辑后照片，尚未生成数字人视频' : '暂无数字人视频'))

  // The last branch also serves the case of nothing to show: the player then gets an undefined
  // artifact. The key on the chosen photo remounts it for another id, so the size measured for the
  // former photo is dropped.
  return (
    <section className="sheet avatar-stage" aria-label="形象预览">
      <div className="stage">
        {avatarMode === 'image' && avatarId && !video && !edited ? (
          <ChosenPhoto key={avatarId} id={avatarId} name={name} />
        ) : !video && edited ? (
          <ArtifactPreviewPlayer roomy label="编辑后照片" artifact={edited} />
        ) : (
          <ArtifactPreviewPlayer roomy label="数字人视频" artifact={video} onPlaybackStateChange={onPlaybackState} />
        )}
      </div>
      <footer className="stack">
        {failure && <Failure title="本次生成失败：" cause={`${failure}。`} />}
        {edited && (
          <div className="beside reverts">
            {photoEditPrevious && (
              <Button variant="outline" size="sm" disabled={isHeld} onClick={() => onRevert('previous')}>
                返回上一步
              </Button>
            )}
            <Button variant="outline" size="sm" disabled={isHeld} onClick={() => onRevert('original')}>
              返回原图
            </Button>
          </div>
        )}
        <div className="beside">
          <p className={playbackError ? 'small phrases trouble' : 'small phrases quiet'} role="status">
            {caption}
          </p>
          <Button
            variant="outline"
            size="sm"
            className="push"
            busy={downloading}
            disabled={!video?.downloadable}
            onClick={onDownload}
          >
            <Download className="icon" />
            下载视频
          </Button>
        </div>
      </footer>
    </section>
  )
}

function ChosenPhoto({ id, name }: { id: string; name?: string }) {
  // Only the id and the name are known here, so the rest of the asset is filled in; the creation
  // time of 0 isn't displayed.
  const photo = shownAsset({ id, name: name ?? '', kind: 'photo', created_at: 0 })
  // `revision` is the key of the picture below: when it changes, a new element is mounted and the
  // browser loads again, even if the address were the same.
  const { source, revision, recover } = useSignedMediaUrl(photo)
  // Portrait 9:16 holds the place until the picture has loaded. A photo of 1200 by 1600 pixels
  // then turns the frame into 3:4.
  const [size, setSize] = useState({ width: 9, height: 16 })
  return (
    <AspectFitFrame dimensions={size} frameClassName="picture">
      {!source && <LoadingFace label="正在加载形象预览…" />}
      {source && (
        <img
          key={revision}
          src={source}
          alt={`${name || '人物照片'}预览`}
          draggable={false}
          onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) => setSize({ width, height })}
          onError={() => void recover()}
        />
      )}
    </AspectFitFrame>
  )
}
