import type { MediaAsset } from '#common/creation/media.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { beginFromSource } from '../model/projects/binding.ts'
import { currentWorkflow, workspaceActions } from './actions.ts'

export type TakenVideo = {
  /** With the address that it plays from, if that is known. */
  asset: Pick<MediaAsset, 'id'> & { url?: string }
  /** What titles and covers are written from. */
  copy: string
  /** The video goes on without its own sound. */
  muted: boolean
}

/** Makes a video the project's source and opens the effects with nothing but it. */
export async function takeToPackaging({ asset: { id, url }, copy, muted }: TakenVideo): Promise<void> {
  const project = await workspaceActions.confirm(id)
  // Binding the project again, at the next start at the latest, takes the copy from here.
  workspaceActions.patchDraft({ titleSourceCopy: { sourceId: project.source?.id, text: copy } }, project.id)
  currentWorkflow().update(state => beginFromSource(state, project, { copy, muted, url }))
  await navigate({ to: '/effects' })
}
