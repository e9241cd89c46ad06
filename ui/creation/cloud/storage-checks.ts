import type { StorageUsage } from '#common/cloud/answers/account.ts'
import { lacksService } from '#common/cloud/exchange.ts'
import { withoutTransportPrefix } from '#common/failure.ts'
import { requestCloud } from '#ui/kit/cloud/request.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { askFirst } from './ask-first.tsx'

/** "1.5/5 GB" */
export const usedSpace = ({ used_bytes }: StorageUsage) => `${(used_bytes / 1024 ** 3).toFixed(1)}/5 GB`

export const storageUsageText = (usage: StorageUsage) =>
  `云端已用 ${usedSpace(usage)}。请清理不用或已过期的数字人形象及项目素材；空间不足时，系统会自动清理最早上传的素材，生成中的素材暂缓。`

export const autoCleanupNotice = '系统已自动清理最早上传的素材，为新创作腾出空间。'

/** The answer of a read, or null where the cloud or the main process is older than this path. */
export async function optionalCloudRead<Answer>(read: () => Promise<Answer>): Promise<Answer | null> {
  try {
    return await read()
  } catch (error) {
    const isRefused = error instanceof Error && withoutTransportPrefix(error.message) === '不允许的云端请求'
    if (lacksService(error) || isRefused) return null
    throw error
  }
}

const readUsage = () => requestCloud('GET', '/v1/storage/usage')

const askInDialog = (text: string) => askFirst({ title: '继续上传？', text, confirmLabel: '继续上传' })

/** Warns about cloud storage around large uploads: when it is full, the cloud deletes the oldest material. */
export function createStorageChecks({ usage = readUsage, ask = askInDialog, notice = toast.warning } = {}) {
  return {
    /** The storage in use, or null where the cloud doesn't tell it. Fails when the user cancels the upload. */
    async checkStorageBeforeUpload(): Promise<StorageUsage | null> {
      const now = await optionalCloudRead(usage)
      if (now?.warning && !(await ask(storageUsageText(now)))) throw new Error('已取消上传')
      return now
    },

    /** Tells the user when the upload has filled the storage; `isCurrent` fails when another account is signed in. */
    async reportStorageAfterUpload(before: StorageUsage, isCurrent: () => Promise<void>): Promise<void> {
      // A failed read is ignored: the upload itself has succeeded.
      const now = await usage().catch(() => null)
      const isSame = await isCurrent().then(
        () => true,
        () => false,
      )
      if (!now || !isSame) return
      const wasCleaned = (now.auto_cleanup_count_7d ?? 0) > (before.auto_cleanup_count_7d ?? 0)
      const text = wasCleaned ? autoCleanupNotice : now.warning && !before.warning ? storageUsageText(now) : ''
      if (text) notice(text, { id: 'storage', duration: Number.POSITIVE_INFINITY })
    },
  }
}

export type StorageChecks = ReturnType<typeof createStorageChecks>
