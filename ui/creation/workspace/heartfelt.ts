import { isRecord } from '#common/checks.ts'
import type { GenerationJob } from '#common/creation/jobs.ts'
import type { MediaAsset, MediaLink } from '#common/creation/media.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import {
  defaultHeartfeltOptions,
  type HeartfeltJobBody,
  type HeartfeltOptions,
  type HeartfeltOutput,
  heartfeltBodyFingerprint,
  heartfeltFingerprint,
  heartfeltJobOptions,
  isHeartfeltVideoOf,
  normalizeHeartfeltOptions,
} from '#common/heartfelt/options.ts'
import { withHeartfeltCopy, withLastCover } from '../model/workflow/heartfelt-words.ts'
import { invalidate } from '../model/workflow/invalidation.ts'
import type { WorkflowArtifact, WorkflowState } from '../model/workflow/state.ts'

/** Whether a job makes a video of this heartfelt project. */
export const isHeartfeltEffectsJob = (project: CreationProject, { kind, snapshot }: GenerationJob): boolean =>
  project.mode === 'heartfelt' &&
  kind === 'effects' &&
  snapshot.project_id === project.id &&
  typeof snapshot.reference_id === 'string' &&
  isRecord(snapshot.heartfelt_options)

function storedDraft({ draft }: Pick<CreationProject, 'draft'>): Partial<HeartfeltOptions> | undefined {
  const { heartfelt } = draft
  return isRecord(heartfelt) && Object.keys(heartfelt).length > 0 ? heartfelt : undefined
}

/** The draft of a heartfelt project, with defaults for missing fields. */
export const heartfeltDraftOf = (project: Pick<CreationProject, 'draft'>): HeartfeltOptions =>
  normalizeHeartfeltOptions({ ...defaultHeartfeltOptions(), ...storedDraft(project) })

/** The request that the draft would order, for comparison. */
const orderOf = (draft: HeartfeltOptions) => ({
  heartfelt_options: heartfeltJobOptions(draft),
  reference_id: draft.asset?.id,
  bgm_id: draft.musicId,
  bgm_volume: draft.volume,
  mute_source: !draft.keepSound,
})

/** Whether the job, which the draft knows as `knownAs`, matches its last order, or else the draft's settings. */
function isDraftsJob(
  stored: Partial<HeartfeltOptions>,
  draft: HeartfeltOptions,
  job: GenerationJob,
  knownAs: string,
): boolean {
  const made = heartfeltBodyFingerprint(job.snapshot)
  const { intent } = stored
  if (!intent) return heartfeltBodyFingerprint(orderOf(draft)) === made
  const isSame = intent.jobId === knownAs && heartfeltBodyFingerprint(intent.body ?? {}) === made
  // A retried job also belongs to a draft that was edited since: its film shows again once the text is back.
  const isRetried = job.id !== knownAs && job.snapshot.reference_id === draft.asset?.id
  return isSame && (isRetried || !intent.fingerprint || isHeartfeltVideoOf(draft, intent.fingerprint))
}

/**
 * The project with a heartfelt draft that resumes the job; its settings stay. `failedId`: the job that this one was ordered
 * again for.
 */
export function recoverHeartfeltIntent(
  project: CreationProject,
  job: GenerationJob,
  sourceAsset?: MediaAsset,
  failedId = job.id,
): CreationProject {
  if (!isHeartfeltEffectsJob(project, job)) return project
  const { snapshot } = job
  const { bgm_id, bgm_volume, mute_source, reference_id } = snapshot
  const sources = project.outputs.filter(({ role }) => role === 'source').map(({ asset }) => asset)
  const asset = [sourceAsset, project.source, ...sources].find(known => known?.id === reference_id) ?? undefined
  const options = heartfeltJobOptions({ ...defaultHeartfeltOptions(), ...(snapshot.heartfelt_options as object) })
  const stored = storedDraft(project)
  const draft: HeartfeltOptions = stored
    ? { ...defaultHeartfeltOptions(), ...stored }
    : {
        ...defaultHeartfeltOptions(),
        ...options,
        confirmedText: options.text,
        asset,
        musicId: typeof bgm_id === 'string' ? bgm_id : '',
        musicManual: true,
        volume: typeof bgm_volume === 'number' ? bgm_volume : 0.35,
        keepSound: mute_source === false,
      }
  if (stored && !isDraftsJob(stored, draft, job, failedId)) return project
  const { output, intent } = draft
  if (job.status === 'succeeded' && output?.jobId === job.id && output.assetId === job.artifact_id) return project

  const body = {
    kind: 'effects',
    project_id: project.id,
    source_revision: project.source_revision,
    reference_id,
    heartfelt_options: options,
    mute_source,
    ...(bgm_id ? { bgm_id, bgm_volume } : {}),
  } as HeartfeltJobBody
  const followed = {
    key: intent?.key ?? `recovered-${job.id}`,
    body: intent?.body ?? body,
    fingerprint: intent?.fingerprint ?? heartfeltFingerprint(draft),
    jobId: job.id,
    terminal: false,
  }
  const heartfelt = { ...normalizeHeartfeltOptions(draft), intent: followed }
  return { ...project, draft: { ...project.draft, heartfelt } }
}

/**
 * The finished video that was made with the clip and the settings that the draft has now. The project's source
 * doesn't count: an order that failed has already replaced it by its own clip.
 */
export function currentHeartfeltOutput(draft: HeartfeltOptions): HeartfeltOutput | undefined {
  const films = [draft.output, ...(draft.earlierOutputs ?? [])]
  return films.find(output => isHeartfeltVideoOf(draft, output?.fingerprint))
}

/** Whether the video that the draft describes is being made, or is made and has yet to arrive: it needs no other order. */
export function isHeartfeltUnderWay(project: Pick<CreationProject, 'draft'>): boolean {
  const draft = heartfeltDraftOf(project)
  const { jobId, terminal, fingerprint } = draft.intent ?? {}
  const isMade = currentHeartfeltOutput(draft) !== undefined
  return isMade || (jobId !== undefined && !terminal && isHeartfeltVideoOf(draft, fingerprint))
}

/** The draft without a finished video that the cloud has deleted, so that it can be ordered again. */
export function withoutHeartfeltOutput(draft: HeartfeltOptions, jobId: string): HeartfeltOptions {
  const { output, earlierOutputs } = draft
  return {
    ...draft,
    output: output?.jobId === jobId ? undefined : output,
    earlierOutputs: earlierOutputs?.filter(earlier => earlier.jobId !== jobId),
  }
}

/**
 * The workflow with a finished video to publish, and with that video's own cover. Without one, the last cover stays as a
 * start, unless it shows another clip.
 */
export function withHeartfeltVideo(state: WorkflowState, video: WorkflowArtifact, copy: string): WorkflowState {
  const next = withLastCover(withHeartfeltCopy(state, copy))
  const { video: before } = state.artifacts
  const cover = next.otherVideos?.[video.id]?.artifacts?.cover
  const isSameClip = !before || before.snapshot.reference_id === video.snapshot.reference_id
  const kept = cover || isSameClip ? next : invalidate(next, 'heartfeltClipReplaced')
  return {
    ...kept,
    creationMode: 'heartfelt',
    videoStale: false,
    artifacts: { ...kept.artifacts, ...(cover && { cover }), video: { ...video, label: '走心视频' } },
  }
}

/**
 * The job that tells what a heartfelt work's film was made from. The work's last one may have made a cover: then it is
 * that of the newest film.
 */
export async function heartfeltJobOf(
  { outputs }: CreationProject,
  lastId: string,
  jobById: (id: string) => Promise<GenerationJob>,
): Promise<GenerationJob> {
  const last = await jobById(lastId)
  if (last.kind !== 'cover') return last
  const [film] = outputs
    .filter(({ role, job_id }) => role === 'video' && job_id)
    .sort((a, b) => b.asset.created_at - a.asset.created_at)
  return film?.job_id ? jobById(film.job_id) : last
}

type RecoveryNeeds = {
  api: { media(id: string): Promise<MediaLink> }
  recoverHeartfeltIntent: typeof recoverHeartfeltIntent
  /** The project with its draft as it is on this machine. */
  withDraft(project: CreationProject): CreationProject
}

/** Makes a reopened or retried heartfelt project resume its job. */
export function heartfeltRecovery({ api, recoverHeartfeltIntent, withDraft }: RecoveryNeeds) {
  /** The source video of the job. The cloud is asked for it only when the draft has to be rebuilt. */
  async function sourceOf({ source, outputs, draft }: CreationProject, id: string): Promise<MediaAsset | undefined> {
    const sources = [source, ...outputs.filter(({ role }) => role === 'source').map(({ asset }) => asset)]
    const known = sources.find(asset => asset?.id === id)
    if (known || Object.keys(draft.heartfelt ?? {}).length > 0) return known ?? undefined
    // After a failure the user chooses the video again.
    return (await api.media(id).catch(() => undefined))?.asset
  }

  /** Fetches what is needed, and returns a function that builds the project from the draft at the moment of the call. */
  return async (project: CreationProject, job?: GenerationJob, failedId?: string): Promise<() => CreationProject> => {
    if (!job || !isHeartfeltEffectsJob(project, job)) return () => withDraft(project)
    const source = await sourceOf(withDraft(project), String(job.snapshot.reference_id))
    return () => recoverHeartfeltIntent(withDraft(project), job, source, failedId)
  }
}
