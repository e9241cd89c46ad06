/*
 * Runs the cover step: it compares the workflow state with the cover that exists, and derives from
 * this which notice, button label and next step to show. Title, template and settings are edited
 * in child components that work on the same workflow, while `useCloudGeneration` makes the cover
 * and reports its progress and failure. A default cover is filled in once the state and the
 * default settings have both arrived. The result pane keeps showing the last cover, even when it
 * no longer matches the settings.
 */
import { Link } from '@tanstack/react-router'
import { useEffect, useRef } from 'react'
import { hasExpired } from '#common/creation/media.ts'
import { coverSubject } from '#ui/creation/model/requests/bodies.ts'
import { PICTURE_GONE } from '#ui/creation/model/workflow/cover-document.ts'
import { noticeOf } from '#ui/creation/orders/results.ts'
import { useCloudGeneration, useTitleGeneration } from '#ui/creation/orders/use-generation.ts'
import { ArtifactPreviewPlayer, WorkflowPage, WorkflowPageHeader } from '#ui/creation/pieces/index.ts'
import { useDefaultSettings } from '#ui/creation/settings/use-default-settings.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { isHeartfeltUnderWay } from '#ui/creation/workspace/heartfelt.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Failure, Spinner, StepFooter } from '#ui/kit/parts/index.ts'
import { WayToSource } from '../way-to-source.tsx'
import { CoverTexts } from './cover-texts.tsx'
import { FeaturedCovers } from './featured-covers.tsx'
import { coverStanding, defaultCover } from './rules.ts'
import { CoverSettingsPanel, useCoverPictures } from './settings/cover-settings-panel.tsx'
import { usesGonePicture } from './settings/rules.ts'
import './cover.css'
import { Download, Image } from 'lucide-react'
import { AspectFitFrame } from '#ui/creation/media/aspect-fit-frame.tsx'
import { useDownload } from '#ui/creation/pieces/artifact-preview-player.tsx'
import { currentChoiceName } from './choices.ts'
import { useCoverChoices } from './cover-template-gallery.tsx'
import { CoverCandidates } from './editor/cover-candidates.tsx'
import { CoverEditor } from './editor/cover-editor.tsx'

/** The step "封面设计": the title that the video is published with, and its cover. */
export function CoverPage() {
  const { state, hydrated, update } = useWorkflow()
  const { mode, active } = useCreationWorkspace()
  const catalog = useCoverChoices()
  const defaults = useDefaultSettings()
  const { generate, busy: making, pendingOriginal, failure } = useCloudGeneration('cover')
  const pictures = useCoverPictures()
  const { busy: writing } = useTitleGeneration()
  // Writing a title locks the inputs just as making a cover does, but only `making` shows the
  // generate button as busy.
  const busy = making || writing
  const settings = useRef<HTMLElement>(null)

  useEffect(() => {
    // Nothing is chosen before the state is hydrated and the defaults are loaded. `update` changes
    // `state`, which runs this effect again, so `defaultCover` has to return nothing once there is
    // no default left to apply.
    const change = hydrated && defaults.data && defaultCover(state, defaults.data)
    if (change) update(change)
  }, [defaults.data, hydrated, state, update])

  const { videoStale, artifacts } = state
  // Tells a stale video that is being remade from one that the user has to go back for. It picks
  // between the two notices and doesn't unlock generation, which stays disabled while the video is
  // stale.
  const isUnderWay = mode === 'heartfelt' && active !== null && isHeartfeltUnderWay(active)
  const { matches, missing } = coverStanding(state)
  // A matching cover isn't enough: with a stale video, or while another cover is being made, the
  // link to publishing stays away.
  const isDone = matches && !videoStale && !making
  // Publishing needs a title, and would only lead back here.
  const titleIsNext = isDone && !pendingOriginal && state.title.trim() === ''
  // "查询本次结果" is about an order that was made before. `missing` tells of pictures without a slot.
  const gone = !pendingOriginal && !missing && usesGonePicture(state, pictures) && PICTURE_GONE
  // Once the cover is done, only the title can be lacking. Before that, missing input is named
  // ahead of pictures that are gone. For example, a matching cover with a title of two spaces
  // gives `titleIsNext`, and the footer asks for a title; with an order still pending it doesn't.
  const lacking = isDone ? titleIsNext && '请先生成或填写发布标题' : missing || gone
  // A title being written outranks the other reasons, and before hydration none of those is shown,
  // as the state may still be incomplete.
  const reason = writing ? '标题生成后即可生成封面' : hydrated && lacking
  const source = coverSubject(state)
  // An expired source counts as none. That makes the generate button an outline and, while the
  // cover isn't done, offers the way back to the source.
  const hasSource = source !== undefined && !hasExpired(source.expiresAt)
  // Works before the catalogue has loaded too: a template is named from the state, and a numbered
  // style falls back to its number, such as 风格 3.
  const name = currentChoiceName(state, catalog.choices)
  // A pending order comes first, even if a cover exists, because the button then asks for that
  // order's result. `gone` is false in that case, so pictures that have vanished can't block the
  // query.
  const order = pendingOriginal ? '查询本次结果' : artifacts.cover ? '重新生成' : '生成封面'

  return (
    <WorkflowPage spacious>
      <WorkflowPageHeader
        title="发布素材，标题与封面"
        action={mode === 'heartfelt' && <PublishSettings disabled={videoStale || !artifacts.video} />}
      />
      {videoStale && isUnderWay && (
        <p className="beside" role="status">
          <Spinner />
          走心视频正在准备，完成后即可制作封面。
        </p>
      )}
      {videoStale && !isUnderWay && (
        <Failure
          role="status"
          title={
            mode === 'heartfelt'
              ? '当前走心视频设置已更改，请回到视频制作重新生成。'
              : '当前网感包装尚未生成成功，原成片和封面已保留。请返回特效包装完成生成。'
          }
        />
      )}
      <div className="cover-step">
        <div className="sheet footed cover-setup">
          <div className="cover-options">
            <CoverTexts disabled={busy} titleIsNext={titleIsNext} />
            <FeaturedCovers
              catalog={catalog}
              defaults={defaults}
              name={name}
              making={making}
              disabled={busy}
              onCustomised={() => requestAnimationFrame(() => settings.current?.scrollIntoView({ block: 'start' }))}
            />
            <CoverSettingsPanel ref={settings} disabled={busy} />
          </div>
          <StepFooter reason={reason}>
            <Button
              size="lg"
              variant={hasSource && (pendingOriginal || !isDone) ? 'default' : 'outline'}
              busy={making}
              disabled={videoStale}
              onClick={() => (gone ? toast.error(gone, noticeOf('cover')) : void generate())}
            >
              {making ? '生成中...' : order}
            </Button>
            {isDone && (
              <Button size="lg" variant={pendingOriginal || titleIsNext ? 'outline' : 'default'} asChild>
                <Link to="/publish">满意，前往发布</Link>
              </Button>
            )}
            {hydrated && !hasSource && !isDone && <WayToSource />}
          </StepFooter>
        </div>
        <CoverResult name={name} matches={matches} failure={failure} />
      </div>
    </WorkflowPage>
  )
}

/**
 * Shown in heartfelt mode only, and disabled while there is no video or the video is stale.
 */
const PublishSettings = ({ disabled }: { disabled: boolean }) => (
  <Button variant="outline" size="sm" asChild>
    <Link to="/publish" disabled={disabled}>
      发布设置
    </Link>
  </Button>
)

/** The generated cover, and what can be done with it. */
function CoverResult({ name, matches, failure }: { name: string; matches: boolean; failure?: string }) {
  // The cover is read from the workflow, so a failed attempt shows its message beside the previous
  // cover instead of replacing it. `matches` only controls the note that the cover is outdated.
  const { creationMode, videoStale, artifacts } = useWorkflow().state
  const { cover } = artifacts
  /** Its video is about to be replaced: a changed cover would be paid in vain, and its words end up on the next one. */
  const isLast = creationMode === 'heartfelt' && videoStale
  const { downloading, download } = useDownload()
  return (
    <section className="sheet cover-result" aria-label="封面预览">
      <header className="beside">
        <h2 className="cut">{name}</h2>
        {cover && (
          <Button
            variant="outline"
            size="sm"
            className="push"
            busy={downloading}
            disabled={!cover.downloadable}
            onClick={() => void download(cover, 'Morvia封面.png')}
          >
            <Download className="icon" />
            下载封面
          </Button>
        )}
      </header>
      <div className="stage">
        {cover ? (
          <ArtifactPreviewPlayer label="已生成封面" artifact={cover} cover roomy />
        ) : (
          <AspectFitFrame dimensions={{ width: 9, height: 16 }} frameClassName="media-stage">
            <div className="media-empty">
              <Image className="icon" aria-hidden="true" />
              暂无封面图
            </div>
          </AspectFitFrame>
        )}
      </div>
      {failure && <Failure title="本次生成失败：" cause={`${failure}。${cover ? '上次封面已保留。' : ''}`} />}
      {!isLast && <CoverEditor />}
      {!isLast && <CoverCandidates />}
      {cover && !matches && (
        <p className="small outdated" role="status">
          当前显示上次封面；修改模板或文字后，点击生成更新。
        </p>
      )}
    </section>
  )
}
