/*
 * Words the used cloud storage in GB of 1024 ** 3 bytes, with one decimal, against a fixed 5 GB.
 */
import type { StorageUsage } from '#common/cloud/answers/account.ts'

/** "1.5/5 GB" */
export const usedSpace = ({ used_bytes }: StorageUsage) => `${(used_bytes / 1024 ** 3).toFixed(1)}/5 GB`

export const storageUsageText = (usage: StorageUsage) =>
  `云端已用 ${usedSpace(usage)}。请清理不用或已过期的数字人形象及项目素材；空间不足时，系统会自动清理最早上传的素材，生成中的素材暂缓。`

export const autoCleanupNotice = '系统已自动清理最早上传的素材，为新创作腾出空间。'
