import { isKey } from '#common/checks.ts'
import type { GenerationJob } from '#common/creation/jobs.ts'
import type { WorksItem } from '#common/creation/works.ts'
import { type KeyValueStore, storageKeys } from '../model/projects/storage.ts'

/**
 * Has a failed job done again. The key is stored before the request and forgotten only with its answer, so that
 * pressing again after a lost answer, or after a restart, orders nothing twice.
 */
export async function retryWork(
  { id, job_id: jobId, job_kind: kind, mode }: WorksItem,
  needs: {
    userId: string
    storage: KeyValueStore
    ask(method: 'POST', path: string, body: undefined, key: string): Promise<GenerationJob>
    trackRetriedJob(projectId: string, job: GenerationJob): Promise<void>
  },
): Promise<void> {
  if (!jobId) return
  const { userId, storage, ask, trackRetriedJob } = needs
  const slot = storageKeys.videoRetry(userId, jobId)
  const stored = storage.getItem(slot)
  const key = isKey(stored) ? stored : crypto.randomUUID()
  try {
    storage.setItem(slot, key)
  } catch (cause) {
    throw new Error('重试请求无法保存，请检查本地存储后重试', { cause })
  }
  const family = kind === 'video_generate' ? '/v1/creation/jobs' : '/v1/jobs'
  const job = await ask('POST', `${family}/${jobId}/retry`, undefined, key)
  // The job runs whether or not its project hears of it now; opening the project finds it, too.
  if (mode === 'heartfelt') await trackRetriedJob(id, job).catch(() => {})
  storage.removeItem(slot)
}
