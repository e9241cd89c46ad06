import type { GenerationJob, GenerationKind } from '#common/creation/jobs.ts'
import type { MediaLink } from '#common/creation/media.ts'
import { cleanBridgeError, isGone } from '#common/failure.ts'
import { follow } from '#common/waiting.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import type { Store } from '#ui/kit/store.ts'
import { settleJob } from '../model/requests/jobs.ts'
import { isUnclearJobOutcome, jobFailureMessage, refusalWatch } from '../model/requests/settling.ts'
import { sameCoverRequest } from '../model/templates/cover-requests.ts'
import {
  artifactFromMedia,
  type PendingJobs,
  resultKinds,
  type WorkflowArtifact,
  type WorkflowState,
} from '../model/workflow/state.ts'
import { createLeaving, type LeavingNeeds, offerToLeave } from './leaving.ts'
import { checkableKinds, coverBodyOf, type PendingGenerationLedger } from './ledger.ts'
import type { GenerationState, TrackedJob } from './state.ts'

type JobHandlers = {
  job(id: string): Promise<GenerationJob>
  media(assetId: string): Promise<MediaLink>
  /** Called with every state of the job that was read, before the other handlers. */
  progress?(job: GenerationJob): void
  /** A status line. `trouble` is the error when the state couldn't be read; polling goes on. */
  status(text: string, trouble?: unknown): void
  /** The job has succeeded and its result can be loaded. */
  complete(job: GenerationJob, media: MediaLink): void
  /** There will be no result. Without `job`, the cloud has deleted the job or its result. */
  failed(message: string, job?: GenerationJob): void
}

/** Polls a job until it has ended. Returns a function that stops it: no handler is called after that. */
export function pollJob(jobId: string, handlers: JobHandlers, interval = 3000): () => void {
  const stopping = new AbortController()
  const { signal } = stopping

  async function hasEnded(): Promise<boolean> {
    try {
      const job = await handlers.job(jobId)
      signal.throwIfAborted()
      handlers.progress?.(job)
      signal.throwIfAborted()
      const { status, artifact_id: artifact } = job
      if (status === 'failed' || status === 'cancelled') {
        handlers.failed(jobFailureMessage(job), job)
        return true
      }
      if (status === 'succeeded' && artifact) {
        const media = await handlers.media((job.kind === 'outfit' && job.library_asset_id) || artifact)
        signal.throwIfAborted()
        handlers.complete(job, media)
        return true
      }
      handlers.status(status === 'queued' ? '等待生成…' : '正在生成…')
      return false
    } catch (error) {
      signal.throwIfAborted()
      const message = cleanBridgeError(error, '暂时无法查询进度')
      if (isGone(error)) handlers.failed(message)
      else handlers.status(message, error)
      return isGone(error)
    }
  }

  follow({ read: hasEnded, ended: Boolean, everyMs: interval, signal }).catch(error => {
    if (!signal.aborted) throw error
  })
  return () => stopping.abort()
}

export type JobResultNeeds = LeavingNeeds & {
  job(id: string): Promise<GenerationJob>
  media(id: string): Promise<MediaLink>
  /** Replaces the current screen. */
  show(path: string): void
  /** Notifies open lists that the user's library has a new asset. */
  assetsChanged(): void
}

/** Notices about covers share an id, so that each replaces the one before. */
export const coverNotice = { id: 'cover-generation-result' }
export const noticeOf = (kind: GenerationKind) => (kind === 'cover' ? coverNotice : {})

const reading = { stage: 'retrieving', percent: 99, label: '正在读取成品' }

function successOf(kind: GenerationKind, job: GenerationJob): string {
  if (kind === 'cover') return '生成成功，封面可在我的作品中下载'
  if (kind === 'avatar' || kind === 'effects') return '生成完成，可在我的作品中查看和下载'
  return kind === 'outfit' && job.library_asset_id ? '新形象已保存到我的形象' : '生成完成'
}

/** Polls the workflow's pending jobs and puts their results into the workflow. */
export function createJobResults(
  needs: JobResultNeeds,
  store: Store<GenerationState>,
  ledger: () => PendingGenerationLedger | undefined,
) {
  const followed = new Map<GenerationKind, { id: string; stop(): void }>()
  const leave = createLeaving(needs, store, ledger)

  const note = (kind: GenerationKind, job: TrackedJob) => store.set({ jobs: { ...store.read().jobs, [kind]: job } })

  /** Removes the order from the ledger. For a cover no error is shown: it would replace the notice about the result. */
  async function settle(kind: GenerationKind, id: string, trouble: string) {
    try {
      await ledger()?.settled(kind, id)
    } catch {
      if (kind !== 'cover') toast.error(trouble)
    }
  }

  function followJob(kind: GenerationKind, id: string): () => void {
    const isAwaited = () => needs.workflow().read().pendingJobs[kind] === id
    const end = (result?: WorkflowArtifact, message?: string) =>
      needs.workflow().update(state => settleJob(state, kind, id, result, message))
    const withdrawOffer = offerToLeave(store, kind, store.read().newJob === id)
    store.set({ unreachable: { ...store.read().unreachable, [kind]: false }, newJob: undefined })
    const isRefusedForLong = refusalWatch()
    const stop = pollJob(id, {
      job: needs.job,
      media: needs.media,
      status(text, trouble) {
        if (isRefusedForLong(trouble)) void leave(kind).then(hasLeft => hasLeft && toast.error(text, noticeOf(kind)))
        const { status, unreachable, jobs } = store.read()
        store.set({ status: { ...status, [kind]: text }, unreachable: { ...unreachable, [kind]: Boolean(trouble) } })
        const job = jobs[kind]
        // The job's last progress label is out of date, and would hide the error.
        if (trouble && job?.progress) note(kind, { ...job, progress: { ...job.progress, label: text } })
      },
      progress({ status, snapshot, progress }) {
        if (kind === 'effects') store.set({ remix: snapshot.remix === true })
        note(kind, { id, snapshot, progress: status === 'succeeded' ? reading : progress })
      },
      complete(job, media) {
        if (!isAwaited()) return
        end(artifactFromMedia(resultKinds[kind], media, job.snapshot))
        void settle(kind, id, '任务已完成，但本地请求记录未能清理')
        if (kind === 'outfit') needs.assetsChanged()
        toast.success(successOf(kind, job), noticeOf(kind))
        if (kind === 'effects') needs.show('/effects')
      },
      failed(message, job) {
        if (!isAwaited()) return
        end(undefined, job?.error === 'PROVIDER_SUBMISSION_UNKNOWN' ? undefined : message)
        if (!job || !isUnclearJobOutcome(kind, job)) void settle(kind, id, '本地请求记录未能清理，请检查本地存储')
        toast.error(message, noticeOf(kind))
      },
    })
    return () => {
      stop()
      withdrawOffer()
    }
  }

  return {
    leave,
    /** Starts polling these jobs, and stops polling all others. */
    follow(pending: PendingJobs) {
      for (const [kind, { id, stop }] of followed) {
        if (pending[kind] === id) continue
        stop()
        followed.delete(kind)
      }
      for (const [name, id] of Object.entries(pending)) {
        const kind = name as GenerationKind
        if (id && !followed.has(kind)) followed.set(kind, { id, stop: followJob(kind, id) })
      }
    },
  }
}

/**
 * Removes open orders whose results have reached the workflow through the project, for example because they finished
 * while the program was closed. Returns a function to call with every state. `ended` is called after a removal, and told
 * whether the workflow was waiting for the result.
 */
export function watchShownResults(
  ledger: PendingGenerationLedger,
  ended: (kind: GenerationKind, wasAwaited: boolean) => void,
) {
  let before: WorkflowState | undefined

  /** Removes the order with the same request as a new cover. An older cover may be about to be replaced by that order. */
  async function settleByRequest(state: WorkflowState): Promise<boolean> {
    const body = coverBodyOf(state)
    if (!body || !sameCoverRequest(state.artifacts.cover?.snapshot, body)) return false
    return ledger.settledMatching('cover', body).catch(() => {
      toast.error('生成失败', noticeOf('cover'))
      return false
    })
  }

  async function settle(kind: GenerationKind, state: WorkflowState, result: WorkflowArtifact) {
    const hasJustCome = before !== undefined
    const wasAwaited = before?.pendingJobs[kind] !== undefined
    const hasEnded =
      (kind === 'cover' && hasJustCome && (await settleByRequest(state))) ||
      // An order that can't be looked up stays open, and the user is offered to look it up.
      (await ledger.settledByResult(kind, state, result, hasJustCome).catch(() => false))
    if (hasEnded) ended(kind, wasAwaited)
  }

  return (state: WorkflowState): void => {
    for (const kind of [...checkableKinds, 'voice'] as const) {
      const result = state.artifacts[resultKinds[kind]]
      const isNew = result?.id !== before?.artifacts[resultKinds[kind]]?.id
      if (isNew && result?.downloadable && !result.demo && !state.pendingJobs[kind]) void settle(kind, state, result)
    }
    before = state
  }
}
