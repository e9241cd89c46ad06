import type { GenerationJob } from '#common/creation/jobs.ts'
import type { MediaAsset } from '#common/creation/media.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { isHeartfeltEffectsJob } from '../heartfelt.ts'
import type { WorkspaceNeeds } from '../projects.ts'
import type { Shelf } from './shelf.ts'

type Needs = Pick<WorkspaceNeeds, 'api' | 'recoverHeartfeltIntent'> & Pick<Shelf, 'withDraft'>

/** Lets a heartfelt work that is reopened or retried go on with its job. */
export function heartfeltRecovery({ api, recoverHeartfeltIntent, withDraft }: Needs) {
  /** The video that the job worked on. Only a draft that has to be made anew is worth asking the cloud for it. */
  async function sourceOf({ source, outputs, draft }: CreationProject, id: string): Promise<MediaAsset | undefined> {
    const sources = [source, ...outputs.filter(({ role }) => role === 'source').map(({ asset }) => asset)]
    const known = sources.find(asset => asset?.id === id)
    if (known || Object.keys(draft.heartfelt ?? {}).length > 0) return known ?? undefined
    // Without it the user chooses the video again.
    return (await api.media(id).catch(() => undefined))?.asset
  }

  /** Waits for what is needed. The answer makes the project from its draft as it is by then: the user goes on typing. */
  return async (project: CreationProject, job?: GenerationJob): Promise<() => CreationProject> => {
    if (!job || !isHeartfeltEffectsJob(project, job)) return () => withDraft(project)
    const source = await sourceOf(withDraft(project), String(job.snapshot.reference_id))
    return () => recoverHeartfeltIntent(withDraft(project), job, source)
  }
}
