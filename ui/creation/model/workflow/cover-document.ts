import { isId, isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import type { StaticCoverTemplate } from '#common/creation/templates.ts'
import { withoutPreviewUrl } from '../templates/cover-catalog.ts'
import {
  type CoverContent,
  normalizeCoverSource,
  sanitizeCoverContent,
  sanitizeCoverImageAssets,
} from '../templates/cover-requests.ts'
import type { CoverDocument, WorkflowArtifact, WorkflowState } from './state.ts'

/** The settings of the cover. */
export const coverSettings = [
  ...(['coverStyle', 'coverDefaultsApplied', 'coverRecipe', 'coverContent', 'coverAutomatic', 'coverBrief'] as const),
  ...(['coverDocument', 'coverPhotoJobId', 'coverImageAssets', 'coverSource', 'coverInputSchema'] as const),
  ...(['coverTextsFor', 'coverCandidateCount'] as const),
]

const isPrompt = (value: unknown) =>
  typeof value === 'string' && value.length <= 1500 && !/[\0-\x08\x0b-\x1f\x7f]/.test(value)

/** Parses and copies the user's edits of a cover; undefined when malformed. */
export function parseCoverDocument(value: unknown): CoverDocument | undefined {
  if (!isRecord(value) || value.version !== 1) return undefined
  const { style = 0, edits = {}, photo = {} } = value
  const fits =
    isWhole(style, 0, 5) &&
    isRecord(edits) &&
    Object.keys(edits).length <= 24 &&
    isRecord(photo) &&
    (photo.prompt === undefined || isPrompt(photo.prompt)) &&
    (photo.source_asset_id === undefined || isId(photo.source_asset_id))
  return fits ? structuredClone({ version: 1, style, edits, photo }) : undefined
}

/** The message for a cover that would be ordered with a picture that was deleted or replaced since it was chosen. */
export const PICTURE_GONE = '所选图片已不可用，请在封面设置中重新选择'

/** The ids of the user's own pictures with which the cover is ordered. */
export const picturesOfCover = ({ coverRecipe, coverImageAssets, coverDocument }: WorkflowState): string[] =>
  coverRecipe ? [...Object.values(coverImageAssets), coverDocument?.photo.source_asset_id].filter(isId) : []

/** The person comes from the video again: neither a picture of another one nor the last cover's person is used. */
export function withoutCoverPerson(state: WorkflowState): WorkflowState {
  const { coverDocument } = state
  const { source_asset_id: _, ...photo } = coverDocument?.photo ?? {}
  return { ...state, coverPhotoJobId: undefined, coverDocument: coverDocument && { ...coverDocument, photo } }
}

/** The words that the user has highlighted on the cover are about the last text; the rest of their look stays. */
export function withoutHighlights(state: WorkflowState): WorkflowState {
  const { coverDocument } = state
  if (!coverDocument) return state
  const edits = Object.entries(coverDocument.edits).map(([slot, edit]) => {
    const { highlight: _, ...look } = isRecord(edit) ? edit : {}
    return [slot, look]
  })
  return { ...state, coverDocument: { ...coverDocument, edits: Object.fromEntries(edits) } }
}

/** The data of a finished cover for the cover editor. */
export type CoverEditorDocument = PlainRecord & {
  version: 1
  canvas: { width: number; height: number }
  layers: readonly unknown[]
  content: CoverContent
  document?: unknown
}

export function coverEditorDocument({ cover_editor: editor }: PlainRecord): CoverEditorDocument | undefined {
  const fits =
    isRecord(editor) &&
    editor.version === 1 &&
    isRecord(editor.canvas) &&
    Number(editor.canvas.width) > 0 &&
    Array.isArray(editor.layers) &&
    Boolean(editor.content)
  return fits ? (editor as CoverEditorDocument) : undefined
}

/** The editor's document for a request, with only the effects of the photo. */
export function coverDocumentForRequest({
  document,
}: Pick<CoverEditorDocument, 'document'>): CoverDocument | undefined {
  const parsed = parseCoverDocument(document)
  const { blur, darken } = parsed?.photo ?? {}
  return parsed && { ...parsed, photo: { blur: blur === true, darken: darken === true } }
}

/** The settings that a cover was ordered with. `templates` are those of the cloud. */
export function coverOrderFields(snapshot: PlainRecord, templates: readonly StaticCoverTemplate[]) {
  const { cover_recipe: recipe, cover_photo_job_id: photoJob, template: style } = snapshot
  const template = templates.find(({ id }) => id === recipe)
  const made: Partial<WorkflowState> = recipe
    ? {
        coverRecipe: String(recipe),
        coverInputSchema: template && withoutPreviewUrl(template),
        coverAutomatic: snapshot.cover_automatic === true,
        coverContent: sanitizeCoverContent(snapshot.cover_content),
        coverDocument: parseCoverDocument(snapshot.cover_document),
        coverPhotoJobId: typeof photoJob === 'string' ? photoJob : undefined,
      }
    : { coverRecipe: '', coverStyle: Number(style), coverDocument: undefined, coverPhotoJobId: undefined }
  return {
    coverSource: normalizeCoverSource(snapshot.cover_source),
    coverImageAssets: sanitizeCoverImageAssets(snapshot.cover_image_assets),
    coverCandidateCount: snapshot.cover_candidate_count === 4 ? 4 : 1,
    ...made,
    ...coverResultFields(snapshot),
  } satisfies Partial<WorkflowState>
}

/** The final cover settings of a job whose texts or photo were chosen by the cloud. */
export function coverResultFields(snapshot: PlainRecord): Partial<WorkflowState> {
  const { cover_result_request: request, cover_smart: smart, cover_photo_binding: binding } = snapshot
  if (!isRecord(request) || !(smart === true || binding)) return {}
  const { cover_content: content, cover_document: document, cover_photo_job_id: job } = request
  return {
    coverContent: sanitizeCoverContent(content),
    coverDocument: parseCoverDocument(document),
    coverPhotoJobId: typeof job === 'string' ? job : undefined,
    coverAutomatic: false,
  }
}

/** The jobs of the other covers from the same order. */
export function candidateJobsOf(cover: WorkflowArtifact | undefined): string[] {
  const jobs = cover?.snapshot.cover_candidate_jobs
  return (Array.isArray(jobs) ? jobs : []).flatMap(job =>
    isRecord(job) && typeof job.job_id === 'string' ? job.job_id : [],
  )
}
