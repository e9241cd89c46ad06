import type { SessionScope } from '#common/account.ts'
import type { DeletedWork } from '#common/cloud/answers/works.ts'
import type { GenerationJob } from '#common/creation/jobs.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import type { WorksItem } from '#common/creation/works.ts'
import type { CloudCall } from '#ui/kit/cloud/request.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { createStore } from '#ui/kit/store.ts'
import type { UploadKeys } from '../../cloud/upload-keys.ts'
import { parseDeleteReceipt } from '../../model/projects/cleanup.ts'
import { reopenRouteFor } from '../../model/projects/routes.ts'
import { isAccountChangeError, settlementOf } from '../../model/requests/settling.ts'

/** A work that needs the authorisation of the person in its pictures. */
export type AuthorisationNote = SessionScope & { projectId: string; jobId: string | null }

/** Module-level, because opening the work's project remounts the page, which then reads it. */
export const authorisation = createStore<{ note: AuthorisationNote | null }>({ note: null })

type SelectProject = (id: string, jobId?: string) => Promise<CreationProject | null>

/** Opens a work's project on the screen where it was left. */
export async function openWork(
  { id, job_id: jobId }: WorksItem,
  { selectProject, go }: { selectProject: SelectProject; go(route: string): void },
): Promise<void> {
  const project = await selectProject(id, jobId ?? undefined)
  if (!project) return
  const route = reopenRouteFor(project.id, [project])
  if (!route) throw new Error('该作品的原工程类型暂不支持重新编辑')
  go(route)
}

/** Opens a work's project, and then the authorisation dialog. */
export async function authoriseWork(
  { id, job_id: jobId = null }: WorksItem,
  { selectProject, account }: { selectProject: SelectProject; account: SessionScope },
): Promise<void> {
  if (await selectProject(id)) authorisation.set({ note: { ...account, projectId: id, jobId } })
}

/** The storage prefix for the idempotency keys of retries; followed by user and job. */
export const RETRY_KEYS = 'morvia-video-retry:'

/**
 * Retries a failed job. The idempotency key is stored before the request is sent and removed after the answer, so that
 * another press after a lost answer or a restart doesn't order twice.
 */
export async function retryWork(
  { id, job_id: jobId, job_kind: kind }: WorksItem,
  needs: {
    userId: string
    keys: Pick<UploadKeys, 'claim' | 'forget'>
    ask: CloudCall
    trackRetriedJob(projectId: string, job: GenerationJob, failedId: string): Promise<void>
  },
): Promise<void> {
  if (!jobId) return
  const { userId, keys, ask, trackRetriedJob } = needs
  if (kind === 'poster') {
    // Idempotent without a key: the cloud only downloads the finished picture again.
    await ask('POST', `/v1/posters/jobs/${jobId}/recover`, {})
    return
  }
  const slot = `${userId}:${jobId}`
  const key = await keys.claim(slot).catch(cause => {
    throw new Error('重试请求未能保存，请检查磁盘空间后重试', { cause })
  })
  const family = kind === 'video_generate' ? '/v1/creation/jobs' : '/v1/jobs'
  const send = () => ask('POST', `${family}/${jobId}/retry`, undefined, key)
  const job = await send().catch(error => {
    if (isAccountChangeError(error) || settlementOf('generation', error) === 'refused') throw error
    // The job may have been ordered and only its answer lost: unless its project learns of it, it offers another one.
    return send()
  })
  // Errors are ignored: the job is ordered, and its result joins the project all the same.
  await trackRetriedJob(id, job, jobId).catch(() => {})
  await keys.forget(slot, key)
}

/**
 * Deletes a work in the cloud, then its local data. Deleting the open project remounts the page, so this depends on no
 * component. It fails only when the cloud does: the work then still exists.
 */
export async function deleteWork(
  id: string,
  needs: {
    ask(method: 'DELETE', path: `/v1/works/${string}`): Promise<DeletedWork>
    forgetProject(id: string, assetIds: readonly string[]): Promise<void>
    /** Whether the work's owner is still signed in. */
    holds(): boolean
    /** Removes the work from the list. */
    gone(): void
  },
): Promise<void> {
  const assetIds = parseDeleteReceipt(await needs.ask('DELETE', `/v1/works/${id}`), id)
  if (!needs.holds()) return
  const cleaned = await needs.forgetProject(id, assetIds).then(
    () => true,
    () => false,
  )
  if (!needs.holds()) return
  needs.gone()
  if (cleaned) toast.success('作品已删除，已下载的文件保留')
  else toast.info('作品已删除，本机工程清理未完成，将自动继续清理')
}
