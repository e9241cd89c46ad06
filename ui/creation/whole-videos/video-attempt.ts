import { failedAnswer } from '#common/cloud/exchange.ts'
import type { GenerationJob } from '#common/creation/jobs.ts'
import type { MediaLink } from '#common/creation/media.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { isGone, statusOf } from '#common/failure.ts'
import { createSendOnce, type Found } from '#common/send-once.ts'
import { follow } from '#common/waiting.ts'
import type { VideoIntent } from '../model/form/intents.ts'
import { generationFailureMessage, isAccountChangeError, settling } from '../model/requests/settling.ts'
import { answerOf, isPassing } from './outcome.ts'
import type { CreationDesk } from './video-form.ts'

const UNCLEAR = '提交结果待确认，请核对原请求'
const ARCHIVED = '生成成功，已归档到我的作品'

type Part<Body> = { key: string; body: Body; send(body: Body, key: string): Promise<GenerationJob> }

/**
 * One attempt at the order of a video, for as long as its screen is there. The order stays in the project's draft until
 * it has ended for certain: the next attempt goes on with it.
 */
export function createVideoAttempt(
  { needs, state, scope }: CreationDesk,
  project: CreationProject,
  begun: VideoIntent,
  isStored: boolean,
) {
  const { cloud, workspace, snapshot } = needs
  const signal = scope()
  let intent = begun
  let isRecorded = isStored
  const say = (status: string) => state.set({ status })
  const patch = (fields: CreationProject['draft']) => workspace.patchDraft(fields, project.id)

  /** Resolves once the order would survive a kill of the program. */
  async function record(change: Partial<VideoIntent> = {}): Promise<void> {
    intent = { ...intent, ...change }
    patch({ videoIntent: intent, generationFailure: undefined })
    await workspace.flush()
    isRecorded = true
    signal.throwIfAborted()
  }

  async function find(key: string): Promise<Found<GenerationJob>> {
    try {
      const found = await cloud.jobByKey(key)
      return 'id' in found && found.id ? { state: 'found', value: found } : { state: 'none' }
    } catch (error) {
      return { state: statusOf(error) === 404 ? 'none' : 'unclear' }
    }
  }

  /** Ends the order without a video. Fails with the reason, unless the project has the video all the same. */
  function end(jobId: string, job?: GenerationJob): 'over' {
    patch({ videoIntent: undefined, generationFailure: job && { code: job.error, jobId } })
    if (job?.status === 'cancelled') throw new Error('任务已取消')
    const isThere = needs.project()?.outputs.some(({ job_id }) => job_id === jobId)
    if (!isThere) throw new Error(generationFailureMessage(job?.error))
    say(ARCHIVED)
    return 'over'
  }

  /**
   * The finished job; nothing while it is under way or can't be read. Fails when there will be no result. `waiting`
   * words the wait of a job that is followed: its order stays open where the job may have made something after all.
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
    if (waiting && job?.error === 'PROVIDER_SUBMISSION_UNKNOWN') {
      say('任务暂未完成，请到我的作品查看状态；失败后可重试')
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
     * Orders a part of the video under its own key, or finds the job that an earlier attempt has ordered. Without
     * `mayOrder` it only looks, and answers nothing when the cloud never received the order.
     */
    async place<Body>({ key, body, send }: Part<Body>, mayOrder: boolean): Promise<string | undefined> {
      const orders = createSendOnce<GenerationJob>({
        snapshot,
        newKey: () => key,
        store: {
          read: async () => (isRecorded ? { key, body: JSON.stringify(body), at: 0 } : null),
          write: () => record(),
          remove: async () => {}, // The order is forgotten when its job has ended.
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

    /** Follows a job to its end; nothing when it has no result that could be used. */
    async follow(jobId: string, waiting: (job: GenerationJob) => string) {
      const read = () => look(jobId, waiting)
      const end = await follow({ read, ended: found => found !== undefined, everyMs: 3000, signal })
      return end === 'over' ? undefined : end
    },

    /** The voice-over that a job has made. One that has expired since ends the order: no video can be made with it. */
    async voiceOver(assetId: string): Promise<MediaLink> {
      try {
        return await cloud.media(assetId)
      } catch (error) {
        if (isGone(error) && !signal.aborted) patch({ videoIntent: undefined })
        throw error
      }
    },

    /** The project has its video: the order is done. */
    async archive(artifactId: string): Promise<void> {
      // First what may fail: until the project shows the video, the order is what leads to it.
      await workspace.refresh()
      signal.throwIfAborted()
      patch({ videoIntent: undefined, selectedOutputId: artifactId })
      await workspace.flush()
      signal.throwIfAborted()
      say(ARCHIVED)
    },
  }
}
