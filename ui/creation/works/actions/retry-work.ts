import type { GenerationJob } from '#common/creation/jobs.ts'
import type { WorksItem } from '#common/creation/works.ts'
import type { CloudCall } from '#ui/kit/cloud/request.ts'
import type { UploadKeys } from '../../cloud/upload-keys.ts'

/** Where the keys of retries lie until they are answered; the user and the job follow. */
export const RETRY_KEYS = 'morvia-video-retry:'

/**
 * Has a failed job done again. Its key is safe before the request leaves and is forgotten only with the answer, so that
 * pressing again after a lost answer, or after a restart, orders nothing twice.
 */
export async function retryWork(
  { id, job_id: jobId, job_kind: kind, mode }: WorksItem,
  needs: {
    userId: string
    keys: Pick<UploadKeys, 'claim' | 'forget'>
    ask: CloudCall
    trackRetriedJob(projectId: string, job: GenerationJob): Promise<void>
  },
): Promise<void> {
  if (!jobId) return
  const { userId, keys, ask, trackRetriedJob } = needs
  if (kind === 'poster') {
    // Nothing is made anew: the cloud fetches the picture that is there, however often it is asked.
    await ask('POST', `/v1/posters/jobs/${jobId}/recover`, {})
    return
  }
  const slot = `${userId}:${jobId}`
  const key = await keys.claim(slot).catch(cause => {
    throw new Error('重试请求未能保存，请检查磁盘空间后重试', { cause })
  })
  const family = kind === 'video_generate' ? '/v1/creation/jobs' : '/v1/jobs'
  const job = await ask('POST', `${family}/${jobId}/retry`, undefined, key)
  // The job runs whether or not its project hears of it now; opening the project finds it, too.
  if (mode === 'heartfelt') await trackRetriedJob(id, job).catch(() => {})
  await keys.forget(slot, key)
}
