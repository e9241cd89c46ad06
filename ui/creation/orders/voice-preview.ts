import type { SnapshotSource } from '#common/account.ts'
import { isId, isRecord } from '#common/checks.ts'
import { failedAnswer } from '#common/cloud/exchange.ts'
import type { GenerationJob, GenerationRequest, JobLookup } from '#common/creation/jobs.ts'
import type { MediaLink } from '#common/creation/media.ts'
import { cleanBridgeError, Failure } from '#common/failure.ts'
import { createSendOnce } from '#common/send-once.ts'
import type { MirroredStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { storageKeys } from '../model/projects/storage.ts'
import { settling } from '../model/requests/settling.ts'
import { pollJob } from './results.ts'
import type { PreviewPhase } from './state.ts'

/** The stored request of the last preview. `done`: it has ended, and the next one may be ordered. */
export type VoicePreviewRequest = { key: string; body: GenerationRequest; jobId?: string; done?: boolean }

type VoicePreviewNeeds = {
  /** The `ownerScope` of user and project. */
  owner: string
  storage: MirroredStorage
  snapshot: SnapshotSource
  create(body: GenerationRequest, key: string): Promise<GenerationJob>
  jobByKey(key: string): Promise<JobLookup>
  job(id: string): Promise<GenerationJob>
  media(id: string): Promise<MediaLink>
  change(phase: PreviewPhase, message: string): void
  complete(job: GenerationJob, media: MediaLink, body: string): void
  newKey?(): string
}

function checked(job: GenerationJob): GenerationJob {
  const design = isRecord(job) && isRecord(job.snapshot) && job.snapshot.voice_design
  if (!isRecord(design) || design.purpose !== 'preview' || job.kind !== 'voice' || !isId(job.id))
    throw new Error('试听任务响应无效')
  return job
}

const unread = (cause: unknown) => new Failure('试听记录未能读取，请检查本地存储', { cause })

/** Orders short previews of a voice, one at a time: the next one waits until the outcome of the last is known. */
export function createVoicePreviewController(needs: VoicePreviewNeeds) {
  const { storage, change, newKey } = needs
  const place = storageKeys.voicePreview(needs.owner)
  let disposed = false
  let checking = false
  let stopFollowing = () => {}
  /** The error of the last lookup. */
  let trouble: unknown

  function open(): VoicePreviewRequest | undefined {
    try {
      const request: VoicePreviewRequest | null = JSON.parse(storage.get(place) ?? 'null')
      return request && !request.done ? request : undefined
    } catch (cause) {
      throw unread(cause)
    }
  }

  /** Stores a new request, or updates the open one. */
  async function save(more: Partial<VoicePreviewRequest>): Promise<void> {
    await storage.set(place, JSON.stringify({ ...open(), ...more })).catch(cause => {
      throw unread(cause)
    })
  }

  const orders = createSendOnce<GenerationJob>({
    store: {
      async read() {
        const request = open()
        return request ? { key: request.key, body: JSON.stringify(request.body), at: 0 } : null
      },
      write: (_, { key, body }) => save({ key, body: JSON.parse(body) }),
      remove: async () => {}, // `end` marks the request as done once its preview has ended.
    },
    snapshot: () => (disposed ? null : needs.snapshot()),
    newKey,
    settling: settling.voicePreview,
    async send(body, key) {
      change('submitting', '正在提交试听')
      try {
        return checked(await needs.create(body as GenerationRequest, key))
      } catch (error) {
        return failedAnswer(error)
      }
    },
    async find(key) {
      try {
        const job = await needs.jobByKey(key)
        return job.status === 'unknown' ? { state: 'none' } : { state: 'found', value: checked(job) }
      } catch (error) {
        trouble = error
        return { state: 'unclear' }
      }
    },
    keep: ({ id }) => save({ jobId: id }),
  })

  /** Marks the request as done. If that can't be stored, the same preview is found again at the next start. */
  async function end(phase: PreviewPhase, message: string): Promise<void> {
    await save({ done: true }).catch(() => {})
    if (!disposed) change(phase, message)
  }

  function follow(jobId: string, body: GenerationRequest) {
    stopFollowing = pollJob(
      jobId,
      {
        job: async id => checked(await needs.job(id)),
        media: needs.media,
        progress({ status, progress }) {
          if (status !== 'failed' && status !== 'cancelled') change('tracking', progress?.label || '正在生成试听')
        },
        status(text, error) {
          if (error) change('uncertain', text)
        },
        complete(job, media) {
          needs.complete(job, media, JSON.stringify(body))
          void end('done', '')
        },
        failed: (message, job) => void end('failed', job ? '试听生成失败，请重试' : message),
      },
      2500,
    )
  }

  /** Looks up the outcome of the open request. With `submits`, one that never reached the cloud is sent. */
  async function check(body: GenerationRequest, submits: boolean): Promise<void> {
    checking = true
    stopFollowing()
    trouble = undefined
    try {
      const jobId = open()?.jobId
      if (jobId) return follow(jobId, body)
      const outcome = await (submits ? orders.send('preview', body) : orders.resume('preview'))
      if (disposed || outcome?.state === 'changed') return
      if (!outcome) change('unsubmitted', '本次试听尚未提交，可以重试本次试听')
      else if (outcome.state === 'done') follow(outcome.value.id, body)
      else if (outcome.state === 'refused') await end('failed', outcome.error.message)
      else change('uncertain', cleanBridgeError(trouble, outcome.error.message))
    } catch (error) {
      if (!disposed) change('uncertain', cleanBridgeError(error, '暂时无法查询试听，请重新查询'))
    } finally {
      checking = false
    }
  }

  /** Looks up the open request, if there is one. */
  async function ask(submits: boolean): Promise<void> {
    await storage.ready.catch(cause => {
      throw unread(cause)
    })
    if (disposed || checking) return
    const request = open()
    if (request) await check(request.body, submits)
    else change('idle', '')
  }

  return {
    /** Resumes the open request of an earlier run. */
    resume: () => ask(false),
    query: () => ask(false),
    /** Sends the open request, which has never reached the cloud. */
    retryOriginal: () => ask(true),
    async submit(body: GenerationRequest): Promise<void> {
      await storage.ready.catch(cause => {
        throw unread(cause)
      })
      if (disposed || checking) return
      const request = open()
      if (request && JSON.stringify(request.body) !== JSON.stringify(body))
        throw new Error('请先确认上一次试听结果，原试听已保留')
      await check(request?.body ?? body, true)
    },
    dispose() {
      disposed = true
      stopFollowing()
    },
  }
}
