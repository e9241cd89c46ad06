import type { MediaAsset } from '#common/creation/media.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { hasCopyOfSource } from '../model/projects/binding.ts'
import { currentWorkflow, workspaceActions } from '../workspace/actions.ts'

export type TakenVideo = {
  /** With the URL that it is played from, if that is known. */
  asset: Pick<MediaAsset, 'id'> & { url?: string }
  /** The text that titles and covers are generated from, until the user has described the video. */
  copy: string
}

/**
 * Makes a video the project's source and opens the effects screen. A video that was packaged before comes back with its
 * settings and results.
 */
export async function takeToPackaging({ asset: { id, url }, copy }: TakenVideo): Promise<void> {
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
