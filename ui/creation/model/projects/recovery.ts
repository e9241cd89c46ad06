import { isHash, isRecord, type PlainRecord } from '#common/checks.ts'
import type { GenerationJob, GenerationRequest } from '#common/creation/jobs.ts'
import { isInCloud } from '#common/creation/media.ts'
import type { CreationProject, ProjectOutput } from '#common/creation/projects.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { avatarJobBody, coverJobBody, effectsJobBody } from '../requests/bodies.ts'
import { sameCoverRequest } from '../templates/cover-requests.ts'
import { standardManifest } from '../templates/standard-requests.ts'
import { projectRef, type WorkflowState } from '../workflow/state.ts'

type Finished = {
  project: CreationProject
  state: WorkflowState
  output: ProjectOutput
  job: GenerationJob
}
/** `request`: what the workflow would order now. */
type Candidate = Finished & { request: GenerationRequest }

/** Whether the workflow lacks this output of its project, which the job has made. */
export function isLost({ project, state, output, job }: Finished, role: 'video' | 'cover'): boolean {
  const { asset } = output
  return (
    state.projectId === project.id &&
    state.sourceRevision === project.source_revision &&
    state.pendingJobs[role === 'video' ? 'effects' : 'cover'] === undefined &&
    state.artifacts[role] === undefined &&
    output.role === role &&
    asset.kind === role &&
    isInCloud(asset) &&
    output.job_id === job.id &&
    job.status === 'succeeded' &&
    job.artifact_id === asset.id &&
    isRecord(job.snapshot) &&
    job.snapshot.project_id === project.id
  )
}

/**
 * Whether the workflow lacks this output and the job made it from the same video. The revision in the job's request is
 * ignored: it grows whenever the user switches between videos.
 */
function belongs(candidate: Candidate, role: 'video' | 'cover', subject?: string) {
  const { project, job, request } = candidate
  return (
    subject !== undefined &&
    isLost(candidate, role) &&
    request.project_id === project.id &&
    [request, job.snapshot].every(({ reference_id }) => reference_id === subject)
  )
}

/** The steps whose jobs are recognised by what they were ordered with. */
export type RecognisedStep = 'avatar' | 'effects' | 'cover'

/** The request that the workflow would order now; undefined when settings are missing. */
export function orderOf(step: RecognisedStep, state: WorkflowState, remix = false): GenerationRequest | undefined {
  try {
    if (step === 'avatar') return { ...projectRef(state), ...avatarJobBody(state) }
    // `now` is 0: a timeline that has expired since was valid when the video was ordered.
    return step === 'cover' ? coverJobBody(state) : effectsJobBody(state, remix, 0)
  } catch {
    return undefined
  }
}

/** The fields that are compared between a request and a job's snapshot. */
const avatarSnapshotKeys = ['audio_id', 'trim_pauses', 'beauty', 'avatar_prompt', 'avatar_resolution']
const effectsSnapshotKeys = [
  ...['portrait_config', 'mute_source', 'big_text', 'remix', 'style', 'custom_style_id', 'grade', 'pip'],
  ...['bgm_id', 'bgm_volume', 'packaging_template', 'packaging_inputs'],
]

/** The music settings with the defaults of a template's package. */
const packageMusic = ({ bgm_id, bgm_volume = 0.12, music_enabled = Boolean(bgm_id) }: PlainRecord) => ({
  bgm_id,
  bgm_volume,
  music_enabled,
})

function madeByPackage(request: PlainRecord, snapshot: PlainRecord): boolean {
  const manifest = standardManifest(snapshot)
  const { expected_sha256: hash, portrait_config: portrait } = request
  return (
    manifest?.template_id === request.packaging_template &&
    isHash(hash) &&
    hash === manifest?.content_sha256 &&
    hash === snapshot.expected_sha256 &&
    deepEqual(portrait, snapshot.portrait_config) &&
    deepEqual(packageMusic(request), {
      bgm_id: snapshot.bgm_id,
      bgm_volume: snapshot.bgm_volume,
      music_enabled: snapshot.music_enabled,
    })
  )
}

/** Whether a job was ordered with the settings of this request. */
function hasSettingsOf(request: GenerationRequest, { kind, snapshot }: GenerationJob): boolean {
  if (kind === 'standard_packaging') return request.kind === 'effects' && madeByPackage(request, snapshot)
  if (kind !== request.kind) return false
  if (kind === 'cover') return sameCoverRequest(request, snapshot)
  const keys = kind === 'avatar' ? avatarSnapshotKeys : effectsSnapshotKeys
  return keys.every(key => deepEqual(request[key], snapshot[key]))
}

/** Whether a job makes what this request would: the same settings for the same project and video. */
export const isOrderedAs = (request: GenerationRequest, job: GenerationJob): boolean =>
  job.snapshot.project_id === request.project_id &&
  job.snapshot.reference_id === request.reference_id &&
  hasSettingsOf(request, job)

/**
 * Whether a finished video of the project matches the current request of the workflow. Picked materials have a local id
 * and one of the cloud: request and snapshot must both use the same kind.
 */
export const canRecoverVideoOutput = (candidate: Candidate): boolean =>
  candidate.request.kind === 'effects' &&
  belongs(candidate, 'video', candidate.project.source?.id) &&
  hasSettingsOf(candidate.request, candidate.job)

/** The same for a cover. */
export function canRecoverCoverOutput(candidate: Candidate): boolean {
  const { project, state, job, request } = candidate
  const subject = project.mode === 'heartfelt' ? state.artifacts.video?.id : project.source?.id
  return request.kind === 'cover' && belongs(candidate, 'cover', subject) && hasSettingsOf(request, job)
}
