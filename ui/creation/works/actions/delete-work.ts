import type { DeletedWork } from '#common/cloud/answers/works.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { parseDeleteReceipt } from '../../model/projects/cleanup.ts'

/**
 * Deletes a work in the cloud and then here. The end of the open project mounts the page anew, so nothing in here
 * belongs to the page. A failure is the cloud's: the work is still there.
 */
export async function deleteWork(
  id: string,
  needs: {
    ask(method: 'DELETE', path: `/v1/works/${string}`): Promise<DeletedWork>
    forgetProject(id: string, assetIds: readonly string[]): Promise<void>
    /** Whether the work's owner is still signed in. */
    holds(): boolean
    /** Takes the work out of the list. */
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
