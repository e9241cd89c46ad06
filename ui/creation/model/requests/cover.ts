/*
 * Builds the body of a cover order from the workflow state without changing it, or throws the
 * sentence that tells the user what is missing. coverJobBody first settles which video the cover
 * belongs to, then branches. A chosen recipe goes through recipeFields, which splits again into
 * automatic and filled-in texts; without a recipe, styleFields uses a numbered style and the
 * title.
 */
import type { GenerationRequest } from '#common/creation/jobs.ts'
import type { CoverSource } from '#common/creation/templates.ts'
import { buildCoverRequest, isCoverAutomatic } from '../templates/cover-requests.ts'
import { normalizeCoverSource } from '../templates/cover-source.ts'
import { projectRef, sourceVideoArtifact } from '../workflow/artifacts.ts'
import { parseCoverDocument } from '../workflow/cover-document.ts'
import type { WorkflowArtifact, WorkflowState } from '../workflow/state.ts'

/** The numbered styles that the cloud can still draw. */
const connectedStyles = [3, 4, 5, 8, 9, 10, 11, 12, 14, 17, 18, 21, 22]

/** The video that the cover is taken from. */
export const coverSubject = (state: WorkflowState) =>
  state.creationMode === 'heartfelt' ? state.artifacts.video : sourceVideoArtifact(state)

/** What an automatic cover is written from. */
export const coverBriefOf = ({ coverBrief, copy, title }: Pick<WorkflowState, 'coverBrief' | 'copy' | 'title'>) =>
  coverBrief ?? (copy || title)

/** The template's fields of an automatic cover: the cloud writes the texts, so any will do for the checks. */
function automaticFields(state: WorkflowState, source: CoverSource) {
  const { coverRecipe, coverInputSchema: schema, coverImageAssets, coverCandidateCount } = state
  // An empty coverBrief counts as given, because only null and undefined fall back to the copy or
  // title. So '' is refused here even when there is a copy.
  const text = coverBriefOf(state).trim()
  if (text.length < 1 || text.length > 5000) throw new Error('请输入1至5000字的视频文案或主题')
  const texts = Object.fromEntries((schema?.text_slots ?? []).map(({ key }) => [key, '文']))
  const { cover_content: _, ...fields } = buildCoverRequest(coverRecipe, texts, source, schema, coverImageAssets)
  // Any candidate count but 1, undefined included, asks for 4; for 1 the field is left out.
  return { ...fields, text, cover_automatic: true, ...(coverCandidateCount !== 1 && { cover_candidate_count: 4 }) }
}

function recipeFields(state: WorkflowState, subject: WorkflowArtifact) {
  const { coverRecipe, coverContent, coverInputSchema, coverImageAssets, coverPhotoJobId } = state
  const source = state.coverSource ?? normalizeCoverSource(undefined)
  // The end itself is excluded: for a video of 10 seconds, 10 is refused and 9.9 passes. Without a
  // known duration the check is skipped.
  if (subject.duration && source.frame_time_s >= subject.duration) throw new Error('封面取画面时间应小于原片时长')
  const document = parseCoverDocument(state.coverDocument)
  return {
    ...(isCoverAutomatic(state.coverAutomatic, coverContent)
      ? automaticFields(state, source)
      : buildCoverRequest(coverRecipe, coverContent, source, coverInputSchema, coverImageAssets)),
    ...(document && { cover_document: document }),
    ...(coverPhotoJobId && { cover_photo_job_id: coverPhotoJobId }),
  }
}

function styleFields({ coverStyle, title, coverSource }: WorkflowState) {
  if (!connectedStyles.includes(coverStyle)) throw new Error('所选封面尚未接通，请选择已接通的模板')
  // Only the part before the first # is drawn: '厨房 #美食' gives '厨房', and '#话题' gives an empty text
  // that fails the check below.
  const [headline = ''] = title.split('#')
  const text = headline.trim()
  if (text.length < 1 || text.length > 120) throw new Error('封面标题须为1至120字（不含话题）')
  return {
    text,
    template: coverStyle,
    ...(coverSource && coverSource.frame_time_s > 0 && { cover_source: coverSource }),
  }
}

/** The cover request of the workflow. Fails with the sentence about what is missing. */
export function coverJobBody(state: WorkflowState): GenerationRequest {
  const subject = coverSubject(state)
  if (!subject?.id) throw new Error('请先确认当前项目的视频原片')
  const fields = state.coverRecipe ? recipeFields(state, subject) : styleFields(state)
  return { kind: 'cover', ...projectRef(state), reference_id: subject.id, ...fields }
}
