/*
 * Shows the film with a line on its state, reading both from the workflow and the generation hook.
 * A failure takes the place of the status line, and its text adds that the last film was kept only
 * if there is one.
 */
import type { ReactNode } from 'react'
import { sourceVideoArtifact } from '#ui/creation/model/workflow/state.ts'
import { useCloudGeneration } from '#ui/creation/orders/use-generation.ts'
import { ArtifactPreviewPlayer } from '#ui/creation/pieces/index.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Failure } from '#ui/kit/parts/index.ts'

/** The finished video, or the source while there is none, and what the last run left. `children` act on the video. */
export function EffectsPreview({ children }: { children: ReactNode }) {
  const { state } = useWorkflow()
  const { busy, failure } = useCloudGeneration('effects')
  const { artifacts, videoStale } = state
  const { video } = artifacts
  // Three cases: no film gives the source's name, a stale film the name for the last result, and a
  // current film that for the finished one.
  const label = video ? (videoStale ? '上次成片' : '特效成片') : '数字人原片'
  return (
    <section className="sheet effects-preview" aria-label="预览">
      <h2>{label}</h2>
      <ArtifactPreviewPlayer label={label} artifact={video ?? sourceVideoArtifact(state)} roomy effectsChrome />
      {failure ? (
        <Failure title="本次生成失败：" cause={`${failure}。${video ? '上次成片已保留。' : ''}`} />
      ) : (
        video && (
          <p className="small quiet phrases" role="status">
            {busy ? '正在按当前设置生成，预览暂时保留上次成片。' : videoStale && '包装设置已更改，生成后更新预览。'}
          </p>
        )
      )}
      {children}
    </section>
  )
}
