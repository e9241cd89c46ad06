import type { SnapshotSource } from '#common/account.ts'
import { isRecord } from '#common/checks.ts'
import { failedAnswer } from '#common/cloud/exchange.ts'
import type { GenerationJob, GenerationKind, GenerationRequest, JobProgress } from '#common/creation/jobs.ts'
import type { MediaLink } from '#common/creation/media.ts'
import { cleanBridgeError, Failure, statusOf } from '#common/failure.ts'
import { createSendOnce, memoryPendingStore, type SendOutcome } from '#common/send-once.ts'
import { follow } from '#common/waiting.ts'
import { avatarJobBody, coverJobBody, effectsJobBody, voiceJobBody } from '../model/requests/bodies.ts'
import { quickUnreachable } from '../model/requests/progress.ts'
import { type QuickVideoRun, runKey } from '../model/requests/quick-video-run.ts'
import {
  isAccountChangeError,
  isPassing,
  isRefusal,
  jobFailureMessage,
  refusalWatch,
  settlementOf,
  settling,
} from '../model/requests/settling.ts'
import { jobMatchesRequest } from '../model/templates/standard-requests.ts'
import type { SpeechCapabilityState } from '../model/voice/profiles.ts'
import { artifactFromMedia, projectRef, resultKinds, type WorkflowState } from '../model/workflow/state.ts'

/** The run is disposed, with its project or the program: it is stored and resumes at the next start. */
export class QuickVideoStopped extends Error {}
/** The outcome of an order is unknown: the run can resume with the same order later. */
export class QuickVideoWaiting extends Error {}
/** Nothing waits for the run any more: it resumes only when the user asks for its outcome. */
export class QuickVideoLeft extends QuickVideoWaiting {}
/** The run has failed: the user has changed its settings, or a step has no result. */
export class QuickVideoConflict extends Error {}
/** The user has changed the settings of the run. */
export class QuickVideoOutdated extends QuickVideoConflict {}

const kinds = [QuickVideoStopped, QuickVideoWaiting, QuickVideoConflict]
const isQuickVideoStop = (error: unknown) => kinds.some(Kind => error instanceof Kind)

const accountChanged = () => new QuickVideoWaiting('登录状态已变化，请重新登录原账号后继续核对同一请求')

export type JobStage = Exclude<GenerationKind, 'outfit'>

export type QuickStageNeeds = {
  snapshot: SnapshotSource
  speech(): SpeechCapabilityState
  create(body: GenerationRequest, key: string): Promise<GenerationJob>
  job(id: string): Promise<GenerationJob>
  media(id: string): Promise<MediaLink>
  /** Has the cloud download a generated picture again. */
  recoverPicture(jobId: string): Promise<unknown>
}

/** Access of the stages to their run. Every method except `run` throws when the run has to stop. */
export type RunHandle = {
  run(): QuickVideoRun
  guard(): void
  /** Stores a change of the run and merges it into the workflow. */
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

/** The answer of a successful order; any other outcome throws what stops the run. */
function settled<Answer>(outcome: SendOutcome<Answer>): Answer {
  switch (outcome.state) {
    case 'done':
      return outcome.value
    case 'refused':
      throw new Failure(outcome.error.message, { status: outcome.error.status })
    case 'changed':
      throw accountChanged()
    case 'unclear':
      throw isAccountChangeError(outcome.error)
        ? accountChanged()
        : new QuickVideoWaiting('任务提交结果尚未确认，重新打开一键配置可继续核对同一请求')
  }
}

/** Orders a stage, or resends an order whose answer was lost. Returns the id of its job. */
async function order(
  stage: JobStage,
  handle: RunHandle,
  { snapshot, speech, create }: QuickStageNeeds,
): Promise<string> {
  const { run, keep } = handle
  const ordered = run().jobs[stage]
  if (ordered) return ordered
  handle.report('正在提交生成任务')
  const key = runKey(run(), stage)
  const request = () => run().requests?.[stage]
  const { input, artifacts, title } = run()
  const body = request() ?? bodies[stage]({ ...input, artifacts, title }, speech())
  const orders = createSendOnce<GenerationJob>({
    snapshot,
    newKey: () => key,
    store: {
      read: async () => (request() ? { key, body: JSON.stringify(request()), at: 0 } : null),
      write: (_, entry) => keep({ requests: { ...run().requests, [stage]: JSON.parse(entry.body) } }),
      // A successful order is found by its job from now on; the request of a refused one is built anew.
      remove: async () => {
        if (!run().jobs[stage]) await keep({ requests: { ...run().requests, [stage]: undefined } })
      },
    },
    send: (sent, sentKey) => create(sent as GenerationRequest, sentKey).catch(failedAnswer),
    settles: (error, resent) => (resent ? 'unclear' : settlementOf('generation', error)),
    keep(job) {
      handle.guard()
      if (!job?.id || !jobMatchesRequest(job, body, stage))
        throw new QuickVideoWaiting('任务提交结果不完整，请继续核对同一请求')
      return keep({ jobs: { ...run().jobs, [stage]: job.id } })
    },
  })
  return settled(await orders.send(stage, body)).id
}

/** The result of the stage's job; undefined while the job runs. */
async function resultOf(stage: JobStage, job: GenerationJob, handle: RunHandle, needs: QuickStageNeeds) {
  const { jobs, requests } = handle.run()
  const request = requests?.[stage]
  if (job?.id !== jobs[stage] || (request && !jobMatchesRequest(job, request, stage)))
    throw new QuickVideoConflict('生成任务与当前阶段不一致')
  handle.report(job.status === 'queued' ? '等待生成…' : '正在生成…', job.progress)
  if (job.status === 'cancelled') throw new QuickVideoConflict('任务已取消')
  // The job may have a result after all: the run waits, and looks at the same job again instead of paying for another.
  if (job.error === 'PROVIDER_SUBMISSION_UNKNOWN') throw new QuickVideoWaiting(jobFailureMessage(job))
  if (job.status === 'failed') throw new QuickVideoConflict('生成失败，请重试')
  if (job.status !== 'succeeded') return undefined
  if (!job.artifact_id) throw new QuickVideoConflict('生成任务缺少成品')

  const link = await needs.media(job.artifact_id)
  handle.guard()
  const { asset, url } = link
  // Not compared with this computer's clock, which may be wrong: for an expired result the cloud gives no link.
  if (asset.id !== job.artifact_id || asset.kind !== mediaKinds[stage] || !url)
    throw new QuickVideoConflict('生成素材不可用或已过期')
  return artifactFromMedia(resultKinds[stage], link, job.snapshot)
}

/** Orders a stage, polls its job and adds the result to the run. */
export async function makeStage(stage: JobStage, handle: RunHandle, needs: QuickStageNeeds): Promise<void> {
  const id = await order(stage, handle, needs)

  const isRefusedForLong = refusalWatch()
  /** Swallows transient errors, so that polling goes on; rethrows all others. */
  function trouble(error: unknown): undefined {
    if (isQuickVideoStop(error)) throw error
    if (isAccountChangeError(error)) throw accountChanged()
    if (isRefusedForLong(error)) throw new QuickVideoLeft(cleanBridgeError(error, '暂时无法查询进度'))
    if (isPassing(error) || isRefusal(error)) handle.report(quickUnreachable)
    else throw statusOf(error) >= 400 ? error : new QuickVideoWaiting('生成任务查询中断，请继续核对同一任务')
  }
  let mayRecover = stage === 'cover'
  async function look() {
    handle.guard()
    const job = await needs.job(id)
    isRefusedForLong(undefined)
    handle.guard()
    if (!mayRecover || job?.error !== 'IMAGE_DOWNLOAD_FAILED') return resultOf(stage, job, handle, needs)
    // The cover is paid for: only its download has failed.
    await needs.recoverPicture(id)
    mayRecover = false
    return undefined
  }
  const read = () => look().catch(trouble)
  const result = await follow({ read, ended: made => made !== undefined, everyMs: 3000, signal: handle.signal })
  if (!result) return

  const { input, artifacts } = handle.run()
  const revision = stage === 'avatar' ? result.snapshot.confirmed_source_revision : undefined
  await handle.keep({
    artifacts: { ...artifacts, [result.kind]: result },
    ...(typeof revision === 'number' && { input: { ...input, sourceRevision: revision } }),
  })
}

export type QuickTitleNeeds = {
  snapshot: SnapshotSource
  title(copy: string, provider: string, key: string): Promise<{ text?: string }>
  titleRequest(key: string): Promise<{ status: string; result?: unknown; error?: unknown }>
}

const textIn = (value: unknown, member: 'text' | 'message') => {
  const text = isRecord(value) ? value[member] : undefined
  return typeof text === 'string' && text.trim() ? text : undefined
}

const unclear = () => new QuickVideoWaiting('标题请求结果尚未确认，重新打开一键配置可继续核对同一请求')

/** Generates the title and adds it to the run. A plain error means that there will be none: the run goes on without. */
export async function makeTitle(handle: RunHandle, { snapshot, title, titleRequest }: QuickTitleNeeds): Promise<void> {
  const { input, title: written } = handle.run()
  if (written) return
  handle.report('正在生成标题和话题')
  const key = runKey(handle.run(), 'title')
  const orders = createSendOnce<{ text?: string }>({
    snapshot,
    // Needs no storage of its own: key and text follow from the stored run.
    store: memoryPendingStore(),
    newKey: () => key,
    send: () => title(input.copy, input.textProvider, key).catch(failedAnswer),
    settling: settling.generation,
  })
  const outcome = await orders.send('title', input.copy)
  if (outcome.state === 'changed') throw accountChanged()
  handle.guard()
  const answered = outcome.state === 'done' ? textIn(outcome.value, 'text') : undefined
  if (answered) return handle.keep({ title: answered })
  const failure = outcome.state === 'done' ? undefined : outcome.error
  if (isAccountChangeError(failure)) throw accountChanged()

  async function look() {
    handle.guard()
    const found = await titleRequest(key).catch(error => {
      // Refused and not found: there will be no title.
      if (outcome.state === 'refused' && statusOf(error) === 404) throw new Error(outcome.error.message)
      throw isAccountChangeError(error) ? accountChanged() : unclear()
    })
    handle.guard()
    if (found.status === 'pending') handle.report('正在查询同一标题请求')
    return found
  }
  const { status, result, error } = await follow({
    read: look,
    ended: found => found.status !== 'pending',
    everyMs: 3000,
    signal: handle.signal,
  })
  if (status === 'failed') throw new Error(textIn(error, 'message') ?? '标题生成失败')
  if (status !== 'succeeded') throw unclear()
  const found = textIn(result, 'text')
  if (!found) throw new Error('标题生成没有返回可用文字')
  await handle.keep({ title: found })
}
