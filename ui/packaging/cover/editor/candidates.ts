import { isRecord } from '#common/checks.ts'
import type { StaticCoverTemplate } from '#common/creation/templates.ts'
import { coverSubject } from '#ui/creation/model/requests/bodies.ts'
import { withoutPreviewUrl } from '#ui/creation/model/templates/cover-catalog.ts'
import { sanitizeCoverContent, sanitizeCoverImageAssets } from '#ui/creation/model/templates/cover-requests.ts'
import { normalizeCoverSource } from '#ui/creation/model/templates/cover-source.ts'
import { coverResultFields, parseCoverDocument } from '#ui/creation/model/workflow/cover-document.ts'
import type { WorkflowArtifact, WorkflowState } from '#ui/creation/model/workflow/state.ts'

/** The jobs of the further covers that were made with this one. */
export function candidateJobsOf(cover: WorkflowArtifact | undefined): string[] {
  const jobs = cover?.snapshot.cover_candidate_jobs
  return (Array.isArray(jobs) ? jobs : []).flatMap(job =>
    isRecord(job) && typeof job.job_id === 'string' ? job.job_id : [],
  )
}

/** The first of the covers that the user may choose among, as long as they were made of the present video. */
export function candidateRoot(state: WorkflowState): WorkflowArtifact | undefined {
  const { coverCandidateRoot: root = state.artifacts.cover } = state
  return root && root.snapshot.reference_id === coverSubject(state)?.id ? root : undefined
}

/** Makes a candidate the cover, with the settings that it was made of. */
export function chooseCandidate(
  state: WorkflowState,
  chosen: WorkflowArtifact,
  root: WorkflowArtifact,
  templates: readonly StaticCoverTemplate[],
): Partial<WorkflowState> {
  const { snapshot } = chosen
  const { cover_recipe: recipe, cover_photo_job_id: photoJob } = snapshot
  const template = templates.find(({ id }) => id === recipe)
  const text = String(snapshot.text ?? '')
  const made = recipe
    ? {
        // A template's text is the description of the video: it must not take the place of a title for publishing.
        title: state.title || text,
        coverRecipe: String(recipe),
        coverInputSchema: template && withoutPreviewUrl(template),
        coverAutomatic: snapshot.cover_automatic === true,
        coverContent: sanitizeCoverContent(snapshot.cover_content),
        coverDocument: parseCoverDocument(snapshot.cover_document),
        coverPhotoJobId: typeof photoJob === 'string' ? photoJob : undefined,
      }
    : {
        title: text,
        coverRecipe: '',
        coverStyle: Number(snapshot.template),
        coverDocument: undefined,
        coverPhotoJobId: undefined,
      }
  return {
    coverBrief: String(root.snapshot.text ?? ''),
    coverSource: normalizeCoverSource(snapshot.cover_source),
    coverImageAssets: sanitizeCoverImageAssets(snapshot.cover_image_assets),
    coverCandidateCount: snapshot.cover_candidate_count === 4 ? 4 : 1,
    ...made,
    ...coverResultFields(snapshot),
    artifacts: { ...state.artifacts, cover: chosen },
  }
}
