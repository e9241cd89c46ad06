import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { CreationProject, ProjectOutput } from '#common/creation/projects.ts'
import { videoIntentOf } from '../form/intents.ts'
import { filmedIdea } from '../form/prompts.ts'
import { invalidateEffects } from '../workflow/effects.ts'
import { invalidate } from '../workflow/invalidation.ts'
import { exchangePackaging, packagedSources } from '../workflow/other-videos.ts'
import { separateSounds, switchSound } from '../workflow/source-sound.ts'
import {
  type ArtifactKind,
  type Artifacts,
  furtherResults,
  type PendingJobs,
  timeText,
  type WorkflowArtifact,
  type WorkflowState,
} from '../workflow/state.ts'

const recordOf = (value: unknown): PlainRecord => (isRecord(value) ? value : {})
const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** The confirmed remix, if it is the project's source. */
export function confirmedRemix({ draft, source }: CreationProject): PlainRecord | undefined {
  const remix = draft.remixConfirmed
  return isRecord(remix) && source !== null && remix.assetId === source.id ? remix : undefined
}

/** Whether the source's own sound is switched off in a project of filmed footage. */
export const projectSourceMuted = (project: CreationProject) =>
  project.mode === 'live' && !confirmedRemix(project) && project.draft.keepSound === false

/** The prompt of the source's own order, as long as that is the project's last one. */
function orderedPrompt(project: CreationProject): string | undefined {
  const order = videoIntentOf(project)
  const made = project.outputs.find(({ role, asset }) => role === 'source' && asset.id === project.source?.id)
  return order?.jobId !== undefined && made?.job_id === order.jobId ? order.body.prompt : undefined
}

/** The text that titles are generated from, for projects whose mode has no copy. */
export function titleSourceText(project: CreationProject): string {
  const { mode, draft, source } = project
  if (mode === 'heartfelt') return textOf(recordOf(draft.heartfelt).text)
  const written = recordOf(draft.titleSourceCopy)
  if (source && written.sourceId === source.id && typeof written.text === 'string') return written.text
  // The form of a replica is skipped: it describes how to copy the reference, not the content.
  const form = mode === 'motion' || mode === 'omni' ? {} : recordOf(draft.form)
  const brief = recordOf(form.commerce)
  const candidates = [
    confirmedRemix(project)?.text,
    brief.speechEnabled === true ? brief.speechText : brief.description,
    form.speechText,
    filmedIdea(form, orderedPrompt(project)),
  ]
  return candidates.map(textOf).find(text => text !== '') ?? ''
}

/**
 * The project with the digital human that its workflow goes on with. The cloud makes every new one the project's source,
 * even if the user has stopped waiting for it: taken over unasked, it would put away the film of the earlier one.
 */
export function withFollowedSource(
  { artifacts, pendingJobs, leftAvatars }: WorkflowState,
  project: CreationProject,
): CreationProject {
  const outputOf = (id?: string) => project.outputs.find(({ role, asset }) => role === 'source' && asset.id === id)
  const job = outputOf(project.source?.id)?.job_id
  const followed = outputOf(artifacts.avatar?.id)
  const isLeft = job && job !== pendingJobs.avatar && leftAvatars?.includes(job)
  return followed && isLeft ? { ...project, source: followed.asset } : project
}

/** The artifact kind of the project's source in the workflow. */
const boundKind = ({ mode }: CreationProject): ArtifactKind => (mode === 'digital' ? 'avatar' : 'source')

/** The project's source as an artifact, also after the cloud has deleted it. Of `held`, it keeps how it was made. */
function sourceArtifacts(project: CreationProject, held: Artifacts): Artifacts {
  const { id, source_revision, source } = project
  if (!source) return {}
  const kind = boundKind(project)
  const made = held[kind]?.id === source.id ? held[kind].snapshot : {}
  const expiresAt = source.available === false ? 0 : source.expires_at
  const artifact: WorkflowArtifact = {
    id: source.id,
    kind,
    label: source.name,
    demo: false,
    downloadable: true,
    createdAt: timeText(source.created_at),
    ...(typeof expiresAt === 'number' && { expiresAt }),
    duration: source.duration,
    snapshot: { ...made, reference_id: source.id, project_id: id, source_revision },
  }
  return { [kind]: artifact }
}

/**
 * Whether the user has dropped the project's digital human by choosing another voice or person. Until a new one is made
 * the old one stays the project's source, but it must not come back into the workflow.
 */
const hasLeftSource = ({ projectId, sourceRevision, artifacts }: WorkflowState, project: CreationProject) =>
  project.mode === 'digital' &&
  projectId === project.id &&
  sourceRevision === project.source_revision &&
  artifacts.avatar === undefined

/** Compares the source's id, not the project's revision: that grows whenever the user switches between videos. */
const holdsOtherSource = (state: WorkflowState, project: CreationProject) =>
  !hasLeftSource(state, project) && state.artifacts[boundKind(project)]?.id !== project.source?.id

/**
 * The job that has made the project's new source while the program was closed. It is awaited further: only its result
 * tells what is said in the video.
 */
function jobOfSource({ pendingJobs }: WorkflowState, { source, outputs }: CreationProject): PendingJobs {
  const { avatar } = pendingJobs
  const isIt = ({ role, job_id, asset }: ProjectOutput) =>
    role === 'source' && job_id === avatar && asset.id === source?.id
  return avatar && source?.available !== false && outputs.some(isIt) ? { avatar } : {}
}

/** Whether a project's source is new here. Heartfelt projects find their videos by themselves. */
const isNewHere = (state: WorkflowState, { mode, source }: CreationProject) =>
  mode !== 'heartfelt' && source !== null && !packagedSources(state).includes(source.id)

/** Whether the project has changed since it was merged into the workflow. */
export const projectNeedsMerge = (state: WorkflowState, project: CreationProject) =>
  state.projectId !== project.id ||
  state.sourceRevision !== project.source_revision ||
  holdsOtherSource(state, withFollowedSource(state, project)) ||
  state.sourceMuted !== projectSourceMuted(project)

/** Merges a project into the workflow. Results of another source are put away, and come back with that source. */
export function mergeProjectIntoWorkflow(stored: WorkflowState, found: CreationProject): WorkflowState {
  const project = withFollowedSource(stored, found)
  const { id: projectId, mode: creationMode, source_revision: sourceRevision } = project
  const isMuted = projectSourceMuted(project)
  const state = separateSounds(stored, isMuted)
  const isDigital = creationMode === 'digital'
  // A finished heartfelt video is kept here: `useHeartfeltOutputSync` decides whether it is stale.
  const isJudgedByDraft = creationMode === 'heartfelt' && state.projectId === projectId
  const changed = !isJudgedByDraft && holdsOtherSource(state, project)
  const base = changed
    ? {
        ...invalidate(state, isDigital ? 'digitalProjectSourceChanged' : 'projectSourceChanged'),
        pendingJobs: jobOfSource(state, project),
      }
    : state
  const bound = {
    ...base,
    ...(changed && { unsought: isNewHere(state, project) ? furtherResults : undefined }),
    projectId,
    creationMode,
    sourceRevision,
    // That of a heartfelt project is its video's, not what is being typed.
    ...(!isDigital && !isJudgedByDraft && { copy: titleSourceText(project) }),
    artifacts: { ...base.artifacts, ...(!hasLeftSource(state, project) && sourceArtifacts(project, state.artifacts)) },
  }
  if (isJudgedByDraft) return bound
  const merged = invalidateEffects(state, bound)
  const isExchanged = !isDigital && changed && state.projectId === projectId
  return switchSound(isExchanged ? separateSounds(exchangePackaging(state, merged), isMuted) : merged, isMuted)
}

/** Whether the project has a stored copy for its current source, which means that the source was packaged before. */
export const hasCopyOfSource = ({ draft, source }: CreationProject) =>
  source !== null && recordOf(draft.titleSourceCopy).sourceId === source.id
