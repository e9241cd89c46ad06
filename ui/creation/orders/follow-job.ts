import type { GenerationJob } from '#common/creation/jobs.ts'
import type { MediaLink } from '#common/creation/media.ts'
import { cleanBridgeError, isGone } from '#common/failure.ts'
import { follow } from '#common/waiting.ts'
import { jobFailureMessage } from '../model/requests/settling.ts'

export type JobHandlers = {
  job(id: string): Promise<GenerationJob>
  media(assetId: string): Promise<MediaLink>
  /** Hears of every state that was read, before anything else does. */
  progress?(job: GenerationJob): void
  /** A line for the user. `trouble` is why the state couldn't be read; the job is asked about again all the same. */
  status(text: string, trouble?: unknown): void
  /** The result is there and can be loaded. */
  complete(job: GenerationJob, media: MediaLink): void
  /** There will be no result. Without `job` the cloud doesn't know the job, or its result, any more. */
  failed(message: string, job?: GenerationJob): void
}

/** Follows a job of the cloud to its end. Call the answered function to stop: nothing is heard of the job after that. */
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
