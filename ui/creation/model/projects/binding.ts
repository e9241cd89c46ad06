import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { invalidateEffects } from '../workflow/effects.ts'
import { invalidate } from '../workflow/invalidation.ts'
import { exchangePackaging } from '../workflow/other-videos.ts'
import {
  type ArtifactKind,
  type Artifacts,
  timeText,
  type WorkflowArtifact,
  type WorkflowState,
} from '../workflow/state.ts'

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
    id: source.id,
    kind,
    label: source.name,
    demo: false,
    downloadable: true,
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

/** The video decides, not the project's revision: that grows with every look at another version. */
const holdsOtherSource = (state: WorkflowState, project: CreationProject) =>
  !hasLeftSource(state, project) &&
  (project.source?.available === false || state.artifacts[boundKind(project)]?.id !== project.source?.id)

/** The project can switch its sound off; where the account's default settings did, binding doesn't bring it back. */
const isMuted = ({ automaticDefaultsApplied, sourceMuted }: WorkflowState, project: CreationProject) =>
  projectSourceMuted(project) || (automaticDefaultsApplied && sourceMuted)

/** Whether the project has moved on since the workflow was bound to it. */
export const projectNeedsMerge = (state: WorkflowState, project: CreationProject) =>
  state.projectId !== project.id ||
  state.sourceRevision !== project.source_revision ||
  holdsOtherSource(state, project) ||
  state.sourceMuted !== isMuted(state, project)

/** Binds the workflow to a project: what was made from another source goes, and comes back with that source. */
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
    projectId,
    creationMode,
    sourceRevision,
    sourceMuted: isMuted(state, project),
    ...(!isDigital && { copy: titleSourceText(project) }),
    artifacts: { ...base.artifacts, ...(!hasLeftSource(state, project) && sourceArtifacts(project)) },
  }
  if (isJudgedByDraft) return bound
  const merged = invalidateEffects(state, bound)
  if (isDigital || !changed || state.projectId !== projectId) return merged
  const exchanged = exchangePackaging(state, merged)
  // The project may have switched its sound off or on since.
  return invalidateEffects(exchanged, { ...exchanged, sourceMuted: isMuted(exchanged, project) })
}

/** Whether the project keeps a copy for its present source: the user has been in packaging with it. */
export const hasCopyOfSource = ({ draft, source }: CreationProject) =>
  source !== null && recordOf(draft.titleSourceCopy).sourceId === source.id
