import { isRecord } from '#common/checks.ts'
import type { StorageUsage } from '#common/cloud/answers/account.ts'
import { autoCleanupNotice, storageUsageText, usedSpace } from '#ui/creation/cloud/storage-checks.ts'

/** The state of a query: still loading, its data, or an error. */
export type Reading<T> = { data: T | undefined; isError: boolean }

export type Profile = { name: string; role: string }

/** The account's profile from the answer of the referral summary. The profile of another account is an error. */
export function profileOf(answer: unknown, userId: string): Profile {
  const profile = isRecord(answer) ? answer.profile : null
  if (!isRecord(profile) || profile.user_id !== userId) throw new Error('账号资料与当前账号不符')
  const text = (value: unknown) => (typeof value === 'string' ? value : '')
  return { name: text(profile.name), role: text(profile.role_label) }
}

const connections = new Map([
  ['online', { text: '电脑连接已就绪', look: 'badge done' }],
  ['connecting', { text: '正在连接…', look: 'badge now' }],
  ['unavailable', { text: '连接服务尚未启用', look: 'badge' }],
])

/** Whether the phone app can reach this computer. */
export const connectionOf = ({ data, isError }: Reading<{ state: string }>) =>
  (!isError && data && connections.get(data.state)) || { text: '电脑连接暂时不可用', look: 'badge' }

export function profileLine({ data, isError }: Reading<Profile>, item: keyof Profile): string {
  if (isError) return '暂时无法读取'
  return data ? data[item] || '未设置' : '正在读取…'
}

/** The lines about the cloud space: what was cleaned up, then how much is used. */
export function storageLines({ data, isError }: Reading<StorageUsage>): {
  happened?: string
  warning?: { title: string; text: string }
  now?: string
} {
  const happened = data?.last_auto_cleanup_at ? autoCleanupNotice : undefined
  if (isError) return { happened, now: '空间信息暂时无法读取，请刷新重试。' }
  if (!data) return { now: '正在读取空间信息…' }
  if (data.warning) return { happened, warning: { title: '云端空间即将用满', text: storageUsageText(data) } }
  return { happened, now: `${happened ? '' : '暂无新消息 · '}云端空间已用 ${usedSpace(data)}` }
}
