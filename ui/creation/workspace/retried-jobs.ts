import type { GenerationJob } from '#common/creation/jobs.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { isGone } from '#common/failure.ts'
import { withRetriedVideo } from '../model/form/retried-video.ts'
import { mergeProjectIntoWorkflow } from '../model/projects/binding.ts'
import { isOrderedAs, orderOf, type RecognisedStep } from '../model/projects/recovery.ts'
import { coverSubject } from '../model/requests/bodies.ts'
import { attachPendingJob, withOrderError } from '../model/requests/jobs.ts'
import { normalizeWorkflowState } from '../model/workflow/normalize.ts'
import { hasAskedSound } from '../model/workflow/source-sound.ts'
import { signedInWorkflowState, sourceVideoArtifact, type WorkflowState } from '../model/workflow/state.ts'
import { type heartfeltRecovery, isHeartfeltEffectsJob } from './heartfelt.ts'
import type { ProjectStore, ProjectsApi } from './projects/project-store.ts'
import type { WorkflowOperations } from './workflow/workflow-store.ts'

/** The steps that can be ordered again in "我的作品", by the kind of their jobs. */
const steps = new Map<string, RecognisedStep>([
  ['avatar', 'avatar'],
  ['effects', 'effects'],
  ['standard_packaging', 'effects'],
  ['cover', 'cover'],
])

type Change = (state: WorkflowState) => WorkflowState

export type RetriedJobsNeeds = {
  projectStore: ProjectStore
  api: Pick<ProjectsApi, 'project' | 'localizeMedia'>
  /** The workflow of the open project. */
  workflow(): Pick<WorkflowOperations, 'read' | 'update'>
  withHeartfeltRecovery: ReturnType<typeof heartfeltRecovery>
}

/**
 * Tells a project that its failed job `failedId` was ordered again as `job`, whether it is open or not: it waits for
 * the result, and no longer offers to pay for it once more. A project that has gone on with another video stays as it is.
 */
export function retriedJobTracker({ projectStore, api, workflow, withHeartfeltRecovery }: RetriedJobsNeeds) {
  const { store, drafts, active, known, patchDraft, withDraft } = projectStore

  /** The project as the cloud has it, or else as it was read last: what decides is its draft, which is here. */
  async function projectOf(id: string): Promise<CreationProject> {
    try {
      return await api.project(id)
    } catch (error) {
      const last = known().find(project => project.id === id)
      if (!last || isGone(error)) throw error
      return last
    }
  }

  /**
   * Whether the result of the job belongs to this workflow: a film or cover of its present video, with whatever settings, or
   * the digital human that it would order now.
   */
  async function belongs(step: RecognisedStep, state: WorkflowState, job: GenerationJob): Promise<boolean> {
    if (step === 'avatar') {
      const [request, snapshot] = await api.localizeMedia([orderOf(step, state), job.snapshot] as const)
      return request !== undefined && isOrderedAs(request, { ...job, snapshot })
    }
    const isRemix = job.snapshot.remix === true
    const source = isRemix ? state.artifacts.video : sourceVideoArtifact(state)
    const subject = step === 'cover' ? coverSubject(state) : source
    const [wanted, made] = await api.localizeMedia([subject?.id, job.snapshot.reference_id] as const)
    const isOfVideo = wanted !== undefined && wanted === made && job.snapshot.project_id === state.projectId
    return isOfVideo && (step === 'cover' || isRemix || hasAskedSound(state, job.snapshot))
  }

  /** The change that makes a workflow wait for the job; undefined when its result doesn't belong there. */
  async function changeFor(state: WorkflowState, job: GenerationJob, failedId: string): Promise<Change | undefined> {
    const step = steps.get(job.kind)
    const awaited = step && state.pendingJobs[step]
    if (!step || (awaited && awaited !== failedId) || !(await belongs(step, state, job))) return undefined
    return current => withOrderError(attachPendingJob(current, current, step, job.id), step)
  }

  return async (projectId: string, job: GenerationJob, failedId: string): Promise<void> => {
    const still = projectStore.scope()
    const isOpen = () => active()?.id === projectId
    const read = (isOpen() && active()) || (await projectOf(projectId))
    const recovered = await withHeartfeltRecovery(read, job, failedId)
    /** The workflow that the project opens with. On another computer only the project itself tells of its video. */
    const stored = (project: CreationProject) =>
      mergeProjectIntoWorkflow(normalizeWorkflowState(signedInWorkflowState, project.draft.workflow), project)
    const state = isOpen() ? workflow().read() : stored(recovered())
    const change = isHeartfeltEffectsJob(read, job) ? undefined : await changeFor(state, job, failedId)
    if (!still()) return

    const project = withRetriedVideo(recovered(), store.read().catalog, failedId, job.id)
    if (isOpen()) {
      patchDraft(project.draft, projectId)
      if (change) workflow().update(change)
      return
    }
    const draft = change ? { ...project.draft, workflow: change(stored(project)) } : project.draft
    if (!drafts.areSame(draft, withDraft(read).draft)) drafts.save({ ...project, draft })
  }
}
