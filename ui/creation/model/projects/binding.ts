import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { timeText } from '../workflow/artifacts.ts'
import { invalidateEffects } from '../workflow/effects.ts'
import { invalidate } from '../workflow/invalidation.ts'
import type { ArtifactKind, Artifacts, WorkflowArtifact, WorkflowState } from '../workflow/state.ts'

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
  // A replica's form tells the model how to copy the reference, not what the video is about.
  const form = mode === 'motion' || mode === 'omni' ? {} : recordOf(draft.form)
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

/** The project's source as the workflow holds it, as long as the cloud has it. */
function sourceArtifacts(project: CreationProject): Artifacts {
  const { id, source_revision, source } = project
  if (!source || source.available === false) return {}
  const kind = boundKind(project)
  const artifact: WorkflowArtifact = {
    ...{ id: source.id, kind, label: source.name, demo: false, downloadable: true },
    createdAt: timeText(source.created_at),
    ...(source.expires_at && { expiresAt: source.expires_at }),
    duration: source.duration,
    snapshot: { reference_id: source.id, project_id: id, source_revision },
  }
  return { [kind]: artifact }
}

/**
 * Whether the user has put the project's digital human away, for another voice or another person, and is on the way to
 * a new one. The old one stays the project's source until then; it doesn't fit what was made and ordered since.
 */
const hasLeftSource = ({ projectId, sourceRevision, artifacts }: WorkflowState, project: CreationProject) =>
  project.mode === 'digital' &&
  projectId === project.id &&
  sourceRevision === project.source_revision &&
  artifacts.avatar === undefined

const holdsOtherSource = (state: WorkflowState, project: CreationProject) =>
  !hasLeftSource(state, project) &&
  (project.source?.available === false ||
    state.artifacts[boundKind(project)]?.id !== project.source?.id ||
    state.sourceRevision !== project.source_revision)

/** The project can switch its sound off; where the account's default settings did, binding doesn't bring it back. */
const isMuted = ({ automaticDefaultsApplied, sourceMuted }: WorkflowState, project: CreationProject) =>
  projectSourceMuted(project) || (automaticDefaultsApplied && sourceMuted)

/** Whether the project has moved on since the workflow was bound to it. */
export const projectNeedsMerge = (state: WorkflowState, project: CreationProject) =>
  state.projectId !== project.id || holdsOtherSource(state, project) || state.sourceMuted !== isMuted(state, project)

/** Binds the workflow to a project: what was made from another source goes. */
export function mergeProjectIntoWorkflow(state: WorkflowState, project: CreationProject): WorkflowState {
  const { id: projectId, mode: creationMode, source_revision: sourceRevision } = project
  const isDigital = creationMode === 'digital'
  // A finished heartfelt video stays: its draft tells whether it still fits, and an order that fails costs nothing.
  const isJudgedByDraft = creationMode === 'heartfelt' && state.projectId === projectId
  const changed = !isJudgedByDraft && holdsOtherSource(state, project)
  const base = changed
    ? invalidate(state, isDigital ? 'digitalProjectSourceChanged' : 'projectSourceChanged')
    : { ...state }
  const bound = {
    ...base,
    ...{ projectId, creationMode, sourceRevision, sourceMuted: isMuted(state, project) },
    ...(!isDigital && { copy: titleSourceText(project) }),
    artifacts: { ...base.artifacts, ...(!hasLeftSource(state, project) && sourceArtifacts(project)) },
  }
  return isJudgedByDraft ? bound : invalidateEffects(state, bound)
}

/** The workflow as it begins with a video that was just made the project's source. */
export const beginFromSource = (
  state: WorkflowState,
  project: CreationProject,
  { copy, muted, url }: { copy: string; muted: boolean; url?: string },
): WorkflowState => ({
  ...state,
  ...{ projectId: project.id, creationMode: project.mode, sourceRevision: project.source_revision },
  ...{ copy, title: '', sourceMuted: muted },
  artifacts: Object.fromEntries(
    Object.entries(sourceArtifacts(project)).map(([kind, artifact]) => [kind, { ...artifact, dataUrl: url }]),
  ),
  ...{ pipConfig: undefined, pipTimelineJobId: undefined, pipTimelineSourceId: undefined },
})
