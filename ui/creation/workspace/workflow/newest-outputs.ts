import type { GenerationJob } from '#common/creation/jobs.ts'
import type { MediaLink } from '#common/creation/media.ts'
import type { CreationProject, ProjectOutput } from '#common/creation/projects.ts'
import type { StaticCoverTemplate } from '#common/creation/templates.ts'
import { isGone } from '#common/failure.ts'
import { isLost } from '../../model/projects/recovery.ts'
import { candidateJobsOf, coverOrderFields } from '../../model/workflow/cover-document.ts'
import { musicOfFilm } from '../../model/workflow/film-music.ts'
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

const wordsOf = ({ coverBrief, coverContent }: WorkflowState) =>
  [coverBrief, ...Object.values(coverContent)].filter(Boolean).join('\n')

/**
 * The workflow with a cover's own settings, unless the user has written other words for one since the search `began`.
 * What was there before belongs to the last film.
 */
function withCoverOrder(
  state: WorkflowState,
  { snapshot }: WorkflowArtifact,
  began: WorkflowState,
  templates: readonly StaticCoverTemplate[],
): WorkflowState {
  const written = wordsOf(state)
  if (written && written !== wordsOf(began)) return state
  const text = typeof snapshot.text === 'string' ? snapshot.text : undefined
  // The text of a template's cover describes the video. That of the others is the title.
  const words = snapshot.cover_recipe ? { coverBrief: text } : { title: state.title || (text ?? '') }
  return { ...state, coverDefaultsApplied: true, ...words, ...coverOrderFields(snapshot, templates) }
}

/** The workflow with a film, and with its music where none is chosen here: otherwise it would seem to have been removed. */
const withFilm = (state: WorkflowState, video: WorkflowArtifact): WorkflowState => ({
  ...state,
  ...(!state.bgm && !state.bgmId && !state.packagingTemplate && musicOfFilm(video)),
  artifacts: { ...state.artifacts, video },
})

/**
 * The change that puts a source's newest film or cover into the workflow, with whatever settings it was made: those of
 * another computer aren't here. Undefined if there is none. Fails while the cloud can't be reached.
 */
export async function newestOutput(
  { cloud, jobOf, read }: NewestNeeds,
  role: Role,
  sourceId: string,
  began: WorkflowState,
): Promise<((state: WorkflowState) => WorkflowState) | undefined> {
  const outputs = read().project?.outputs ?? []

  /**
   * Whether a job made its film or cover from the source; a film only without sound where the project has that switched
   * off. One with other music was made from an earlier film.
   */
  async function isOfSource({ snapshot }: GenerationJob): Promise<boolean> {
    const { remix, reference_id: id, mute_source: isSilent } = snapshot
    const earlier = remix === true && outputs.find(({ asset }) => asset.id === id)
    if (earlier) return isOfSource(await jobOf(earlier))
    return id === sourceId && (role === 'cover' || !began.sourceMuted || isSilent === true)
  }

  async function taken(output: ProjectOutput): Promise<WorkflowArtifact | undefined> {
    try {
      const job = await jobOf(output)
      const { state, project } = read()
      const fits = project && isLost({ project, state, output, job }, role) && (await isOfSource(job))
      return fits ? artifactFromMedia(role, await cloud.media(output.asset.id), job.snapshot) : undefined
    } catch (error) {
      if (!isGone(error)) throw error
    }
  }

  /** Of the four covers from one order, the user was shown the first. The others are made after it. */
  async function firstOfOrder(output: ProjectOutput, earlier: readonly ProjectOutput[]) {
    for (const each of earlier.slice(0, 3)) {
      const cover = await taken(each)
      if (output.job_id && candidateJobsOf(cover).includes(output.job_id)) return cover
    }
  }

  const byAge = outputs
    .filter(output => output.role === role && output.job_id)
    .sort((a, b) => b.asset.created_at - a.asset.created_at)
  for (const [at, output] of byAge.entries()) {
    const newest = await taken(output)
    if (!newest) continue
    if (role === 'video') return state => withFilm(state, newest)
    const cover = (await firstOfOrder(output, byAge.slice(at + 1))) ?? newest
    const templates = cover.snapshot.cover_recipe ? await cloud.staticCoverTemplates() : []
    return state => ({ ...withCoverOrder(state, cover, began, templates), artifacts: { ...state.artifacts, cover } })
  }
  return undefined
}
