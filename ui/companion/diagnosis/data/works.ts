import { isRecord } from '#common/checks.ts'
import type { DiagnosisSnapshot } from '#common/companion/state.ts'

export const ACTIONS = ['likes', 'comments', 'saves', 'shares'] as const
export type Action = (typeof ACTIONS)[number]
export const actionNames: Record<Action, string> = { likes: '点赞', comments: '评论', saves: '收藏', shares: '分享' }

/** A published work; null is what the platform hasn't returned, and never counts as 0. */
export type Work = Record<Action | 'views', number | null> & {
  id: string
  title: string
  /** Seconds since the epoch. */
  publishedAt: number | null
}

export const isMetric = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0
export const metricOf = (value: unknown): number | null => (isMetric(value) ? value : null)

const MILLISECONDS_ABOVE = 1_000_000_000_000

/** Platforms write 0 for a time that they don't tell. */
function timeOf(value: unknown): number | null {
  if (!isMetric(value) || value === 0) return null
  return value > MILLISECONDS_ABOVE ? value / 1000 : value
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** The works of a snapshot, as far as they can be read. */
export const worksOf = ({ works }: Pick<DiagnosisSnapshot, 'works'>): Work[] =>
  works.filter(isRecord).map(({ id, title, publishedAt, likes, comments, saves, shares, views }) => ({
    id: String(id),
    title: textOf(title),
    publishedAt: timeOf(publishedAt),
    likes: metricOf(likes),
    comments: metricOf(comments),
    saves: metricOf(saves),
    shares: metricOf(shares),
    views: metricOf(views),
  }))

export const sumOf = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0)

/** The store takes no diagnosis with more. */
export const MOST_WORKS = 200

/** The next page behind what is there. A work that comes again brings newer figures and keeps its place. */
export function joinPages(earlier: DiagnosisSnapshot, next: DiagnosisSnapshot): DiagnosisSnapshot {
  const works = [...earlier.works, ...next.works]
  const byId = new Map(works.map(work => [isRecord(work) ? work.id : work, work]))
  return { ...next, works: [...byId.values()].slice(0, MOST_WORKS) }
}
