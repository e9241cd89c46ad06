/**
 * Builds the request path for one page of works from an offset, a search text and a status filter.
 */
export const WORKS_STATUS_FILTERS = [
  ['all', '全部'],
  ['generating', '生成中'],
  ['completed', '已完成'],
  ['failed', '失败'],
] as const
export type WorksStatusFilter = (typeof WORKS_STATUS_FILTERS)[number][0]

/** Half of a character that lies outside the basic plane can't be encoded. */
const withoutHalfPair = (text: string) => text.replace(/[\ud800-\udbff]$/, '')

export function worksPageUrl(
  offset: number,
  keyword = '',
  status: WorksStatusFilter = 'all',
  limit = 20,
): `/v1/works?${string}` {
  // Trimming comes before the cut at 80 UTF-16 units, which can halve an emoji.
  const searched = encodeURIComponent(withoutHalfPair(keyword.trim().slice(0, 80)))
  const from = Math.max(0, Math.floor(offset))
  // Limits other than 50 become 20.
  return `/v1/works?limit=${limit === 50 ? 50 : 20}&offset=${from}&status=${status}&keyword=${searched}`
}
