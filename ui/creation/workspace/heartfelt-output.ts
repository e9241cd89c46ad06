/*
 * Keeps the workflow's video in step with the current output of the active heartfelt project. One
 * effect marks the workflow's video stale while it differs from that output; the other fetches the
 * output's job and media and puts the video with its words into the workflow. Both depend on
 * picked ids rather than on whole states, so typing in a draft doesn't restart a fetch that is
 * under way.
 */
import { useEffect } from 'react'
import type { CreationProject } from '#common/creation/projects.ts'
import { isGone } from '#common/failure.ts'
import { follow } from '#common/waiting.ts'
import { usePicked } from '#ui/kit/store.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { withHeartfeltCopy } from '../model/workflow/heartfelt-words.ts'
import { artifactFromMedia } from '../model/workflow/state.ts'
import { useWorkspaceStore } from './creation-workspace.tsx'
import { currentHeartfeltOutput, heartfeltDraftOf, withHeartfeltVideo, withoutHeartfeltOutput } from './heartfelt.ts'
import { useWorkflowStore } from './workflow.tsx'

const RETRY_MS = 5000

const outputOf = (project: CreationProject | null) =>
  project?.mode === 'heartfelt' ? currentHeartfeltOutput(heartfeltDraftOf(project)) : undefined

/** Copies the finished heartfelt video into the workflow, where cover and publishing read it. */
export function useHeartfeltOutputSync(): void {
  const { store: workspace, operations: projects } = useWorkspaceStore()
  const { store, operations } = useWorkflowStore()
  const projectId = usePicked(workspace, ({ active }) => (active?.mode === 'heartfelt' ? active.id : undefined))
  const jobId = usePicked(workspace, ({ active }) => outputOf(active)?.jobId)
  const assetId = usePicked(workspace, ({ active }) => outputOf(active)?.assetId)
  const videoId = usePicked(store, ({ state }) => state.artifacts.video?.id)
  const isStale = usePicked(store, ({ state }) => state.videoStale)

  useEffect(() => {
    // Also until the video of restored settings has been fetched: the one that is there has other words.
    const shouldBe = videoId !== undefined && videoId !== assetId
    // Projects of other modes are left alone. With video 'a' in the workflow and output 'b', this
    // sets the flag; once 'b' is in place, it clears it. The comparison avoids an update that
    // changes nothing.
    if (projectId !== undefined && isStale !== shouldBe) operations.update({ videoStale: shouldBe })
  }, [projectId, assetId, videoId, isStale, operations])

  useEffect(() => {
    const project = workspace.read().active
    const output = outputOf(project)
    // The store may have moved on since this render; the effect then runs again with the new job's
    // id.
    if (!project || !output || output.jobId !== jobId) return
    const { text } = heartfeltDraftOf(project)
    if (output.assetId === videoId) {
      // The user has gone back to this video: title and cover are about it again.
      if (operations.read().copy !== text) operations.update(state => withHeartfeltCopy(state, text))
      return
    }
    // Aborted when the job or the video changes and on unmounting, so that a late answer can't
    // write into a workflow that has moved on.
    const stopping = new AbortController()
    const { signal } = stopping
    const take = async () => {
      const [job, media] = await Promise.all([cloudApi.job(output.jobId), cloudApi.media(output.assetId)])
      const isIt = job.status === 'succeeded' && job.artifact_id === media.asset.id
      // Returning here also ends the retries, since `take` resolves: an answer that doesn't belong
      // to this project and asset is dropped, not asked for again.
      if (signal.aborted || !isIt || job.snapshot.project_id !== project.id) return
      const video = artifactFromMedia('video', media, job.snapshot)
      operations.update(state => withHeartfeltVideo(state, video, text))
    }
    const forget = () => {
      // Reads the project anew, because its draft may have been edited during the requests and
      // patching from the old `project` would undo that.
      const { active } = workspace.read()
      if (signal.aborted || active?.id !== project.id) return
      projects.patchDraft({ heartfelt: withoutHeartfeltOutput(heartfeltDraftOf(active), output.jobId) }, project.id)
    }
    // Retried until the video is there or deleted: a paid video couldn't be published otherwise.
    const isOver = () =>
      take().then(
        () => true,
        error => {
          // Only a video that is gone ends the wait by an error; after other failures, such as a
          // lost connection, false leads to another try 5 seconds later.
          if (isGone(error)) forget()
          return isGone(error)
        },
      )
    follow({ read: isOver, ended: Boolean, everyMs: RETRY_MS, signal }).catch(() => {})
    return () => stopping.abort()
  }, [jobId, videoId, workspace, projects, operations])
}
