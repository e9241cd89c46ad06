import type { GenerationJob } from '#common/creation/jobs.ts'
import type { MediaLink } from '#common/creation/media.ts'
import type { CreationProject, ProjectOutput } from '#common/creation/projects.ts'
import type { StaticCoverTemplate } from '#common/creation/templates.ts'
import { isGone } from '#common/failure.ts'
import { isLost } from '../../model/projects/recovery.ts'
import { coverOrderFields } from '../../model/workflow/cover-document.ts'
import { artifactFromMedia, type WorkflowArtifact, type WorkflowState } from '../../model/workflow/state.ts'

type Role = 'video' | 'cover'

export type NewestNeeds = {
  cloud: {
    media(id: string): Promise<MediaLink>
    staticCoverTemplates(): Promise<readonly StaticCoverTemplate[]>
  }
  jobOf(output: ProjectOutput): Promise<GenerationJob>
  read(): { state: WorkflowState; project: CreationProject | null }
}

/**
 * The workflow with a cover's own settings, unless the user has written other words for one meanwhile. A design is no
 * such sign: it stays from the last film.
 */
function withCoverOrder(
  state: WorkflowState,
  { snapshot }: WorkflowArtifact,
  templates: readonly StaticCoverTemplate[],
): WorkflowState {
  const { coverBrief, coverContent } = state
  if (coverBrief || Object.values(coverContent).some(Boolean)) return state
  const text = typeof snapshot.text === 'string' ? snapshot.text : undefined
  // The text of a template's cover describes the video. That of the others is the title.
  const words = snapshot.cover_recipe ? { coverBrief: text } : { title: state.title || (text ?? '') }
  return { ...state, coverDefaultsApplied: true, ...words, ...coverOrderFields(snapshot, templates) }
}

/**
 * The change that puts a source's newest film or cover into the workflow, with whatever settings it was made. For one
 * from another computer, whose settings aren't here. Fails while the cloud can't be reached.
 */
export async function newestOutput(
  { cloud, jobOf, read }: NewestNeeds,
  role: Role,
  sourceId: string,
): Promise<(state: WorkflowState) => WorkflowState> {
  const outputs = read().project?.outputs ?? []

  /** Whether a job made its film or cover from the source. One with other music was made from an earlier film. */
  async function isOfSource({ snapshot: { remix, reference_id: id } }: GenerationJob): Promise<boolean> {
    const earlier = remix === true && outputs.find(({ asset }) => asset.id === id)
    return earlier ? isOfSource(await jobOf(earlier)) : id === sourceId
  }

  async function taken(output: ProjectOutput): Promise<WorkflowArtifact | undefined> {
    const job = await jobOf(output)
    const { state, project } = read()
    const fits = project && isLost({ project, state, output, job }, role) && (await isOfSource(job))
    return fits ? artifactFromMedia(role, await cloud.media(output.asset.id), job.snapshot) : undefined
  }

  const byAge = outputs.filter(output => output.role === role && output.job_id)
  for (const output of byAge.sort((a, b) => b.asset.created_at - a.asset.created_at)) {
    const artifact = await taken(output).catch(error => {
      if (!isGone(error)) throw error
    })
    if (!artifact) continue
    const templates = artifact.snapshot.cover_recipe ? await cloud.staticCoverTemplates() : []
    return state => {
      const next = role === 'cover' ? withCoverOrder(state, artifact, templates) : state
      return { ...next, artifacts: { ...next.artifacts, [role]: artifact } }
    }
  }
  return state => state
}
