/*
 * Lays out the last step for a finished video: preview, export, publishing and the end of the
 * project. The workflow's state and the workspace's mode decide what appears, with separate hints
 * for a missing video, a missing title and a stale video. A stale video disables export and
 * completion and puts a message in the place of the publish dialog. Completing asks first, then
 * has the workspace start the next project and goes to the home page.
 */
import { Link } from '@tanstack/react-router'
import { CircleHelp, Copy, Send } from 'lucide-react'
import { useState } from 'react'
import { coverSubject } from '#ui/creation/model/requests/bodies.ts'
import { narrationForAsset } from '#ui/creation/model/workflow/narration.ts'
import { ArtifactPreviewPlayer, WorkflowPage } from '#ui/creation/pieces/index.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { isHeartfeltUnderWay } from '#ui/creation/workspace/heartfelt.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { navigate } from '#ui/kit/navigation.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button, ConfirmDialog, PageHead, Popover, PopoverContent, PopoverTrigger } from '#ui/kit/parts/index.ts'
import { isSourceExpired } from '../effects/rules.ts'
import { FormerCopy } from '../former-copy.tsx'
import { WayToSource } from '../way-to-source.tsx'
import { SocialPublishDialog } from './dialog/social-publish-dialog.tsx'
import { ExportDialog, useExport } from './export-dialog.tsx'
import './publish.css'

/** The last step: publishes or exports the finished video, and completes the project. */
export function PublishPage() {
  // The hint about a missing video waits for hydrated, so that it doesn't flash up before the
  // state is there.
  const { state, hydrated } = useWorkflow()
  const { title, artifacts, videoStale } = state
  const { mode, active } = useCreationWorkspace()
  // The hook is called here because three parts of the page share its state: the export button,
  // the result dialog and the question about a repeated download.
  const exporting = useExport()
  const { video } = artifacts
  // Separates two kinds of stale video: one that is being made, where the user only has to wait,
  // and one whose settings have changed, where the user must act. The test for null comes first,
  // since isHeartfeltUnderWay is asked about an active job.
  const isUnderWay = mode === 'heartfelt' && active !== null && isHeartfeltUnderWay(active)
  // A title of nothing but spaces counts as missing and disables the export.
  const hasTitle = title.trim() !== ''
  // Without video and title both hints show, but the way to the cover page appears only once there
  // is a video, which leaves one next step at a time. A video that becomes stale unmounts
  // SocialPublishDialog and so disposes its controller; the registry belongs to the module and
  // outlasts that.
  return (
    <WorkflowPage>
      <section className="sheet publish">
        <PageHead
          title={
            <>
              <Send className="icon" />
              发布
            </>
          }
          actions={
            <>
              {mode === 'heartfelt' && (
                <Button variant="link" asChild>
                  <Link to="/cover">制作封面</Link>
                </Button>
              )}
              <Help />
            </>
          }
        />
        <div className="film">
          <ArtifactPreviewPlayer label="最终成片" artifact={video} horizontal />
        </div>
        {video && <FormerCopy />}
        <div className="leaving">
          <Button disabled={videoStale || !hasTitle} busy={exporting.busy} onClick={exporting.run}>
            <Copy className="icon" />
            {exporting.busy ? '处理中…' : '复制信息去发布'}
          </Button>
          <Finish disabled={exporting.busy || !video || videoStale} />
        </div>
        {hydrated && !video && (
          <div className="lacking">
            <p className="quiet">请先生成成片</p>
            {coverSubject(state) && !isSourceExpired(state) ? (
              <Way to="/effects">前往特效包装</Way>
            ) : (
              <WayToSource size="sm" />
            )}
          </div>
        )}
        {!hasTitle && (
          <div className="lacking">
            <p className="quiet" role="status">
              请先在封面设计中填写标题与话题。
            </p>
            {video && <Way to="/cover">前往封面设计</Way>}
          </div>
        )}
        {videoStale && isUnderWay ? (
          <p className="quiet" role="status">
            走心视频正在准备，完成后即可发布。
          </p>
        ) : videoStale ? (
          <p className="trouble" role="status">
            {mode === 'heartfelt'
              ? '当前走心视频设置已更改，请回到视频制作重新生成。'
              : '当前模板尚未生成成功，请返回特效包装检查。'}
          </p>
        ) : (
          <SocialPublishDialog
            assetId={video?.id}
            initialTitle={title}
            narration={narrationForAsset(video?.id, Object.values(artifacts))}
          />
        )}
      </section>
      <ExportDialog open={exporting.shown} result={exporting.result} onClose={exporting.hide} />
      <ConfirmDialog
        open={exporting.isAsking}
        title="重复下载提醒"
        text="最终成片已下载过，继续下载会产生重复文件。是否仍要下载？"
        confirmLabel="继续下载"
        onConfirm={() => exporting.answer(true)}
        onCancel={() => exporting.answer(false)}
      />
    </WorkflowPage>
  )
}

/** The next step while the video can't be published yet. */
const Way = ({ to, children }: { to: '/effects' | '/cover'; children: string }) => (
  <Button size="sm" asChild>
    <Link to={to}>{children}</Link>
  </Button>
)

/**
 * The same label serves as aria-label, because the trigger shows nothing but an icon.
 */
const Help = () => (
  <Popover>
    <PopoverTrigger className="tool" aria-label="视频发布功能说明" title="视频发布功能说明">
      <CircleHelp className="icon" />
    </PopoverTrigger>
    <PopoverContent aria-label="视频发布功能说明">
      <h3>视频发布功能说明</h3>
      <p>视频预览：可先检查最终成片效果，也可以点击右上角全屏查看。</p>
      <p>复制信息去发布：会复制标题和话题标签，并自动开始下载标题封面和视频素材。</p>
      <p>提示：素材准备完成后，可自行前往对应平台发布。</p>
    </PopoverContent>
  </Popover>
)

/**
 * Asks before it ends the project. The workspace supplies the action and its busy and loading
 * flags, so the only state kept here is whether the question is open.
 */
function Finish({ disabled }: { disabled: boolean }) {
  const { mode, busy, loading, complete } = useCreationWorkspace()
  const [asking, setAsking] = useState(false)
  // Navigates only after complete() has resolved, so a failed completion leaves the user on this
  // page with the project.
  async function finish() {
    try {
      await complete()
      // The new project has remounted the page by now.
      await navigate({ to: '/' })
    } catch (error) {
      // Closes the question, so that the toast stands alone and the user can start again from the
      // button. Success needs no such reset, because this instance is gone by then.
      setAsking(false)
      toastFailure(error, '作品结束失败，请重试')
    }
  }
  // The question's text follows the mode, because the user is told of different consequences: in
  // 'digital' the project stays editable, otherwise the draft on this device is cleared.
  return (
    <>
      <Button variant="outline" disabled={disabled} onClick={() => setAsking(true)}>
        完成作品
      </Button>
      <ConfirmDialog
        // It would cover the sign of the next project, with its "取消".
        open={asking && !loading}
        title="完成当前作品？"
        text={
          mode === 'digital'
            ? '成品和工程都会保留，可在“我的作品”重新编辑。接下来将创建一份新的数字人工程。'
            : '成品会保留在“我的作品”。当前设备的项目草稿将清空，再次创作会从新项目开始。'
        }
        confirmLabel="完成并开始新项目"
        busy={busy}
        onConfirm={finish}
        onCancel={() => setAsking(false)}
      />
    </>
  )
}
