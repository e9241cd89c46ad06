import { failedAnswer } from '#common/cloud/exchange.ts'
import type { GenerationJob } from '#common/creation/jobs.ts'
import type { MediaLink } from '#common/creation/media.ts'
import { isCommerceMode } from '#common/creation/modes.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { cleanBridgeError, codeOf, isGone, statusOf } from '#common/failure.ts'
import { createSendOnce, type Found } from '#common/send-once.ts'
import { follow } from '#common/waiting.ts'
import type { CreationForm } from '../model/form/form.ts'
import { creationJobBody, type VideoIntent, videoIntentOf, voiceOverBody } from '../model/form/intents.ts'
import {
  answerOf,
  generationFailureMessage,
  isAccountChangeError,
  isPassing,
  settling,
} from '../model/requests/settling.ts'
import { patienceFor } from '../model/requests/waiting.ts'
import { wasJustFound } from '../orders/just-found.ts'
import type { VideoFormContext } from './form-context.ts'

const UNCLEAR = '提交结果待确认，请核对原请求'
const UNKNOWN = '原任务的结果还不能确认，请稍后再核对；制作其他视频请新建项目'
const ARCHIVED = '生成成功，已归档到我的作品'

type Part<Body> = { key: string; body: Body; send(body: Body, key: string): Promise<GenerationJob> }

/**
 * One attempt to order a video, while its screen is mounted. The order stays in the project's draft until it has
 * definitely ended: the next attempt resumes it.
 */
function createVideoAttempt(
  { needs, state, scope }: VideoFormContext,
  project: CreationProject,
  begun: VideoIntent,
  isStored: boolean,
  /** Called when the project has the video, and the button is about to order another one. */
  found: () => void,
) {
  const { cloud, workspace, snapshot } = needs
  const signal = scope()
  let intent = begun
  let isRecorded = isStored
  const say = (status: string) => state.set({ status })
  const patch = (fields: CreationProject['draft']) => workspace.patchDraft(fields, project.id)

  /** Stores the order in the draft. Resolves once it would survive a crash. */
  async function record(change: Partial<VideoIntent> = {}): Promise<void> {
    intent = { ...intent, ...change }
    patch({ videoIntent: intent, generationFailure: undefined })
    await workspace.flush()
    isRecorded = true
    signal.throwIfAborted()
  }

  async function find(key: string): Promise<Found<GenerationJob>> {
    const found = await cloud.jobByKey(key)
    return 'id' in found && found.id ? { state: 'found', value: found } : { state: 'none' }
  }

  /** Ends the order of a failed job. Throws the reason, unless the project has the video after all. */
  function end(jobId: string, job?: GenerationJob): 'over' {
    // The order is kept with its failure: its job can be ordered again in "我的作品".
    patch({ videoIntent: undefined, generationFailure: job && { code: job.error, jobId, order: intent } })
    if (job?.status === 'cancelled') throw new Error('任务已取消')
    const isThere = needs.project()?.outputs.some(({ job_id }) => job_id === jobId)
    if (!isThere) throw new Error(generationFailureMessage(job?.error))
    say(ARCHIVED)
    return 'over'
  }

  /**
   * The finished job; undefined while it runs or can't be read. Fails when there will be no result. The order of a job
   * with an unknown outcome stays open: its video may have been paid for. `waiting` gives the status line of a running
   * job.
   */
  async function look(jobId: string, waiting?: (job: GenerationJob) => string) {
    let job: GenerationJob | undefined
    try {
      job = await cloud.job(jobId)
    } catch (error) {
      const isUnread = statusOf(error) === 0 || isPassing(error)
      if (isAccountChangeError(error) || !(isUnread || isGone(error))) throw error
      if (isUnread) return undefined
    }
    signal.throwIfAborted()
    if (job?.error === 'PROVIDER_SUBMISSION_UNKNOWN') {
      say(UNKNOWN)
      return 'over'
    }
    if (!job || job.status === 'failed' || job.status === 'cancelled') return end(jobId, job)
    if (job.status === 'succeeded' && job.artifact_id) return { ...job, artifact_id: job.artifact_id }
    if (waiting) state.set({ status: job.progress?.label || waiting(job), progress: job.progress })
    return undefined
  }

  return {
    intent: () => intent,
    record,
    look,

    /**
     * Orders a part of the video under its own idempotency key, or finds the job of an earlier attempt. Without
     * `mayOrder` it only looks, and returns undefined when the cloud never received the order.
     */
    async place<Body>({ key, body, send }: Part<Body>, mayOrder: boolean): Promise<string | undefined> {
      const orders = createSendOnce<GenerationJob>({
        snapshot,
        newKey: () => key,
        store: {
          read: async () => (isRecorded ? { key, body: JSON.stringify(body), at: 0 } : null),
          write: () => record(),
          remove: async () => {}, // The order is removed when its job has ended.
        },
        send: async (sent, sentKey) => {
          const job = await send(sent as Body, sentKey).catch(failedAnswer)
          return job && ('cloudError' in job || job.id) ? job : failedAnswer(new Error(UNCLEAR))
        },
        find,
        settling: settling.creationVideo,
      })
      const outcome = await (mayOrder ? orders.send(key, body) : orders.resume(key))
      signal.throwIfAborted()
      if (outcome?.state === 'refused') patch({ videoIntent: undefined })
      return outcome ? answerOf(outcome, UNCLEAR).id : undefined
    },

    /** Polls a job until it has ended; undefined when its outcome is unknown. `seen` is called after every look. */
    async follow(jobId: string, waiting: (job: GenerationJob) => string, seen?: () => void) {
      const read = () => look(jobId, waiting)
      const end = await follow({ read, ended: found => found !== undefined, seen, everyMs: 3000, signal })
      return end === 'over' ? undefined : end
    },

    /** The finished voice-over. If it has expired, the order ends: no video can be made with it. */
    async voiceOver(assetId: string): Promise<MediaLink> {
      try {
        return await cloud.media(assetId)
      } catch (error) {
        if (isGone(error) && !signal.aborted) patch({ videoIntent: undefined })
        throw error
      }
    },

    /** Ends the order once the project has its video. */
    async archive(artifactId: string): Promise<void> {
      // May fail, so it comes first: until the project has the video, only the order leads to it.
      await workspace.refresh()
      signal.throwIfAborted()
      found()
      patch({ videoIntent: undefined, selectedOutputId: artifactId })
      await workspace.flush()
      signal.throwIfAborted()
      say(ARCHIVED)
    },
  }
}

type Attempt = ReturnType<typeof createVideoAttempt>

const UNSENT = '提交结果待确认，点击生成按钮可核对原请求'
const SENT = '任务已提交，可在我的作品查看进度'

/** Orders the video of the form, and resumes open orders. */
export function createVideoOrder(context: VideoFormContext) {
  const { needs, state, scope, hold, readyModel, update } = context
  const { cloud, api, notices, navigate, snapshot } = needs
  const say = (status: string) => state.set({ status })
  let foundAt = 0
  const attemptOf = (project: CreationProject, intent: VideoIntent, isStored: boolean) =>
    createVideoAttempt(context, project, intent, isStored, () => {
      foundAt = Date.now()
    })

  /** A new order; undefined when the form is incomplete. */
  function intentFor(project: CreationProject, form: CreationForm): VideoIntent | undefined {
    const model = readyModel(form)
    if (!model) return undefined
    const body = creationJobBody(project, form, model)
    return { key: needs.uuid(), body, voiceInput: voiceOverBody(project, form) }
  }

  /** Generates the voice-over before the video. False when there is none yet. `release` is called if it takes too long. */
  async function addVoiceOver(attempt: Attempt, mayOrder: boolean, release: () => void): Promise<boolean> {
    const signal = scope()
    const { key, voiceInput, voiceJobId } = attempt.intent()
    const part = { key: `${key}-voice`, body: voiceInput, send: cloud.create }
    const jobId = voiceJobId ?? (await attempt.place(part, mayOrder))
    if (!jobId) {
      say('配音提交结果待确认，点击生成按钮可核对原请求')
      return false
    }
    if (!voiceJobId) await attempt.record({ voiceJobId: jobId })
    // Without its screen the video isn't ordered. But the job may never end: a user who leaves then finds it in the draft,
    // and goes on with it at the next press.
    const lateFrom = Date.now() + patienceFor(voiceJobId !== undefined)
    const releaseIfLate = () => void (Date.now() >= lateFrom && release())
    const job = await attempt.follow(jobId, () => '正在生成配音…', releaseIfLate)
    if (!job) return false
    const { id, duration, expires_at } = (await attempt.voiceOver(job.artifact_id)).asset
    signal.throwIfAborted()
    const { reference_id: voiceId, text } = voiceInput
    update({ voiceOver: { id, duration, expires_at, voiceId, speechText: String(text) } })
    await attempt.record({ body: { ...attempt.intent().body, audio_id: id } })
    return true
  }

  async function order(attempt: Attempt, isCommerce: boolean, resume: boolean, release: () => void): Promise<void> {
    const { voice_mode: voice, audio_id: audio } = attempt.intent().body
    const lacksVoice = voice === 'template' && !audio && !attempt.intent().jobId
    if (lacksVoice && !(await addVoiceOver(attempt, !resume, release))) return
    const { key, body, jobId: known } = attempt.intent()
    const jobId = known ?? (await attempt.place({ key, body, send: api.generate }, !resume))
    if (!jobId) return say(UNSENT)
    if (!known) await attempt.record({ jobId })
    else if (!isCommerce) {
      const end = await attempt.look(jobId, () => SENT)
      if (end) return end === 'over' ? undefined : attempt.archive(end.artifact_id)
    }
    if (!resume) {
      release()
      if (isCommerce) return navigate('/creation-result')
      say('已加入队列，可在我的作品查看进度')
      notices.success('任务已加入队列，可在我的作品查看进度')
      return navigate('/my-videos')
    }
    if (!isCommerce) return say(SENT)

    const job = await attempt.follow(jobId, ({ status }) => (status === 'queued' ? '等待生成…' : '正在生成视频…'))
    if (!job) return
    await attempt.archive(job.artifact_id)
    needs.saved()
    notices.success('视频已生成，已加入我的作品')
    navigate('/creation-result')
  }

  /** Orders the video, or resumes the open order. With `resume` nothing is ordered. */
  async function generate(resume = false, form = state.read().form): Promise<void> {
    if (state.read().running) return
    const project = needs.project()
    if (!project || !snapshot()?.user) return notices.error('请登录并选择创作项目')
    const stored = videoIntentOf(project)
    if (!stored && wasJustFound(foundAt)) return
    if (stored?.terminal) return say('请到我的作品查看任务状态；失败后可重试')
    const intent = stored ?? (resume ? undefined : intentFor(project, form))
    if (!intent) return

    const signal = scope()
    const isCommerce = isCommerceMode(project.mode)
    const release = isCommerce && resume ? () => {} : hold()
    state.set({ running: true, progress: undefined })
    try {
      const quote = stored ? undefined : await api.quote(intent.body)
      signal.throwIfAborted()
      const body = { ...intent.body, ...(quote && { expected_catalog_version: quote.catalog_version }) }
      const attempt = attemptOf(project, { ...intent, body }, stored !== undefined)
      await order(attempt, isCommerce, resume, release)
    } catch (error) {
      // The screen is unmounted, or another account is signed in: the error isn't shown.
      if (signal.aborted || codeOf(error) === 'AUTH_SESSION_CHANGED') return
      const sentence = cleanBridgeError(error, '提交结果待确认，请核对原请求')
      say(sentence)
      notices.error(sentence)
    } finally {
      release()
      if (!signal.aborted) state.set({ running: false })
    }
  }

  /** Looks up the outcome of an order that is no longer polled. */
  async function askAgain(project: CreationProject, intent: VideoIntent): Promise<void> {
    const signal = scope()
    try {
      const job = await (intent.jobId ? cloud.job(intent.jobId) : cloud.jobByKey(intent.key))
      if (signal.aborted) return
      if (job.status !== 'succeeded') return say('原任务尚未完成，请到我的作品查看状态')
      await attemptOf(project, intent, true).record({ jobId: job.id, terminal: false })
      await generate(true)
    } catch (error) {
      if (!signal.aborted) say(cleanBridgeError(error, '原任务暂时无法查询'))
    }
  }

  return {
    generate,

    async queryOriginal(): Promise<void> {
      const project = needs.project()
      const intent = project && videoIntentOf(project)
      if (!intent || state.read().running) return
      if (intent.terminal) return askAgain(project, intent)
      const signal = scope()
      if (isCommerceMode(project.mode) && !intent.jobId) {
        // The cloud may never have received the order, and this is the only button that can send it again.
        await generate()
        const isSent = videoIntentOf(needs.project() ?? project)?.jobId
        if (!isSent || signal.aborted) return
      }
      await generate(true)
    },

    /** Resumes the project's open order when the screen opens. Never orders anything. */
    async open(): Promise<void> {
      const project = needs.project()
      const intent = project && videoIntentOf(project)
      if (!intent) return
      if (isCommerceMode(project.mode)) return generate(true)
      if (!intent.jobId) return say(UNSENT)
      say(SENT)
      const signal = scope()
      const attempt = attemptOf(project, intent, true)
      try {
        const end = await attempt.look(intent.jobId)
        if (end && end !== 'over') await attempt.archive(end.artifact_id)
      } catch (error) {
        // Errors of the cloud aren't shown: the user can look the job up with the button.
        if (!signal.aborted && !statusOf(error)) say(cleanBridgeError(error, SENT))
      }
    },
  }
}
