/*
 * Shows the workflow's current cover with its download button, or an empty 9:16 frame while there
 * is none, and puts the editor and the candidates below. The parent passes in the name, the
 * failure text and whether the cover still fits the settings; the cover itself comes from the
 * shared workflow state.
 */
import { Download, Image } from 'lucide-react'
import { AspectFitFrame } from '#ui/creation/media/aspect-fit-frame.tsx'
import { useDownload } from '#ui/creation/pieces/artifact/use-download.ts'
import { ArtifactPreviewPlayer } from '#ui/creation/pieces/index.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, Failure } from '#ui/kit/parts/index.ts'
import { CoverCandidates } from './editor/cover-candidates.tsx'
import { CoverEditor } from './editor/cover-editor.tsx'

/** The cover as it was made, and what can be done with it. */
export function CoverResult({ name, matches, failure }: { name: string; matches: boolean; failure?: string }) {
  // May be undefined, which hides the download button and the outdated note. A failure doesn't
  // hide an existing cover: the message then adds that the last one was kept.
  const { cover } = useWorkflow().state.artifacts
  // `downloading` keeps the button busy, while `cover.downloadable` decides whether it can be used
  // at all.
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
      <CoverEditor />
      <CoverCandidates />
      {cover && !matches && (
        <p className="small outdated" role="status">
          当前显示上次封面；修改模板或文字后，点击生成更新。
        </p>
      )}
    </section>
  )
}
