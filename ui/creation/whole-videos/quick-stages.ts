import type { SnapshotSource } from '#common/account.ts'
import { failedAnswer } from '#common/cloud/exchange.ts'
import type { GenerationJob, GenerationKind, GenerationRequest, JobProgress } from '#common/creation/jobs.ts'
import { hasExpired, type MediaLink } from '#common/creation/media.ts'
import { statusOf } from '#common/failure.ts'
import { createSendOnce, type SendOutcome } from '#common/send-once.ts'
import { follow } from '#common/waiting.ts'
import { avatarJobBody, coverJobBody, effectsJobBody, voiceJobBody } from '../model/requests/bodies.ts'
import { quickUnreachable } from '../model/requests/progress.ts'
import type { QuickVideoRun } from '../model/requests/quick-video.ts'
import { isAccountChangeError, jobFailureMessage, settlementOf } from '../model/requests/settling.ts'
import { jobMatchesRequest } from '../model/templates/standard-requests.ts'
import type { SpeechCapabilityState } from '../model/voice/profiles.ts'
import { artifactFromMedia, projectRef, resultKinds, type WorkflowState } from '../model/workflow/state.ts'
import { isPassing } from './outcome.ts'
import { accountChanged, isQuickVideoStop, QuickVideoConflict, QuickVideoWaiting } from './quick-stops.ts'

export type JobStage = Exclude<GenerationKind, 'outfit'>

export type QuickStageNeeds = {
  snapshot: SnapshotSource
  speech(): SpeechCapabilityState
  create(body: GenerationRequest, key: string): Promise<GenerationJob>
  job(id: string): Promise<GenerationJob>
  media(id: string): Promise<MediaLink>
  /** Has a picture fetched again that was made and then lost on its way. */
  recoverPicture(jobId: string): Promise<unknown>
}

/** A run as its stages hold it. Each of these fails when the run may not go on. */
export type RunHand = {
  run(): QuickVideoRun
  guard(): void
  /** Stores a change of the run and lays it over the workflow. */
  keep(change: Partial<QuickVideoRun>): Promise<void>
  report(message: string, progress?: JobProgress): void
  signal: AbortSignal
}

const bodies: Record<JobStage, (state: WorkflowState, speech: SpeechCapabilityState) => GenerationRequest> = {
  voice: (state, speech) => ({ ...voiceJobBody(state, speech), ...projectRef(state) }),
  avatar: state => {
    if (!state.artifacts.audio) throw new QuickVideoConflict('配音结果不可用')
    return { ...avatarJobBody(state), ...projectRef(state) }
  },
  effects: state => effectsJobBody(state),
  cover: coverJobBody,
}

const mediaKinds: Record<JobStage, string> = { voice: 'audio', avatar: 'video', effects: 'video', cover: 'cover' }

/** The answer of an order that has one; every other outcome stops the run in its own way. */
function settled<Answer>(outcome: SendOutcome<Answer>): Answer {
  switch (outcome.state) {
    case 'done':
      return outcome.value
    case 'refused':
      throw new Error(outcome.error.message)
    case 'changed':
      throw accountChanged()
    case 'unclear':
      throw isAccountChangeError(outcome.error)
        ? accountChanged()
        : new QuickVideoWaiting('任务提交结果尚未确认，重新打开一键配置可继续核对同一请求')
  }
}

/** Orders a stage, or sends an order whose answer was lost again as it was. Answers with the id of its job. */
async function order(stage: JobStage, hand: RunHand, { snapshot, speech, create }: QuickStageNeeds): Promise<string> {
  const { run, keep } = hand
  const ordered = run().jobs[stage]
  if (ordered) return ordered
  hand.report('正在提交生成任务')
  const key = `${run().id}-${stage}`
  const request = () => run().requests?.[stage]
  const { input, artifacts, title } = run()
  const body = request() ?? bodies[stage]({ ...input, artifacts, title }, speech())
  const orders = createSendOnce<GenerationJob>({
    snapshot,
    newKey: () => key,
    store: {
      read: async () => (request() ? { key, body: JSON.stringify(request()), at: 0 } : null),
      write: (_, entry) => keep({ requests: { ...run().requests, [stage]: JSON.parse(entry.body) } }),
      // What was ordered is known by its job from now on; what was refused is built anew.
      remove: async () => {
        if (!run().jobs[stage]) await keep({ requests: { ...run().requests, [stage]: undefined } })
      },
    },
    send: (sent, sentKey) => create(sent as GenerationRequest, sentKey).catch(failedAnswer),
    settles: (error, resent) => (resent ? 'unclear' : settlementOf('generation', error)),
    keep(job) {
      hand.guard()
      if (!job?.id || !jobMatchesRequest(job, body, stage))
        throw new QuickVideoWaiting('任务提交结果不完整，请继续核对同一请求')
      return keep({ jobs: { ...run().jobs, [stage]: job.id } })
    },
  })
  return settled(await orders.send(stage, body)).id
}

/** The result of the stage's job, or nothing while it is being made. */
async function resultOf(stage: JobStage, job: GenerationJob, hand: RunHand, needs: QuickStageNeeds) {
  const { jobs, requests } = hand.run()
  const request = requests?.[stage]
  if (job?.id !== jobs[stage] || (request && !jobMatchesRequest(job, request, stage)))
    throw new QuickVideoConflict('生成任务与当前阶段不一致')
  hand.report(job.status === 'queued' ? '等待生成…' : '正在生成…', job.progress)
  if (job.status === 'cancelled') throw new QuickVideoConflict('任务已取消')
  // It may have made something after all: the same job is asked about again, no other one is paid for.
  if (job.error === 'PROVIDER_SUBMISSION_UNKNOWN') throw new QuickVideoWaiting(jobFailureMessage(job))
  if (job.status === 'failed') throw new QuickVideoConflict('生成失败，请重试')
  if (job.status !== 'succeeded') return undefined
  if (!job.artifact_id) throw new QuickVideoConflict('生成任务缺少成品')

  const link = await needs.media(job.artifact_id)
  hand.guard()
  const { asset, url, expires_at = asset.expires_at } = link
  if (asset.id !== job.artifact_id || asset.kind !== mediaKinds[stage] || !url || hasExpired(expires_at))
    throw new QuickVideoConflict('生成素材不可用或已过期')
  return artifactFromMedia(resultKinds[stage], link, job.snapshot)
}

/** Makes the result of a stage and adds it to the run. */
export async function makeStage(stage: JobStage, hand: RunHand, needs: QuickStageNeeds): Promise<void> {
  const id = await order(stage, hand, needs)

  /** Waits trouble out that says nothing about the job. */
  function trouble(error: unknown): undefined {
    if (isQuickVideoStop(error)) throw error
    if (isAccountChangeError(error)) throw accountChanged()
    if (isPassing(error)) hand.report(quickUnreachable)
    else throw statusOf(error) >= 400 ? error : new QuickVideoWaiting('生成任务查询中断，请继续核对同一任务')
  }
  let mayRecover = stage === 'cover'
  async function look() {
    hand.guard()
    const job = await needs.job(id)
    hand.guard()
    if (!mayRecover || job?.error !== 'IMAGE_DOWNLOAD_FAILED') return resultOf(stage, job, hand, needs)
    // The cover is made and paid for.
    await needs.recoverPicture(id)
    mayRecover = false
    return undefined
  }
  const read = () => look().catch(trouble)
  const result = await follow({ read, ended: made => made !== undefined, everyMs: 3000, signal: hand.signal })
  if (!result) return

  const { input, artifacts } = hand.run()
  const revision = stage === 'avatar' ? result.snapshot.confirmed_source_revision : undefined
  await hand.keep({
    artifacts: { ...artifacts, [result.kind]: result },
    ...(typeof revision === 'number' && { input: { ...input, sourceRevision: revision } }),
  })
}
