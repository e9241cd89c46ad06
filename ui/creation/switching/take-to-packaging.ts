import { isLocalMediaId, type MediaAsset } from '#common/creation/media.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { replaceMediaIds } from '../model/media/local-media.ts'
import { hasCopyOfSource } from '../model/projects/binding.ts'
import { packagedSources } from '../model/workflow/other-videos.ts'
import { currentWorkflow, workspaceActions } from '../workspace/actions.ts'

export type TakenVideo = {
  /** With the URL that it is played from, if that is known. */
  asset: Pick<MediaAsset, 'id'> & { url?: string }
  /** The text that titles and covers are generated from, until the user has described the video. */
  copy: string
}

/**
 * Uploads a clip that was packaged before if the cloud has deleted it since. It gets another id then, under which its
 * settings and results would not be found, and be paid for again.
 */
async function renewClip(id: string): Promise<void> {
  const workflow = currentWorkflow()
  const sources = packagedSources(workflow.read())
  const own = await cloudApi.localizeMedia(sources)
  const before = sources.findLast((_, index) => own[index] === id)
  if (before === undefined) return
  const now = await cloudApi.uploadLocal(id)
  if (sources.includes(now)) return
  workflow.renameSource(before, now)
  const { titleSourceCopy } = workspaceActions.openProject()?.draft ?? {}
  workspaceActions.patchDraft({ titleSourceCopy: replaceMediaIds(titleSourceCopy, new Map([[before, now]])) })
}

/**
 * Makes a video the project's source and opens the effects screen. A video that was packaged before comes back with its
 * settings and results.
 */
export async function takeToPackaging({ asset: { id, url }, copy }: TakenVideo): Promise<void> {
  if (isLocalMediaId(id)) await renewClip(id)
  const { otherVideos = {} } = currentWorkflow().read()
  const project = await workspaceActions.confirm(id)
  const sourceId = project.source?.id ?? ''
  const isNew = !hasCopyOfSource(project) && !Object.hasOwn(otherVideos, sourceId)
  const workflow = currentWorkflow()
  workflow.followProject(project)
  workflow.update(state => {
    const { source } = state.artifacts
    const played = source && { source: { ...source, dataUrl: url ?? source.dataUrl } }
    return { ...state, ...(isNew && { copy }), artifacts: { ...state.artifacts, ...played } }
  })
  // `mergeProjectIntoWorkflow` reads the copy from here, at the next start at the latest.
  workspaceActions.patchDraft({ titleSourceCopy: { sourceId, text: workflow.read().copy } }, project.id)
  await navigate({ to: '/effects' })
}
