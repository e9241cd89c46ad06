import { type GenerationJob, hasEnded } from '#common/creation/jobs.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { isGone } from '#common/failure.ts'
import { follow } from '#common/waiting.ts'
import { withRetriedVideo } from '../model/form/retried-video.ts'
import { isOrderedAs, orderOf, type RecognisedStep } from '../model/projects/recovery.ts'
import { attachPendingJob, withOrderError } from '../model/requests/jobs.ts'
import { isSilent } from '../model/workflow/effects.ts'
import { normalizeWorkflowState } from '../model/workflow/normalize.ts'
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

const POLL_MS = 5000

type Change = (state: WorkflowState) => WorkflowState

export type RetriedJobsNeeds = {
  projectStore: ProjectStore
  api: Pick<ProjectsApi, 'project' | 'job' | 'localizeMedia'>
  /** The workflow of the open project. */
  workflow(): Pick<WorkflowOperations, 'read' | 'update'>
  withHeartfeltRecovery: ReturnType<typeof heartfeltRecovery>
}

/**
 * Tells a project that its failed job `failedId` was ordered again as `job`, whether it is open or not: it waits for
 * the result, and no longer offers to pay for it once more. A project that has gone on with something else stays as it is,
 * and the result joins those that it has in the cloud.
 */
export function retriedJobTracker({ projectStore, api, workflow, withHeartfeltRecovery }: RetriedJobsNeeds) {
  const { store, drafts, active, known, patchDraft, renew, withDraft } = projectStore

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
   * Whether a workflow waits for the job: it would order the same now, or it has no film that fits its settings, and this
   * one has its video and its sound.
   */
  async function waitsFor(step: RecognisedStep, state: WorkflowState, job: GenerationJob): Promise<boolean> {
    const order = orderOf(step, state, job.snapshot.remix === true)
    const source = sourceVideoArtifact(state)?.id
    // Picked files have an id here and another one in the cloud.
    const [request, sourceId, snapshot] = await api.localizeMedia([order, source, job.snapshot] as const)
    if (request && isOrderedAs(request, { ...job, snapshot })) return true
    const lacksFilm = step === 'effects' && (!state.artifacts.video || state.videoStale)
    const isOfSource = sourceId !== undefined && snapshot.reference_id === sourceId
    return lacksFilm && isOfSource && isSilent(state) === (snapshot.mute_source === true)
  }

  /** The change that makes a workflow wait for the job; undefined when it doesn't. */
  async function changeFor(state: WorkflowState, job: GenerationJob, failedId: string): Promise<Change | undefined> {
    const step = steps.get(job.kind)
    const awaited = step && state.pendingJobs[step]
    if (!step || (awaited && awaited !== failedId) || !(await waitsFor(step, state, job))) return undefined
    return current => withOrderError(attachPendingJob(current, current, step, job.id), step)
  }

  /** Reads a project again once the job has ended: if it is open by then, it finds the result by itself. */
  async function readOnceEnded(projectId: string, jobId: string, still: () => boolean): Promise<void> {
    const isHere = () => still() && active()?.id === projectId
    async function hasRead(): Promise<boolean> {
      if (still() && !hasEnded(await api.job(jobId))) return false
      const project = isHere() ? await api.project(projectId) : undefined
      if (project && isHere()) renew(project)
      return true
    }
    const read = () =>
      hasRead().catch(error => {
        if (isGone(error)) return true
        throw error
      })
    await follow({ read, ended: Boolean, everyMs: POLL_MS, patience: Number.POSITIVE_INFINITY })
  }

  return async (projectId: string, job: GenerationJob, failedId: string): Promise<void> => {
    const still = projectStore.scope()
    const isOpen = () => active()?.id === projectId
    const read = (isOpen() && active()) || (await projectOf(projectId))
    const recovered = await withHeartfeltRecovery(read, job, failedId)
    const stored = (project: CreationProject) => normalizeWorkflowState(signedInWorkflowState, project.draft.workflow)
    const state = isOpen() ? workflow().read() : stored(recovered())
    const change = isHeartfeltEffectsJob(read, job) ? undefined : await changeFor(state, job, failedId)
    if (!still()) return

    const project = withRetriedVideo(recovered(), store.read().catalog, failedId, job.id)
    if (!change && drafts.areSame(project.draft, withDraft(read).draft)) {
      // Reading the project would take a new digital human over as its source, and put away the film of the present one.
      if (job.kind !== 'avatar') void readOnceEnded(projectId, job.id, still)
      return
    }
    if (isOpen()) {
      patchDraft(project.draft, projectId)
      if (change) workflow().update(change)
      return
    }
    drafts.save(change ? { ...project, draft: { ...project.draft, workflow: change(stored(project)) } } : project)
  }
}
