import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { MediaAsset } from '#common/creation/media.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { timeText } from '../workflow/artifacts.ts'
import { invalidateEffects } from '../workflow/effects.ts'
import { invalidate } from '../workflow/invalidation.ts'
import type { ArtifactKind, WorkflowArtifact, WorkflowState } from '../workflow/state.ts'

const recordOf = (value: unknown): PlainRecord => (isRecord(value) ? value : {})
const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** The remix that the user has confirmed, as long as it is the project's source. */
export function confirmedRemix({ draft, source }: CreationProject): PlainRecord | undefined {
  const remix = draft.remixConfirmed
  return isRecord(remix) && source !== null && remix.assetId === source.id ? remix : undefined
}

/** Whether a project of filmed footage goes on without its own sound. */
export const projectSourceMuted = (project: CreationProject) =>
  project.mode === 'live' && !confirmedRemix(project) && project.draft.keepSound === false

/** The copy that stands for a project whose mode has none of its own: titles are written from it. */
export function titleSourceText(project: CreationProject): string {
  const { mode, draft, source } = project
  if (mode === 'heartfelt') return textOf(recordOf(draft.heartfelt).text)
  const written = recordOf(draft.titleSourceCopy)
  if (source && written.sourceId === source.id && typeof written.text === 'string') return written.text
  const form = recordOf(draft.form)
  const brief = recordOf(form.commerce)
  const candidates = [
    confirmedRemix(project)?.text,
    brief.speechEnabled === true ? brief.speechText : brief.description,
    form.speechText,
    form.intent,
    form.prompt,
  ]
  return candidates.map(textOf).find(text => text !== '') ?? ''
}

/** Under which kind the workflow holds the project's source. */
const boundKind = ({ mode }: CreationProject): ArtifactKind => (mode === 'digital' ? 'avatar' : 'source')

const sourceArtifact = (project: CreationProject, source: MediaAsset): WorkflowArtifact => ({
  ...{ id: source.id, kind: boundKind(project), label: source.name, demo: false, downloadable: true },
  createdAt: timeText(source.created_at),
  ...(source.expires_at && { expiresAt: source.expires_at }),
  duration: source.duration,
  snapshot: { reference_id: source.id, project_id: project.id, source_revision: project.source_revision },
})

const holdsOtherSource = ({ artifacts, sourceRevision }: WorkflowState, project: CreationProject) =>
  project.source?.available === false ||
  artifacts[boundKind(project)]?.id !== project.source?.id ||
  sourceRevision !== project.source_revision

/** The project can switch its sound off; where the account's default settings did, binding doesn't bring it back. */
const isMuted = ({ automaticDefaultsApplied, sourceMuted }: WorkflowState, project: CreationProject) =>
  projectSourceMuted(project) || (automaticDefaultsApplied && sourceMuted)

/** Whether the project has moved on since the workflow was bound to it. */
export const projectNeedsMerge = (state: WorkflowState, project: CreationProject) =>
  state.projectId !== project.id || holdsOtherSource(state, project) || state.sourceMuted !== isMuted(state, project)

/** Binds the workflow to a project: what was made from another source goes. */
export function mergeProjectIntoWorkflow(state: WorkflowState, project: CreationProject): WorkflowState {
  const { id: projectId, mode: creationMode, source_revision: sourceRevision, source } = project
  const isDigital = creationMode === 'digital'
  const changed = holdsOtherSource(state, project)
  const base = changed
    ? invalidate(state, isDigital ? 'digitalProjectSourceChanged' : 'projectSourceChanged')
    : { ...state }
  const usable = source && source.available !== false ? source : undefined
  return invalidateEffects(state, {
    ...base,
    ...{ projectId, creationMode, sourceRevision, sourceMuted: isMuted(state, project) },
    ...(!isDigital && { copy: titleSourceText(project) }),
    artifacts: { ...base.artifacts, ...(usable && { [boundKind(project)]: sourceArtifact(project, usable) }) },
  })
}
