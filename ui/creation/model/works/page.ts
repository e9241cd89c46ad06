import { isId, isNumberWithin, isRecord, isWhole } from '#common/checks.ts'
import { WORKS_FILE_KINDS, type WorksFile, type WorksItem, type WorksPage } from '#common/creation/works.ts'

export const WORKS_STATUS_FILTERS = [
  ['all', '全部'],
  ['generating', '生成中'],
  ['completed', '已完成'],
  ['failed', '失败'],
] as const
export type WorksStatusFilter = (typeof WORKS_STATUS_FILTERS)[number][0]

const isAmount = (value: unknown) => isNumberWithin(value, 0, Number.POSITIVE_INFINITY)
const statuses: readonly unknown[] = [undefined, 'queued', 'running', 'completed', 'failed']

const isFile = (file: unknown): file is WorksFile =>
  isRecord(file) &&
  isId(file.id) &&
  WORKS_FILE_KINDS.some(kind => kind === file.kind) &&
  typeof file.available === 'boolean' &&
  isAmount(file.created_at) &&
  (file.expires_at === null || isAmount(file.expires_at)) &&
  isAmount(file.duration)

const isItem = (item: unknown): item is WorksItem =>
  isRecord(item) &&
  isId(item.id) &&
  typeof item.title === 'string' &&
  isAmount(item.created_at) &&
  isAmount(item.updated_at) &&
  statuses.includes(item.status) &&
  (item.job_id === undefined || item.job_id === null || isId(item.job_id)) &&
  (item.cover_asset_id === undefined || isId(item.cover_asset_id)) &&
  Array.isArray(item.files) &&
  [...item.files].every(isFile)

/** One page of the user's works. */
export function parseWorksPage(answer: unknown): WorksPage {
  const fits =
    isRecord(answer) &&
    Array.isArray(answer.items) &&
    [...answer.items].every(isItem) &&
    isWhole(answer.total) &&
    isAmount(answer.server_time)
  if (!fits) throw new Error('作品列表响应异常，请刷新重试')
  return answer as WorksPage
}

/** Half of a character that lies outside the basic plane can't be encoded. */
const withoutHalfPair = (text: string) => text.replace(/[\ud800-\udbff]$/, '')

export function worksPageUrl(offset: number, keyword = '', status: WorksStatusFilter = 'all', limit = 20): string {
  const searched = encodeURIComponent(withoutHalfPair(keyword.trim().slice(0, 80)))
  const from = Math.max(0, Math.floor(offset))
  return `/v1/works?limit=${limit === 50 ? 50 : 20}&offset=${from}&status=${status}&keyword=${searched}`
}
