import { hasExpired, isInCloud } from '#common/creation/media.ts'
import type { ProjectOutput } from '#common/creation/projects.ts'
import { coverSubject } from '#ui/creation/model/requests/bodies.ts'
import { candidateJobsOf } from '#ui/creation/model/workflow/cover-document.ts'
import type { WorkflowArtifact, WorkflowState } from '#ui/creation/model/workflow/state.ts'

/** What is known of a job that makes a cover: nothing yet, its cover, or why there is none. */
export type CoverJob = { cover?: WorkflowArtifact; failure?: string }
export type CoverJobs = ReadonlyMap<string, CoverJob>

export type Candidate = CoverJob & {
  /** That of the cover, or of its job while that is `making` it. */
  id: string
  job?: string
  making?: boolean
  /** The first cover of the same order. */
  first?: WorkflowArtifact
}

/** The project's covers, with the jobs that have made them. */
export const coversIn = (outputs: readonly ProjectOutput[]) =>
  outputs.flatMap(({ role, job_id: job, asset }) => (role === 'cover' && job ? [{ job, asset }] : []))

/**
 * All covers that were made for the present video, newest order first; those of one order stay together. `seen` are
 * covers that have just come, which the project may not list yet.
 */
export function candidatesOf(
  state: WorkflowState,
  outputs: readonly ProjectOutput[],
  seen: readonly WorkflowArtifact[],
  jobs: CoverJobs,
): Candidate[] {
  const film = coverSubject(state)?.id
  if (film === undefined) return []
  const made = coversIn(outputs)
  const listed = new Set(made.flatMap(({ job, asset }) => [job, asset.id]))
  const covers: Candidate[] = [
    ...seen
      .filter(({ id, expiresAt }) => !listed.has(id) && !hasExpired(expiresAt))
      .map(cover => ({ id: cover.id, cover })),
    ...made.flatMap(({ job, asset }) => {
      const cover = isInCloud(asset) ? seen.find(({ id }) => id === asset.id) : undefined
      const known = cover ? { cover } : jobs.get(job)
      return isInCloud(asset) || known?.cover ? [{ ...known, id: asset.id, job }] : []
    }),
  ]
  const isOwn = ({ snapshot }: WorkflowArtifact) => snapshot.reference_id === film && snapshot.cover_preview !== true
  const own = covers.filter(({ cover, failure }) => !failure && (!cover || isOwn(cover)))
  const further = new Set(
    own.flatMap(({ cover }) => candidateJobsOf(cover)).flatMap(job => [job, jobs.get(job)?.cover?.id]),
  )
  return own
    .filter(({ id, job }) => !further.has(id) && !(job && further.has(job)))
    .flatMap((first, order) => {
      const others = candidateJobsOf(first.cover).flatMap((job): Candidate[] => {
        const found = own.find(each => each.job === job)
        if (found || listed.has(job)) return found ? [found] : []
        const { cover, failure } = jobs.get(job) ?? {}
        // Failures of earlier orders aren't shown.
        return failure && order > 0 ? [] : [{ id: cover?.id ?? job, job, making: !cover && !failure, cover, failure }]
      })
      return [first, ...others].map(each => ({ ...each, first: first.cover }))
    })
}
