import { useEffect } from 'react'
import { usePicked } from '#ui/kit/store.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { artifactFromMedia } from '../model/workflow/artifacts.ts'
import { useHeldWorkspace } from './creation-workspace.tsx'
import { currentHeartfeltOutput, heartfeltDraftOf } from './heartfelt.ts'
import { useHeldWorkflow } from './workflow.tsx'

/** Keeps the finished heartfelt video in the workflow, where cover and publishing look for it. */
export function useHeartfeltOutputSync(): void {
  const workspace = useHeldWorkspace().store
  const { store, operations } = useHeldWorkflow()
  const projectId = usePicked(workspace, ({ active }) => (active?.mode === 'heartfelt' ? active.id : undefined))
  const jobId = usePicked(workspace, ({ active }) => currentHeartfeltOutput(active)?.jobId)
  const videoId = usePicked(store, ({ state }) => state.artifacts.video?.id)
  const isStale = usePicked(store, ({ state }) => state.videoStale)

  useEffect(() => {
    const shouldBe = videoId !== undefined && jobId === undefined
    if (projectId !== undefined && isStale !== shouldBe) operations.update({ videoStale: shouldBe })
  }, [projectId, jobId, videoId, isStale, operations])

  useEffect(() => {
    const project = workspace.read().active
    const output = currentHeartfeltOutput(project)
    if (!project || !output || output.jobId !== jobId || output.assetId === videoId) return
    let wanted = true
    const take = async () => {
      const [job, media] = await Promise.all([cloudApi.job(output.jobId), cloudApi.media(output.assetId)])
      const { project_id, source_revision } = job.snapshot
      const isSame = project_id === project.id && source_revision === project.source_revision
      if (!wanted || job.status !== 'succeeded' || job.artifact_id !== media.asset.id || !isSame) return
      const video = { ...artifactFromMedia('video', media, job.snapshot), label: '走心视频' }
      const { text } = heartfeltDraftOf(project)
      operations.update(state => ({
        ...{ ...state, copy: text, creationMode: 'heartfelt' as const, videoStale: false },
        artifacts: { ...state.artifacts, video },
      }))
    }
    // The next start tries again.
    take().catch(() => {})
    return () => {
      wanted = false
    }
  }, [jobId, videoId, workspace, operations])
}
